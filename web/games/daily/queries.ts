/*
 * Reads the two daily puzzles and sends what the person made of them. Both finishing functions
 * wait for the server before they touch the cache, so a refusal leaves it as it was and reaches
 * the caller.
 */
import { queryOptions, useQuery } from '@tanstack/react-query';
import type { DailyLadder, DailyWarmup, WarmupAnswer } from '#shared/records/recess.ts';
import { apiRequest } from '#web/foundation/api.ts';
import { appQueryCache } from '#web/foundation/query-cache.ts';

const dailyLadderQuery = queryOptions({
  queryKey: ['varno', 'recess', 'daily', 'ladder'],
  meta: { staleOn: {} },
  queryFn: () => apiRequest<DailyLadder>('GET', '/recess/daily/ladder'),
});
export const useDailyLadder = () => useQuery(dailyLadderQuery);

const dailyWarmupQuery = queryOptions({
  queryKey: ['varno', 'recess', 'daily', 'warmup'],
  meta: { staleOn: {} },
  queryFn: () => apiRequest<DailyWarmup>('GET', '/recess/daily/warmup'),
});
export const useDailyWarmup = () => useQuery(dailyWarmupQuery);

/** `day`: whose ladder it is. */
export async function finishLadder(climb: { day: string; steps: readonly string[] }): Promise<void> {
  await apiRequest('POST', '/recess/daily/ladder', climb);
  // This count becomes the result if the cached ladder is of the same day and has none yet.
  // Finishing yesterday's ladder therefore does not mark today's as done.
  const steps = climb.steps.length;
  // At once, also when it cannot be read again.
  appQueryCache.setQueryData(dailyLadderQuery.queryKey, (ladder) =>
    ladder?.day === climb.day ? { ...ladder, result: ladder.result ?? { done: true, steps } } : ladder,
  );
  // Not awaited: the caller goes on with the result written above while the server's streak and
  // best are read again.
  void appQueryCache.invalidateQueries(dailyLadderQuery);
}

export const postLadder = (post: { day: string; conversationId: string }): Promise<void> =>
  apiRequest('POST', '/recess/daily/ladder/post', post);

/**
 * Unlike `finishLadder`, this writes no result itself and waits for the new read. If that read
 * fails, the promise rejects although the answers were accepted.
 */
export async function finishWarmup(run: {
  day: string;
  answers: readonly WarmupAnswer[];
  seconds: number;
}): Promise<void> {
  await apiRequest('POST', '/recess/daily/warmup', run);
  // Without the result, the page would offer the same eight again. Whoever answers once more changes nothing.
  await appQueryCache.invalidateQueries(dailyWarmupQuery, { throwOnError: true });
}
