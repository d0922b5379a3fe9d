/**
 * Where the time jumps, either somebody has set the clock or the device has slept. The page's own count of time does not notice a clock that
 * is set, but on most devices it stands still while they sleep, too. Only the server's clock tells the two apart.
 */
import { readServerClock } from '#web/foundation/server-clock.ts';

/** More than a slow line makes of it. */
const IS_SLEEP_MS = 5000;

/** It changes when the time jumps. */
export const clockAhead = (): number => Date.now() - performance.now();

type Moment = { server: number; here: number };

async function readMoment(): Promise<Moment | null> {
  const server = await readServerClock('/sibbo/meetings/status');
  return server === null ? null : { server, here: performance.now() };
}

/** Answers whether the device has slept since. Where nobody can tell it has: nothing is recorded that nobody knows of. */
export function watchSleep(): () => Promise<boolean> {
  const beginning = readMoment();
  return async () => {
    const [before, after] = await Promise.all([beginning, readMoment()]);
    if (!before || !after) return true;
    return after.server - before.server - (after.here - before.here) > IS_SLEEP_MS;
  };
}
