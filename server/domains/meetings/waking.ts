/** Tells whoever writes meetings down that one of them has something to be written. */
import { whenWritten } from '#server/core/database.ts';

let waker: ((meetingId: string) => void) | undefined;

/** Part of a write, or outside of one. */
export const writeDownSoon = (meetingId: string): void => whenWritten(() => waker?.(meetingId));

/** Returns what ends it. */
export function wakeWith(wake: (meetingId: string) => void): () => void {
  waker = wake;
  return () => {
    if (waker === wake) waker = undefined;
  };
}
