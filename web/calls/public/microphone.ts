import { captureMicrophone } from '../media/capture.ts';
import type { MediaRoom } from './media-room.ts';

/** Some devices need a moment before one knows whether they work. */
const CHECK_AFTER_MS = 1500;

export type Microphone = ReturnType<typeof createMicrophone>;

type MicrophoneOptions = { deviceId: string | undefined; onChange: () => void };

export function createMicrophone(
  room: Pick<MediaRoom, 'publish' | 'replace' | 'turn'>,
  { deviceId, onChange }: MicrophoneOptions,
) {
  let track: MediaStreamTrack | null = null;
  /** What the person wants, also while the device is still starting. */
  let isWanted = false;
  let starting: Promise<void> | undefined;
  let restarting = false;
  let isClosed = false;
  let device = deviceId;

  async function capture(isExact = false): Promise<MediaStreamTrack> {
    const captured = await captureMicrophone({ deviceId: device, isExact });
    // Browsers take it away while another app rings, for instance.
    const check = () => {
      if (track === captured && document.visibilityState === 'visible') void restart();
    };
    captured.addEventListener('mute', check);
    captured.addEventListener('ended', check);
    return captured;
  }

  async function start(): Promise<void> {
    const captured = await capture();
    if (isClosed) {
      captured.stop();
      return;
    }
    // Getting it to the others takes a while, in which the person may mute themselves or leave.
    captured.enabled = isWanted;
    track = captured;
    try {
      await room.publish('microphone', captured);
    } catch (error) {
      captured.stop();
      track = null;
      throw error;
    }
  }

  async function renew(isExact = false): Promise<void> {
    const before = track;
    const captured = await capture(isExact);
    if (isClosed) {
      captured.stop();
      return;
    }
    captured.enabled = isWanted;
    track = captured;
    before?.stop();
    await room.replace('microphone', captured);
    onChange();
  }

  async function restart(): Promise<void> {
    if (restarting || !track || !isWanted || isClosed) return;
    restarting = true;
    try {
      await renew();
    } catch {
      // It may come back by itself, and the sound check looks again.
    } finally {
      restarting = false;
    }
  }

  const isWell = () => track?.readyState === 'live' && !track.muted;

  return {
    isOn: () => isWanted && track !== null,
    turn: async (on: boolean) => {
      isWanted = on;
      if (track) track.enabled = on;
      if (on && !track) {
        starting ??= start().finally(() => {
          starting = undefined;
        });
        await starting;
      }
      // Pressed again meanwhile, the last wish counts.
      if (track) await room.turn('microphone', isWanted);
      if (on) setTimeout(() => isWell() || void restart(), CHECK_AFTER_MS);
    },
    switchTo: async (id: string) => {
      device = id;
      if (track) await renew(true);
    },
    restart,
    revive: async () => {
      if (track && !isWell()) await restart();
    },
    close: () => {
      isClosed = true;
      track?.stop();
      track = null;
    },
  };
}
