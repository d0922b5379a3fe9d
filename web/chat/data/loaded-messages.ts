/** Changes to the messages that the page holds. Screens that show them follow. */
import type { QueryKey } from '@tanstack/react-query';
import type { ChatMessage, ChatThread } from '#shared/records/chat.ts';
import { whenAsked } from '#web/foundation/api.ts';
import { appQueryCache, noteShown } from '#web/foundation/query-cache.ts';
import { messagesKey, threadQuery } from './queries.ts';
import { type Stretch, withMessage, withQuotes } from './stretch.ts';

type Change = (stretch: Stretch) => Stretch;

/** What was loaded stays as old, and as doubtful, as it was. */
export function changeStretch(queryKey: QueryKey, change: Change): void {
  const state = appQueryCache.getQueryState<Stretch>(queryKey);
  const changed = state?.data && change(state.data);
  if (!changed || changed === state.data) return;
  appQueryCache.setQueryData(queryKey, changed, { updatedAt: state.dataUpdatedAt });
  if (state.isInvalidated)
    void appQueryCache.invalidateQueries({ queryKey, exact: true, refetchType: 'none' });
}

export function changeEveryStretch(conversationId: string, change: Change): void {
  const loaded = appQueryCache.getQueryCache().findAll({ queryKey: messagesKey(conversationId) });
  for (const { queryKey } of loaded) changeStretch(queryKey, change);
}

/** The turn in which the page asked for what it shows of a message, where that did not come with others. */
const shownTurns = new Map<string, number>();

/** Shows a message as it is now, wherever it is loaded or follows what is loaded. */
export function takeMessage(message: ChatMessage): void {
  const { turn } = whenAsked(message);
  // On a bad line, a later answer was quicker.
  if (turn < (shownTurns.get(message.id) ?? 0)) return;
  shownTurns.set(message.id, turn);
  changeEveryStretch(message.conversationId, (stretch) => withQuotes(withMessage(stretch, message), message));
  noteShownInAll(message);
}

/** The same for what a change answered, which may be the first message or a reply of a thread. */
export function showMessage(message: ChatMessage): void {
  if (message.parentId === null) takeMessage(message);
  const { queryKey } = threadQuery(message.parentId ?? message.id);
  const newer = (old: ChatMessage) => (old.id === message.id ? message : old);
  appQueryCache.setQueryData(
    queryKey,
    (thread): ChatThread | undefined =>
      thread && { ...thread, root: newer(thread.root), replies: thread.replies.map(newer) },
    { updatedAt: appQueryCache.getQueryState(queryKey)?.dataUpdatedAt },
  );
  noteShown(queryKey, message);
}

/** When the message is an answer to a change, the live event of that change brings nothing new. */
function noteShownInAll(message: ChatMessage): void {
  const loaded = appQueryCache.getQueryCache().findAll({ queryKey: messagesKey(message.conversationId) });
  for (const { queryKey } of loaded) noteShown(queryKey, message);
}

/** Shows a message that was just sent. The answer may come late: what the page knows of the message by then is newer. */
export function insertSentMessage(conversationId: string, message: ChatMessage): void {
  const isIn = (messages: readonly ChatMessage[]) => messages.some(({ id }) => id === message.id);
  if (message.parentId === null) {
    changeEveryStretch(conversationId, (stretch) =>
      isIn(stretch.messages) ? stretch : withMessage(stretch, message),
    );
    noteShownInAll(message);
    return;
  }
  const { queryKey } = threadQuery(message.parentId);
  const thread = appQueryCache.getQueryData<ChatThread>(queryKey);
  if (thread && !isIn(thread.replies)) {
    appQueryCache.setQueryData(queryKey, { ...thread, replies: [...thread.replies, message] });
  }
  // Who answers for the first time follows the thread from then on: that it only tells when it is read again.
  if (thread?.following) noteShown(queryKey, message);
}
