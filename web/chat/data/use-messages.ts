/*
 * Gives the message list one stretch of a conversation and two ways to extend it. The stretch
 * lives in the query cache: `useQuery` reads it from there, and each page that `useReadMore`
 * fetches is joined to it there, which renders the list anew. Conversation and `around` together
 * name the place, for the query as for the pages.
 */
import { useMutation, useQuery } from '@tanstack/react-query';
import { useCallback, useEffect } from 'react';
import type { ChatMessage } from '#shared/records/chat.ts';
import { useFailureToast } from '#web/foundation/ui/use-action.ts';
import { followMessages } from './follow-messages.ts';
import { changeStretch } from './loaded-messages.ts';
import { messagesQuery, readPage } from './queries.ts';
import { joined } from './stretch.ts';

/**
 * One array for every render without data, so that memos and effects that depend on `messages` do
 * not run again.
 */
const NONE: readonly ChatMessage[] = [];

/** The messages of one place and how to get more. The list takes it as it is. */
export type MessagePages = {
  /** Oldest first. */
  messages: readonly ChatMessage[];
  hasMore: boolean;
  loadMore: () => void;
  loadingMore: boolean;
  hasNewer: boolean;
  loadNewer: () => void;
  loadingNewer: boolean;
};

/** The newest messages of a conversation, or those around the one whose `seq` is given. */
export function useConversationMessages(conversationId: string, around?: number) {
  // Runs when the component mounts, not again when the conversation changes.
  useEffect(followMessages, []);
  const { data, error, isPending, refetch } = useQuery(messagesQuery(conversationId, around));
  const { messages = NONE, hasMore = false, hasNewer = false, conversation } = data ?? {};
  // Each direction has a mutation of its own; with a shared one, loading later messages would also
  // count as loading earlier ones.
  const earlier = useReadMore(conversationId, around);
  const later = useReadMore(conversationId, around);
  // The object around `read` is new on each render, but `read` is memoized. Depending on the
  // object would renew `loadMore` every time.
  const { read: readEarlier } = earlier;
  const { read: readLater } = later;
  const [first, last] = [messages[0]?.seq, messages.at(-1)?.seq];
  const pages: MessagePages = {
    messages,
    hasMore,
    loadMore: useCallback(() => readEarlier({ before: first }), [readEarlier, first]),
    loadingMore: earlier.isReading,
    hasNewer,
    loadNewer: useCallback(() => readLater({ after: last }), [readLater, last]),
    loadingNewer: later.isReading,
  };
  return { conversation, pages, isPending, error, refetch };
}

type Beside = { before?: number | undefined; after?: number | undefined };

function useReadMore(conversationId: string, around: number | undefined) {
  const { mutate, isPending, variables } = useMutation({
    // The place travels with the request: the person may have moved to another conversation before
    // the page comes, and it must still be joined to the one it was asked for.
    mutationFn: (asked: { conversationId: string; around?: number | undefined; beside: Beside }) =>
      readPage(asked.conversationId, asked.beside),
    onSuccess: (page, asked) =>
      changeStretch(messagesQuery(asked.conversationId, asked.around).queryKey, (stretch) =>
        joined(stretch, page),
      ),
    onError: useFailureToast(),
  });
  // A request for a place that was left does not count as reading here: if A is still loading when
  // B is shown, `isReading` is false for B.
  return {
    read: useCallback(
      (beside: Beside) => mutate({ conversationId, around, beside }),
      [mutate, conversationId, around],
    ),
    isReading: isPending && variables.conversationId === conversationId && variables.around === around,
  };
}
