/*
 * Reads and saves the language that a person has chosen for themselves, and keeps the cached
 * choice in step with the server.
 */
import { queryOptions, useQuery } from '@tanstack/react-query';
import type { Language } from '#shared/languages.ts';
import type { MyLanguage } from '#shared/records/me.ts';
import { apiRequest } from '#web/foundation/api.ts';
import { appQueryCache } from '#web/foundation/query-cache.ts';

const myLanguageQuery = queryOptions({
  queryKey: ['varno', 'language'],
  meta: { staleOn: {} },
  queryFn: () => apiRequest<MyLanguage>('GET', '/me/language'),
});

export const useMyLanguage = () => useQuery(myLanguageQuery);

/** Null follows the device. */
export async function saveMyLanguage(language: Language | null): Promise<void> {
  await apiRequest('PUT', '/me/language', { language });
  // Reached after the server has accepted the change; a failed request rejects before it and
  // leaves the cached language as it was.
  appQueryCache.setQueryData(myLanguageQuery.queryKey, { language });
}
