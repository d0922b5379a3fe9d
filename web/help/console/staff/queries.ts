/** Whether the person works for Halvo Support. Every page asks, so nothing else of the console comes along. */
import { queryOptions, useQuery } from '@tanstack/react-query';
import type { SupportRepMe } from '#shared/records/support-visits.ts';
import { apiRequest, type Method } from '#web/foundation/api.ts';
import { useHasStarted } from '#web/foundation/first-moments.tsx';

const supportApiBase = '/api/support/v1';

/** What the people of Halvo Support ask. */
export const supportRequest = <Answer = void>(method: Method, path: string, body?: unknown) =>
  apiRequest<Answer>(method, supportApiBase + path, body);

export const repMeQuery = queryOptions({
  queryKey: ['varno', 'support-rep', 'me'],
  meta: { staleOn: {} },
  queryFn: () => supportRequest<SupportRepMe>('GET', '/me'),
  retry: false,
  staleTime: 5 * 60_000,
  refetchOnWindowFocus: false,
});

/** Hardly anybody does, so the page's first second goes to what everybody needs. */
export const useSupportRepMe = () => useQuery({ ...repMeQuery, enabled: useHasStarted() });
