import { useQueryClient } from '@tanstack/react-query';
import { useCallback } from 'react';
import { followMessages } from './follow-messages.ts';
import { messagesQuery } from './queries.ts';

const PREFETCHED_FRESH_MS = 30_000;

/** Loads the newest messages of a conversation that is about to be opened. */
export function usePrefetchMessages(): (conversationId: string) => void {
  const queries = useQueryClient();
  return useCallback(
    (conversationId) => {
      followMessages();
      void queries.prefetchQuery({ ...messagesQuery(conversationId), staleTime: PREFETCHED_FRESH_MS });
    },
    [queries],
  );
}
