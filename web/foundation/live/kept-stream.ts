/* oxlint-disable unicorn/prefer-add-event-listener -- streams of the phone app know these two callbacks only */
/** Keeps a stream of events from the server open, whatever becomes of the line. */
import { waitAfter } from '#shared/wait-after.ts';
import { nativeHost } from '../host.ts';
import { noticeSilence } from './notice-silence.ts';

/** The phone app's stream tells no ids: it resumes by itself. */
export type Heard = { data: string; lastEventId?: string };

type Stream = {
  /** Where it goes on. `isAnew`: the server refused the last one. */
  address: (isAnew: boolean) => string;
  /** What it tells, by the names of its events. */
  hear: Readonly<Record<string, (event: Heard) => void>>;
  onOpen: (isAnew: boolean) => void;
  onLost: () => void;
  /** The server would not have it. */
  onRefused: () => void;
  /** So long a loss has to last: most are over before anyone notices. */
  lostAfterMs: number;
  /** Between tries; each wait is twice as long as the one before. */
  firstWaitMs: number;
  longestWaitMs: number;
};

/** Returns what closes it. */
export function keepStream({ address, hear, onOpen, onLost, onRefused, ...times }: Stream): () => void {
  if (!nativeHost && typeof EventSource === 'undefined') return () => {};
  let tries = 0;
  let close = () => {};
  let notice: ReturnType<typeof setTimeout> | undefined;
  let nextTry: ReturnType<typeof setTimeout> | undefined;

  const noticeLoss = () => {
    notice ??= setTimeout(() => {
      notice = undefined;
      onLost();
    }, times.lostAfterMs);
  };

  const open = (isAnew: boolean) => {
    const path = address(isAnew);
    const stream = nativeHost ? nativeHost.openStream(path) : new EventSource(path);
    const stopWatching = noticeSilence(stream, () => {
      stream.close();
      noticeLoss();
      open(false);
    });
    close = () => {
      stopWatching();
      stream.close();
    };
    let isFirst = true;
    stream.onopen = () => {
      clearTimeout(notice);
      notice = undefined;
      tries = 0;
      onOpen(isAnew && isFirst);
      isFirst = false;
    };
    stream.onerror = () => {
      noticeLoss();
      // Otherwise it reconnects by itself.
      if (!('readyState' in stream) || stream.readyState !== EventSource.CLOSED) return;
      close();
      clearTimeout(nextTry);
      nextTry = setTimeout(() => open(true), waitAfter(tries, times.firstWaitMs, times.longestWaitMs));
      tries += 1;
      onRefused();
    };
    for (const [name, tell] of Object.entries(hear)) stream.addEventListener(name, tell);
  };

  open(false);
  return () => {
    clearTimeout(notice);
    clearTimeout(nextTry);
    close();
  };
}
