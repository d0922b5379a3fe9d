/**
 * Keeps the server's copy of the state up to date, from which those without a place in the room follow. One save at a time, and
 * the newest last: two on their way could arrive in the wrong order, and bring back what was cleared.
 */

const APART_MS = 1000;
const AGAIN_MS = 3000;
/** Once the presenter has left. Others still look at what this leaves behind. */
const LAST_TRIES = 5;

export type StateSaver = {
  /** At once, or right after the save that is on its way. */
  now: () => void;
  /** Within a second, together with what else changes until then. */
  soon: () => void;
  /** What is not saved yet is sent, a few times if it has to be, and then nothing any more. */
  close: () => void;
};

/** `save` sends the state of that moment, and answers whether that is settled: it goes again until then. */
export function createStateSaver(save: () => Promise<boolean>): StateSaver {
  let lastAt = Number.NEGATIVE_INFINITY;
  let timer: ReturnType<typeof setTimeout> | undefined;
  let isSaving = false;
  let isChanged = false;
  let isClosed = false;
  let triesLeft = Number.POSITIVE_INFINITY;

  async function send(): Promise<void> {
    clearTimeout(timer);
    timer = undefined;
    isChanged = true;
    if (isSaving) return;
    isSaving = true;
    while (isChanged) {
      isChanged = false;
      lastAt = Date.now();
      if ((await save()) || isChanged || triesLeft === 0) continue;
      triesLeft -= 1;
      wait(AGAIN_MS);
    }
    isSaving = false;
  }
  const wait = (ms: number) => {
    timer ??= setTimeout(() => void send(), ms);
  };

  return {
    now: () => {
      if (!isClosed) void send();
    },
    soon: () => {
      if (!isClosed) wait(Math.max(0, APART_MS - (Date.now() - lastAt)));
    },
    close: () => {
      if (isClosed) return;
      isClosed = true;
      triesLeft = LAST_TRIES;
      if (timer !== undefined) void send();
    },
  };
}
