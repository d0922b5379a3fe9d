/*
 * Holds the queries for the GIF setup, which comes from our own server, and for the GIFs, which
 * fetchGifs gets from the service with that setup.
 */
import { infiniteQueryOptions, queryOptions, useQuery } from '@tanstack/react-query';
import type { GifSetup } from '#shared/records/chat.ts';
import { apiRequest } from '#web/foundation/api.ts';
import { useCan } from '#web/foundation/me.tsx';
import { fetchGifs } from './gif-service.ts';

/**
 * This key is the beginning of the one in gifsQuery, so invalidating it by prefix reaches the
 * found GIFs too.
 */
const gifSetupQuery = queryOptions({
  queryKey: ['varno', 'chat', 'gifs'],
  meta: { staleOn: {} },
  queryFn: () => apiRequest<GifSetup>('GET', '/chat/gifs'),
  staleTime: 10 * 60_000,
});

/** Nothing where people cannot send GIFs. */
export function useGifService(): GifSetup | undefined {
  // No request is sent for people without the permission.
  const { data } = useQuery({ ...gifSetupQuery, enabled: useCan()('chat.use') });
  return data?.available ? data : undefined;
}

/** Without words, what is popular now. */
export const gifsQuery = (service: GifSetup, words: string) =>
  infiniteQueryOptions({
    queryKey: ['varno', 'chat', 'gifs', 'found', words],
    meta: { staleOn: {} },
    // Retrying is off, so an error from fetchGifs shows at once.
    queryFn: ({ pageParam }) => fetchGifs(service, words, pageParam),
    initialPageParam: 1,
    // Counts on from the page the service says it gave: after 3 comes 4, and undefined ends the
    // list.
    getNextPageParam: ({ data }) => (data.has_next ? data.current_page + 1 : undefined),
    staleTime: 5 * 60_000,
    retry: false,
  });
