/** Changes to the messages that the page holds. Screens that show them follow. */
import type { QueryClient, QueryKey } from '@tanstack/react-query';
import type { ChatMessage, ChatThread } from '#shared/records/chat.ts';
import { messagesKey, threadQuery } from './queries.ts';
import { type Stretch, withMessage } from './stretch.ts';

type Change = (stretch: Stretch) => Stretch;

/** What was loaded stays as old, and as doubtful, as it was. */
export function changeStretch(queries: QueryClient, queryKey: QueryKey, change: Change): void {
  const state = queries.getQueryState<Stretch>(queryKey);
  const changed = state?.data && change(state.data);
  if (!changed || changed === state.data) return;
  queries.setQueryData(queryKey, changed, { updatedAt: state.dataUpdatedAt });
  if (state.isInvalidated) void queries.invalidateQueries({ queryKey, exact: true, refetchType: 'none' });
}

export function changeEveryStretch(queries: QueryClient, conversationId: string, change: Change): void {
  const loaded = queries.getQueryCache().findAll({ queryKey: messagesKey(conversationId) });
  for (const { queryKey } of loaded) changeStretch(queries, queryKey, change);
}

/** Shows a message as it is now, wherever it is loaded or follows what is loaded. */
export const takeMessage = (queries: QueryClient, message: ChatMessage): void =>
  changeEveryStretch(queries, message.conversationId, (stretch) => withMessage(stretch, message));

/** Shows a message that was just sent. The answer may come late: what the page knows of the message by then is newer. */
export function insertSentMessage(queries: QueryClient, conversationId: string, message: ChatMessage): void {
  const isIn = (messages: readonly ChatMessage[]) => messages.some(({ id }) => id === message.id);
  if (message.parentId === null) {
    changeEveryStretch(queries, conversationId, (stretch) =>
      isIn(stretch.messages) ? stretch : withMessage(stretch, message),
    );
    return;
  }
  queries.setQueryData(threadQuery(message.parentId).queryKey, (thread): ChatThread | undefined =>
    thread && !isIn(thread.replies) ? { ...thread, replies: [...thread.replies, message] } : thread,
  );
}
