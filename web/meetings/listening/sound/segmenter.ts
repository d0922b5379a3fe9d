/** Cuts what each speaker says into pieces, one for each time that they talk. What is quiet between them goes nowhere. */
import { LISTEN_RATE, type listenSettings } from '#shared/vocabulary/listening.ts';

/** 20 ms */
const WINDOW_SAMPLES = LISTEN_RATE / 50;
const WINDOW_MS = 20;
/** Whoever talks on for too long is cut between two words, somewhere in the last third. */
const CUT_WITHIN = 2 / 3;

type Settings = { readonly [Name in keyof typeof listenSettings.piece]: number };

export type SpeechSegment = {
  /** Who talks. */
  identity: string;
  pcm: Int16Array<ArrayBuffer>;
  /** How long it lasts, and how much older its end is than what was heard last. */
  ms: number;
  agoMs: number;
};

type Window = { samples: Int16Array; loudness: number };
type Speaker = {
  /** What is left after the last whole window. */
  carry: Int16Array;
  /** The last ones before anybody talks. */
  lead: Window[];
  /** Of the piece that is open. */
  windows: Window[];
  quiet: number;
};

export function createSpeechSegmenter(settings: Settings, onSegment: (segment: SpeechSegment) => void) {
  const { maxMs, minMs, silenceMs, threshold, leadMs } = settings;
  const speakers = new Map<string, Speaker>();
  const isSpeech = ({ loudness }: Window) => loudness > threshold;

  /** `left`: so many samples were heard after its end. */
  function close(identity: string, windows: readonly Window[], left: number): void {
    if (windows.filter(isSpeech).length * WINDOW_MS < minMs) return;
    const pcm = new Int16Array(windows.length * WINDOW_SAMPLES);
    windows.forEach(({ samples }, place) => pcm.set(samples, place * WINDOW_SAMPLES));
    onSegment({ identity, pcm, ms: windows.length * WINDOW_MS, agoMs: (left / LISTEN_RATE) * 1000 });
  }

  /** `left`: samples that follow. */
  function take(identity: string, speaker: Speaker, window: Window, left: number): void {
    const { windows, lead } = speaker;
    if (windows.length === 0 && !isSpeech(window)) {
      lead.push(window);
      if (lead.length * WINDOW_MS > leadMs) lead.shift();
      return;
    }
    windows.push(...lead.splice(0), window);
    speaker.quiet = isSpeech(window) ? 0 : speaker.quiet + 1;
    if (speaker.quiet * WINDOW_MS >= silenceMs) {
      speaker.windows = [];
      close(identity, windows, left);
    } else if (windows.length * WINDOW_MS >= maxMs) {
      const end = quietest(windows) + 1;
      speaker.windows = windows.slice(end);
      close(identity, windows.slice(0, end), left + speaker.windows.length * WINDOW_SAMPLES);
    }
  }

  function flushOne(identity: string, speaker: Speaker, withoutMs: number): void {
    const { windows, carry } = speaker;
    Object.assign(speaker, { windows: [], quiet: 0 });
    const left = Math.min(windows.length, Math.ceil(withoutMs / WINDOW_MS));
    close(identity, windows.slice(0, windows.length - left), left * WINDOW_SAMPLES + carry.length);
  }

  return {
    push: (identity: string, samples: Int16Array): void => {
      const speaker = speakers.get(identity) ?? { carry: new Int16Array(), lead: [], windows: [], quiet: 0 };
      speakers.set(identity, speaker);
      const heard = new Int16Array(speaker.carry.length + samples.length);
      heard.set(speaker.carry);
      heard.set(samples, speaker.carry.length);
      let at = 0;
      for (; at + WINDOW_SAMPLES <= heard.length; at += WINDOW_SAMPLES) {
        const window = heard.subarray(at, at + WINDOW_SAMPLES);
        const left = heard.length - at - WINDOW_SAMPLES;
        take(identity, speaker, { samples: window, loudness: loudnessOf(window) }, left);
      }
      speaker.carry = heard.slice(at);
    },
    /** What somebody was saying, or everybody, ends here, or ended a while ago. */
    flush: (identity?: string, withoutMs = 0): void => {
      for (const [one, speaker] of speakers)
        if (identity === undefined || one === identity) flushOne(one, speaker, withoutMs);
    },
    /** Forgets what everybody was saying. */
    drop: (): void => speakers.clear(),
  };
}

/** The place of the quietest window near the end; the last one, where all are the same. */
function quietest(windows: readonly Window[]): number {
  const first = Math.floor(windows.length * CUT_WITHIN);
  const least = Math.min(...windows.slice(first).map(({ loudness }) => loudness));
  return windows.findLastIndex(({ loudness }, place) => place >= first && loudness <= least);
}

function loudnessOf(samples: Int16Array): number {
  let sum = 0;
  for (let at = 0; at < samples.length; at++) sum += (samples[at] ?? 0) ** 2;
  return Math.sqrt(sum / samples.length);
}
