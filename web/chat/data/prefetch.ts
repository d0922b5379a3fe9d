import { appQueryCache } from '#web/foundation/query-cache.ts';
import { followMessages } from './follow-messages.ts';
import { messagesQuery } from './queries.ts';

const PREFETCHED_FRESH_MS = 30_000;

/** Loads the newest messages of a conversation that is about to be opened. */
export function prefetchMessages(conversationId: string): void {
  followMessages();
  void appQueryCache.prefetchQuery({ ...messagesQuery(conversationId), staleTime: PREFETCHED_FRESH_MS });
}

export const usePrefetchMessages = () => prefetchMessages;
