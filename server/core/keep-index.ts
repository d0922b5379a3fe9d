/**
 * An index for searching follows what the database notes as new or changed: soon after, a few at a time, so that nobody waits for it.
 * What `take` writes, it writes lightly: after a power cut it would be noted still.
 */
import { passes } from './no-room.ts';

const IDLE_MS = 1000;
/** When nothing can be written. */
const REST_MS = 5000;
/** Catching up with years of messages takes a fifth of the server's time at most. */
const RESTS_TIMES = 4;

type Index = {
  /** Of what it is. */
  name: string;
  /** Takes so many into it, the newest first, and answers how many there were. */
  take: (most: number) => number;
  atOnce: number;
};

/** What could not be written stays noted. Returns what ends it. */
export function keepIndex({ name, take, atOnce }: Index): () => void {
  let timer: NodeJS.Timeout;
  const takeSome = (): number => {
    const start = performance.now();
    try {
      return take(atOnce) === atOnce ? (performance.now() - start) * RESTS_TIMES : IDLE_MS;
    } catch (error) {
      console.error(`The index of ${name} could not be written; it will be tried again.`, error);
      return REST_MS;
    }
  };
  const goOn = () => {
    timer = setTimeout(goOn, takeSome());
  };
  timer = setTimeout(goOn, IDLE_MS);
  return () => clearTimeout(timer);
}

/** For who is about to search. While nothing can be written, they find all but the newest. Answers how many were taken. */
export function takeNewest(take: Index['take'], most: number): number {
  try {
    return take(most);
  } catch (error) {
    if (passes(error)) return 0;
    throw error;
  }
}
