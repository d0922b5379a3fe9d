/** What the page "Sibbo’s memory" reads and changes. Each change counts once, so it is sent again when its answer got lost. */
import {
  infiniteQueryOptions,
  queryOptions,
  useInfiniteQuery,
  useMutation,
  useQuery,
} from '@tanstack/react-query';
import type { SibboCalendars } from '#shared/records/calendars.ts';
import type { ClientMemory, ClientMemoryPage, OwnMemory } from '#shared/records/sibbo.ts';
import { ApiError, apiRequest, queryString, readList } from '#web/foundation/api.ts';
import { askAgain } from '#web/foundation/ask-again.ts';
import { appQueryCache } from '#web/foundation/query-cache.ts';
import { UserError } from '#web/foundation/ui/errors.ts';
import { translate } from '#web/foundation/words.ts';
import { clearChats, forgetMemory, restoreNoticed } from '../queries.ts';
import { crmMemoryStatusTexts } from './words.ts';

/**
 * Reading and invalidating share this one object, so a change always reaches the list that is on
 * the page.
 */
const myMemoriesQuery = queryOptions({
  queryKey: ['varno', 'sibbo-me', 'memories'],
  meta: { staleOn: { sibbo: true } },
  queryFn: () => readList<OwnMemory>('/sibbo/agent/memories'),
});
export const useMyMemories = () => useQuery(myMemoriesQuery);

const addMemory = (text: string) =>
  askAgain(() => apiRequest<OwnMemory>('POST', '/sibbo/agent/memories', { text }));

/**
 * Told apart by their keys: add carries the new text, forget the id, and id with text rewords a
 * memory.
 */
type MyMemoryChange = { add: string } | { forget: string } | { id: string; text: string };

/**
 * The answer is not used by the callers here; the list is fetched again instead.
 */
async function changeMyMemory(change: MyMemoryChange): Promise<unknown> {
  if ('add' in change) return addMemory(change.add);
  if ('forget' in change) return forgetMemory({ id: change.forget, about: { kind: 'me' } });
  const { id, text } = change;
  const path = `/sibbo/agent/memories/${encodeURIComponent(id)}`;
  try {
    // The await has to stay: without it a rejection would pass by the catch, and the 404 would not
    // be handled.
    return await askAgain(() => apiRequest('PATCH', path, { text }));
  } catch (error) {
    // Forgotten in another window meanwhile. These words they want it to remember.
    if (error instanceof ApiError && error.status === 404) return addMemory(text);
    // Anything else becomes the mutation's error, which the form shows.
    throw error;
  }
}

/** `then` also runs when the row that asked for it has gone. */
export const useMyMemoryChange = (then: (change: MyMemoryChange) => void) =>
  useMutation({
    mutationFn: changeMyMemory,
    onSuccess: (_, change) => then(change),
    // Also after a failure, since the server may have made the change although its answer was
    // lost. The promise is not returned, so the mutation doesn't stay pending until the list is
    // back.
    onSettled: () => void appQueryCache.invalidateQueries(myMemoriesQuery),
  });

/** Takes back that Sibbo forgot it. */
export const rememberAgain = ({ text, source }: OwnMemory): Promise<unknown> =>
  source === 'noticed'
    ? restoreNoticed({ about: { kind: 'me' }, memoryKind: 'fact', text })
    : addMemory(text);

/** The CRM tells nobody that it answers again. */
const UNTIL_IT_ANSWERS_MS = 20_000;

/**
 * The start of each search's key. Invalidating by it reaches the cached lists for any words, not
 * just those now shown.
 */
const clientMemoriesKey = ['varno', 'sibbo-me', 'clients'] as const;

const clientMemoriesQuery = (words: string) =>
  infiniteQueryOptions({
    queryKey: [...clientMemoriesKey, words],
    // The CRM tells of no change.
    meta: { staleOn: {} },
    queryFn: async ({ pageParam: cursor, queryKey }): Promise<ClientMemoryPage> => {
      const path = `/sibbo/agent/client-memories${queryString({ q: words, cursor })}`;
      const page = await apiRequest<ClientMemoryPage>('GET', path);
      // What is on the page stays there, with what somebody is changing of it.
      const known = appQueryCache.getQueryData<{ pages: ClientMemoryPage[] }>(queryKey)?.pages[0];
      // If the list was ok and the CRM then stops answering, throwing keeps the loaded pages and
      // sets the error beside them. On a first load there is nothing to keep, so the page is
      // returned and its state shown as a notice.
      if (page.state === 'unavailable' && known?.state === 'ok') {
        throw new UserError(translate(crmMemoryStatusTexts.unavailable));
      }
      return page;
    },
    // Asks every 20 seconds while the first page is unavailable; false stops it.
    refetchInterval: ({ state: { data } }) => data?.pages[0]?.state === 'unavailable' && UNTIL_IT_ANSWERS_MS,
    initialPageParam: null as string | null,
    // A null cursor means that there is no further page, which makes hasNextPage false.
    getNextPageParam: ({ nextCursor }) => nextCursor,
  });
export const useClientMemories = (words: string) => useInfiniteQuery(clientMemoriesQuery(words));

type ClientMemoryChange =
  { forget: string } | { id: string; text?: string; status?: NonNullable<ClientMemory['status']> };

function changeClientMemory(change: ClientMemoryChange): Promise<unknown> {
  if ('forget' in change) return forgetMemory({ id: change.forget, about: { kind: 'client' } });
  // The id goes into the path and only the rest into the body: { id: '7', status: 'sorted' } sends
  // { status: 'sorted' }, leaving the text unmentioned.
  const { id, ...changed } = change;
  return askAgain(() =>
    apiRequest('PATCH', `/sibbo/agent/client-memories/${encodeURIComponent(id)}`, changed),
  );
}

export const useClientMemoryChange = (then: (change: ClientMemoryChange) => void) =>
  useMutation({
    mutationFn: changeClientMemory,
    onSuccess: (_, change) => then(change),
    onSettled: () => void appQueryCache.invalidateQueries({ queryKey: clientMemoriesKey }),
  });

const sibboCalendarsQuery = queryOptions({
  queryKey: ['varno', 'sibbo-calendars'],
  meta: { staleOn: { calendar: true, settings: true } },
  queryFn: () => apiRequest<SibboCalendars>('GET', '/sibbo/calendars'),
  // Without a CRM, or once it is no longer silent, this is false and the repeated asking ends.
  refetchInterval: ({ state: { data } }) => data?.crm?.silent === true && UNTIL_IT_ANSWERS_MS,
});
export const useSibboCalendars = () => useQuery(sibboCalendarsQuery);

export const useClearSibboChats = () => useMutation({ mutationFn: clearChats });
