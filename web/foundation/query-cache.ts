import { MutationCache, type Query, QueryClient, type QueryKey } from '@tanstack/react-query';
import type { LiveEvent } from '#shared/records/live-events.ts';
import { changeOf, isOthersTurn, shownOrganization, wasRefused, whenAsked } from './api.ts';
import { sleep } from './sleep.ts';
import { createStore } from './store.ts';

type Place = { organizationId: string | undefined; path: string };
const places = new WeakMap<object, Place>();

/**
 * Where somebody last asked for what the server refused, since another window had gone to another organization just before. The
 * page follows it there, and tells them then.
 */
export const refusedChange = createStore<(Place & { at: number }) | null>(null);

const placeNow = (): Place => ({
  organizationId: shownOrganization(),
  path: location.pathname + location.search,
});

const mutationCache = new MutationCache({
  onMutate: (_, change) => void places.set(change, placeNow()),
  onError: (error, _, __, change) => {
    const place = places.get(change);
    if (place && isOthersTurn(error)) refusedChange.set({ ...place, at: Date.now() });
  },
});

/** The same for what was asked for without a mutation. */
export function noteRefused(): void {
  const at = Date.now();
  const isNoted = at - (refusedChange.get()?.at ?? 0) < A_MOMENT_MS;
  if (!isNoted) refusedChange.set({ ...placeNow(), at });
}
const A_MOMENT_MS = 1000;

/** The page's one cache of server data. Every key begins with `varno`. */
export const appQueryCache = new QueryClient({
  mutationCache,
  defaultOptions: {
    queries: {
      staleTime: 10_000,
      refetchOnWindowFocus: 'always',
      // Asking again cannot help where the server said no.
      retry: (failures, error) => failures < 2 && !wasRefused(error),
    },
    // Without a connection what a person does fails and is told, instead of happening by itself much later.
    mutations: { networkMode: 'always' },
  },
});

const LONGEST_READING_MS = 1000;

/** The change whose answer a query shows. */
const shown = new WeakMap<Query, string>();

/**
 * Shows what the server answered to a change as if the query had read it. All else that the change touched is read again
 * by its live events, as on everybody's page.
 */
export async function showAnswer<Answer extends object>(
  { queryKey }: { queryKey: QueryKey },
  answer: Answer,
): Promise<void> {
  const query = { queryKey, exact: true };
  const { dataUpdatedAt = 0, fetchStatus = 'idle' } = appQueryCache.getQueryState(queryKey) ?? {};
  // What the page has read since it asked for the change may be older than this answer, or know more. So may what it reads just
  // now; but that may never come.
  const isReadSince = dataUpdatedAt > whenAsked(answer).at;
  await appQueryCache.cancelQueries(query);
  if (!isReadSince) appQueryCache.setQueryData(queryKey, answer);
  if (!isReadSince && fetchStatus === 'idle') {
    noteShown(queryKey, answer);
    return;
  }
  const reading = appQueryCache.invalidateQueries(query);
  // Whoever made the change would see for a moment what was there before it.
  if (isReadSince) await Promise.race([reading, sleep(LONGEST_READING_MS)]);
}

/** For queries that hold an answer beside others: its live events need not be followed there. */
export function noteShown(queryKey: QueryKey, answer: object): void {
  const query = appQueryCache.getQueryCache().find({ queryKey, exact: true });
  const change = changeOf(answer);
  // What is on its way may be older than the answer, and take its place.
  const isSettled = query?.state.data !== undefined && query.state.fetchStatus === 'idle';
  if (isSettled && change) shown.set(query, change);
}

/** Whether the query shows the answer to the change that the event tells of. */
export const showsAlready = (query: Query, { change }: LiveEvent): boolean =>
  change !== undefined && shown.get(query) === change;
