/*
 * Keeps the one-time codes in a single query, which its readers share and both changes update.
 */
import { queryOptions, useQuery } from '@tanstack/react-query';
import type { OneTimeCodes } from '#shared/records/codes.ts';
import { apiRequest } from '#web/foundation/api.ts';
import { showAnswer } from '#web/foundation/query-cache.ts';

const codesQuery = queryOptions({
  queryKey: ['varno', 'codes'],
  meta: { staleOn: { codes: true } },
  queryFn: () => apiRequest<OneTimeCodes>('GET', '/codes'),
  refetchInterval: 60_000,
});

export const useOneTimeCodes = () => useQuery(codesQuery);

/**
 * The server answers with the codes and the setting together, so the answer goes to `showAnswer`
 * with the query it belongs to.
 */
export async function clearCode(id: string): Promise<void> {
  await showAnswer(codesQuery, await apiRequest<OneTimeCodes>('POST', `/codes/${id}/clear`, {}));
}

export async function setEraseOnClear(eraseOnClear: boolean): Promise<void> {
  await showAnswer(codesQuery, await apiRequest<OneTimeCodes>('PUT', '/codes/prefs', { eraseOnClear }));
}
