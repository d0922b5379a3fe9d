/**
 * Sends what was heard, the oldest piece first. Each lies on the device until the server has it, so nothing is lost while the server or
 * the line is gone, nor with the page: `waiting-sound.ts` sends what a page has left.
 */
import type { ListeningBeat } from '#shared/records/listening.ts';
import { listenSettings } from '#shared/vocabulary/listening.ts';
import { ApiError, sendBytes } from '#web/foundation/api.ts';
import { untilNextTry } from '#web/foundation/next-try.ts';
import {
  forgetSound,
  type Heard,
  type KeptPiece,
  keepSound,
  keepSoundAtOnce,
  soundOf,
} from '../../recorder/kept-sound.ts';
import { hasRecorded } from '../../state.ts';

export type HeardPiece = KeptPiece & { heard: Heard };

/** `given up`: the server will never take it. `over`: neither that nor anything after it. */
export type Sent = ListeningBeat['state'] | 'given up' | 'over' | 'retry';

const OVER: readonly number[] = [403, 404, 409];
const GIVEN_UP: readonly number[] = [400, 413, 422];

export async function uploadListenPiece(
  { path, session, speaker, name, at }: Heard,
  piece: PieceToSend,
): Promise<Sent> {
  try {
    const { state } = await sendBytes<ListeningBeat>('POST', `${path}/audio`, piece.sound, {
      'Content-Type': 'audio/wav',
      'X-Audio-Seq': String(piece.seq),
      'X-Audio-Seconds': piece.seconds.toFixed(2),
      'X-Audio-At': at.toFixed(3),
      [listenSettings.sessionHeader]: session,
      [listenSettings.speakerHeader]: speaker,
      'X-Speaker-Name': encodeURIComponent(name),
    });
    return state;
  } catch (error) {
    const { status, code } = error instanceof ApiError ? error : { status: 0, code: '' };
    // An upload that broke off may come again, and a proxy in between cannot speak for the server.
    if (code === 'incomplete' || code === 'internal') return 'retry';
    if (GIVEN_UP.includes(status)) return 'given up';
    return OVER.includes(status) ? 'over' : 'retry';
  }
}

type PieceToSend = { seq: number; seconds: number; sound: Blob };

/** Between two tries. */
const LONGEST_WAIT_MS = 15_000;

type QueueOptions = {
  /** What became of each piece. */
  onSent: (sent: Sent) => void;
  send?: typeof uploadListenPiece;
};

export function createListenQueue({ onSent, send: upload = uploadListenPiece }: QueueOptions) {
  const waiting: HeardPiece[] = [];
  let isRunning = false;
  /** The last try failed. */
  let isStuck = false;
  /** The wait before the next try. */
  let pausing = new AbortController();
  const watchers = new Set<() => void>();
  const tell = () => {
    for (const watcher of watchers) watcher();
  };

  const wake = () => pausing.abort();

  async function sendNext(piece: HeardPiece): Promise<Sent> {
    const sound = await soundOf(piece).catch(() => null);
    // It stays on the device for the next page, and the others do not wait for it.
    if (!sound) return 'given up';
    const sent = await upload(piece.heard, {
      seq: piece.seq,
      seconds: (piece.to - piece.from) / 1000,
      sound,
    });
    if (sent !== 'retry') await forgetSound(piece);
    return sent;
  }

  async function run(): Promise<void> {
    isRunning = true;
    let failures = 0;
    for (let piece = waiting[0]; piece; piece = waiting[0]) {
      const sent = await sendNext(piece);
      isStuck = sent === 'retry';
      if (isStuck) {
        tell();
        pausing = new AbortController();
        await untilNextTry(failures, { longestMs: LONGEST_WAIT_MS, signal: pausing.signal });
        failures += 1;
      } else {
        failures = 0;
        waiting.shift();
        onSent(sent);
      }
    }
    isRunning = false;
    tell();
  }

  /** Resolves once this is so. */
  const until = (isSo: () => boolean) =>
    new Promise<void>((resolve) => {
      const look = () => {
        if (!isSo()) return;
        watchers.delete(look);
        resolve();
      };
      watchers.add(look);
      look();
    });

  const send = (piece: HeardPiece) => {
    waiting.push(piece);
    if (!isRunning) void run();
  };

  return {
    push: (piece: HeardPiece, sound: Blob): void => {
      keepSound(piece, 0, sound);
      hasRecorded.set(true);
      send(piece);
    },
    /** The page is about to be gone. The next one sends it. */
    leave: (piece: HeardPiece, parts: readonly ArrayBuffer[]): void => {
      keepSoundAtOnce(piece, parts);
      hasRecorded.set(true);
    },
    /** What lies on the device already. */
    sendKept: send,
    /** The server is there: what waits for its next try goes at once. */
    hurry: wake,
    /** Everything has arrived, or cannot right now: then it goes on by itself. */
    drained: () => {
      isStuck = false;
      wake();
      return until(() => !isRunning || isStuck);
    },
    finished: () => until(() => !isRunning),
    size: () => waiting.length,
  };
}
