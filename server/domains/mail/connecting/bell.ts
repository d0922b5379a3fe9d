import { setTimeout } from 'node:timers/promises';

export const pause = (ms: number, signal: AbortSignal) =>
  setTimeout(ms, undefined, { signal }).catch(() => {});

export type Bell = ReturnType<typeof makeBell>;

/** Waits for a while, or until it rings. One that rang while nobody waited ends the next wait at once. */
export function makeBell() {
  let hasRung = false;
  let waiting = new AbortController();
  return {
    ring: () => {
      hasRung = true;
      waiting.abort();
    },
    wait: async (most: number): Promise<void> => {
      waiting = new AbortController();
      if (!hasRung) await pause(most, waiting.signal);
      hasRung = false;
    },
  };
}
