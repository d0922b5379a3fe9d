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
import { apiRequest, queryString, readList } from '#web/foundation/api.ts';
import { askAgain } from '#web/foundation/ask-again.ts';
import { appQueryCache } from '#web/foundation/query-cache.ts';
import { clearChats, forgetMemory, restoreNoticed } from '../queries.ts';

const myMemoriesQuery = queryOptions({
  queryKey: ['varno', 'sibbo-me', 'memories'],
  meta: { staleOn: { sibbo: true } },
  queryFn: () => readList<OwnMemory>('/sibbo/agent/memories'),
});
export const useMyMemories = () => useQuery(myMemoriesQuery);

const addMemory = (text: string) =>
  askAgain(() => apiRequest<OwnMemory>('POST', '/sibbo/agent/memories', { text }));

type MyMemoryChange = { add: string } | { forget: string } | { id: string; text: string };

function changeMyMemory(change: MyMemoryChange): Promise<unknown> {
  if ('add' in change) return addMemory(change.add);
  if ('forget' in change) return forgetMemory({ id: change.forget, about: { kind: 'me' } });
  const { id, text } = change;
  return askAgain(() => apiRequest('PATCH', `/sibbo/agent/memories/${encodeURIComponent(id)}`, { text }));
}

/** `then` also runs when the row that asked for it has gone. */
export const useMyMemoryChange = (then: (change: MyMemoryChange) => void) =>
  useMutation({
    mutationFn: changeMyMemory,
    onSuccess: (_, change) => then(change),
    onSettled: () => void appQueryCache.invalidateQueries(myMemoriesQuery),
  });

/** Takes back that Sibbo forgot it. */
export const rememberAgain = ({ text, source }: OwnMemory): Promise<unknown> =>
  source === 'noticed'
    ? restoreNoticed({ id: '', about: { kind: 'me' }, memoryKind: 'fact', text })
    : addMemory(text);

const clientMemoriesKey = ['varno', 'sibbo-me', 'clients'] as const;

const clientMemoriesQuery = (words: string) =>
  infiniteQueryOptions({
    queryKey: [...clientMemoriesKey, words],
    // The CRM tells of no change.
    meta: { staleOn: {} },
    queryFn: ({ pageParam: cursor }) =>
      apiRequest<ClientMemoryPage>('GET', `/sibbo/agent/client-memories${queryString({ q: words, cursor })}`),
    initialPageParam: null as string | null,
    getNextPageParam: ({ nextCursor }) => nextCursor,
  });
export const useClientMemories = (words: string) => useInfiniteQuery(clientMemoriesQuery(words));

type ClientMemoryChange =
  { forget: string } | { id: string; text?: string; status?: NonNullable<ClientMemory['status']> };

function changeClientMemory(change: ClientMemoryChange): Promise<unknown> {
  if ('forget' in change) return forgetMemory({ id: change.forget, about: { kind: 'client' } });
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
});
export const useSibboCalendars = () => useQuery(sibboCalendarsQuery);

export const useClearSibboChats = () => useMutation({ mutationFn: clearChats });
