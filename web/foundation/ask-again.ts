import { ApiError, shownMember } from './api.ts';
import { sleep } from './sleep.ts';

const WAITS_MS = [1000, 4000];

/** Nobody answered, or a proxy did in the server's place. */
export const wasLost = (error: unknown): boolean =>
  error instanceof ApiError && (error.status === 0 || (error.status >= 502 && error.code === 'internal'));

/**
 * Asks again where the answer got lost. Only for what counts once, however often it comes. `until`: whoever has waited longer is told,
 * and decides themselves. What somebody began in one organization is never done in another, where they may be by now.
 */
export async function askAgain<Answer>(
  ask: () => Promise<Answer>,
  { until = Number.POSITIVE_INFINITY } = {},
): Promise<Answer> {
  const asker = shownMember.get();
  for (const wait of WAITS_MS) {
    try {
      return await ask();
    } catch (error) {
      if (!wasLost(error) || Date.now() > until) throw error;
      await sleep(wait);
      if (shownMember.get() !== asker) throw error;
    }
  }
  return ask();
}
