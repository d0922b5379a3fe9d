import { ApiError } from './api.ts';
import { sleep } from './sleep.ts';

const WAITS_MS = [1000, 4000];

/** Nobody answered, or a proxy did in the server's place. */
export const wasLost = (error: unknown): boolean =>
  error instanceof ApiError && (error.status === 0 || (error.status >= 502 && error.code === 'internal'));

/**
 * Asks again where the answer got lost. Only for what counts once, however often it comes. `until`: whoever has waited longer is told,
 * and decides themselves. `isWanted`: asked before each further try.
 */
export async function askAgain<Answer>(
  ask: () => Promise<Answer>,
  { until = Number.POSITIVE_INFINITY, isWanted = (): boolean => true } = {},
): Promise<Answer> {
  for (const wait of WAITS_MS) {
    try {
      return await ask();
    } catch (error) {
      if (!wasLost(error) || Date.now() > until) throw error;
      await sleep(wait);
      if (!isWanted()) throw error;
    }
  }
  return ask();
}
