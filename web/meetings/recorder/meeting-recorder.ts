/** What takes down the sound of a room: the phone's own recorder, or the page. */

import type { Heard } from './kept-sound.ts';

/** Sound that the server does not have yet. */
export type RecorderPiece = {
  seq: number;
  seconds: number;
  /** By this device's clock. A phone that recorded while its page was gone does not know. */
  endedAt?: number;
  heard?: Heard;
  /** Which device recorded it. */
  device?: string;
  blob: () => Promise<Blob>;
  /** It can be forgotten. */
  done: () => Promise<unknown>;
};

export type MeetingRecorder = {
  kind: 'native' | 'web';
  /** It goes on while the screen is locked. */
  background: boolean;
  /** Fails where the microphone cannot be had. */
  start: (firstSeq: number) => Promise<void>;
  /** What was recorded so far becomes a piece. */
  pause: () => Promise<void>;
  resume: (firstSeq: number) => Promise<void>;
  stop: () => Promise<void>;
  status: () => Promise<{ recording: boolean; paused: boolean }>;
  /** The oldest first. */
  pending: () => Promise<RecorderPiece[]>;
  onPiece: (listener: () => void) => () => void;
  /** Somebody else has the microphone, or the device slept. `lastSoundAt`: by this device's clock. */
  onInterrupted: (listener: (lastSoundAt: number) => void) => () => void;
};

export const PIECE_SECONDS = 10;
