/*
 * Describes the requests for found messages, files and links, for React Query to run. The words
 * and the conversation are part of every key, so other words get a cache entry of their own.
 */
import { infiniteQueryOptions, queryOptions } from '@tanstack/react-query';
import type { FoundMessages, SharedFiles, SharedLinks } from '#shared/records/chat.ts';
import { apiRequest, queryString } from '#web/foundation/api.ts';

export const foundMessagesQuery = (q: string, conversation: string) =>
  queryOptions({
    queryKey: ['varno', 'search', q, conversation],
    meta: { staleOn: {} },
    queryFn: () => apiRequest<FoundMessages>('GET', `/search${queryString({ q, conversation })}`),
  });

/** Everything that was shared in the conversation, or what has the words. */
const sharedQuery = <Page extends { next?: string }>(kind: 'files' | 'links', id: string, words: string) =>
  infiniteQueryOptions({
    queryKey: ['varno', 'chat', 'find', kind, id, words],
    meta: { staleOn: {} },
    // The first page is asked for with `before` undefined, and each later one with the `next` of
    // the page before it.
    queryFn: ({ pageParam: before }) =>
      apiRequest<Page>(
        'GET',
        `/chat/conversations/${id}/${kind}${queryString({ q: words || undefined, before })}`,
      ),
    initialPageParam: undefined as string | undefined,
    // A page without `next` ends the list, because undefined turns hasNextPage false.
    getNextPageParam: ({ next }) => next,
  });

export const sharedFilesQuery = (id: string, words: string) => sharedQuery<SharedFiles>('files', id, words);
export const sharedLinksQuery = (id: string, words: string) => sharedQuery<SharedLinks>('links', id, words);
