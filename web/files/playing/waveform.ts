/*
 * Turns the bytes of a sound into a fixed number of bar heights and keeps the results on the
 * device by file id. Decoding only computes; the caller stores the result and looks there first
 * next time.
 */
import { keepOnDevice, PERSONAL, readFromDevice } from '#web/foundation/device/device-storage.ts';
import { keptList } from '#web/foundation/device/kept-json.ts';

/** How loud a voice note is along its length, from the floor to 1. */
export type Waveform = { bars: readonly number[]; seconds: number };

export const WAVE_BARS = 46;
const FLOOR = 0.08;
export const FLAT: readonly number[] = Array.from({ length: WAVE_BARS }, () => FLOOR);

function waveformBars(samples: Float32Array): number[] {
  // 46,020 samples give a step of 1000, and the last 20 are left out. With fewer than 46 samples
  // the step is 1 and the later parts are empty, which count as silence.
  const step = Math.max(1, Math.floor(samples.length / WAVE_BARS));
  const loudness = FLAT.map((_, bar) => {
    const part = samples.subarray(bar * step, (bar + 1) * step);
    if (part.length === 0) return 0;
    let squares = 0;
    for (const sample of part) squares += sample * sample;
    return Math.sqrt(squares / part.length);
  });
  const loudest = Math.max(...loudness);
  // Heights are relative to the loudest part, so a quiet note fills the wave too. Complete silence
  // would divide 0 by 0 and gets the flat wave.
  return loudest === 0 ? [...FLAT] : loudness.map((value) => Math.max(FLOOR, value / loudest));
}

/** Nothing where the browser cannot read the sound. */
export async function decodeWaveform(bytes: ArrayBuffer): Promise<Waveform | undefined> {
  try {
    const sound = await new OfflineAudioContext(1, 1, 44_100).decodeAudioData(bytes);
    return { bars: waveformBars(sound.getChannelData(0)), seconds: sound.duration };
  } catch {
    return undefined;
  }
}

const WAVES = `${PERSONAL}voice-waves`;
const MOST_WAVES = 200;

const kept = () => keptList(readFromDevice(WAVES)) as [fileId: string, wave: Waveform][];

export const cachedWaveform = (fileId: string): Waveform | undefined =>
  kept().find(([id]) => id === fileId)?.[1];

export function cacheWaveform(fileId: string, { bars, seconds }: Waveform): void {
  const short = { bars: bars.map((bar) => Math.round(bar * 100) / 100), seconds };
  const others = kept().filter(([id]) => id !== fileId);
  // The new entry goes last and replaces an older one of the same file; beyond 200 the entries
  // stored longest ago drop out.
  keepOnDevice(WAVES, JSON.stringify([...others, [fileId, short]].slice(-MOST_WAVES)));
}
