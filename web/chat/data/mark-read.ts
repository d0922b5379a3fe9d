import type { QueryClient } from '@tanstack/react-query';
import type { ChatSidebar, Conversation } from '#shared/records/chat.ts';
import { appQueryCache } from '#web/foundation/query-cache.ts';
import { changeEveryStretch } from './loaded-messages.ts';
import { postReadMark } from './queries.ts';

/** Whoever comes back to the conversation finds what is new since then. A mark that fails is made up by the next one. */
export function markRead(conversationId: string, seq: number): void {
  changeEveryStretch(appQueryCache, conversationId, (stretch) => ({
    ...stretch,
    conversation: { ...stretch.conversation, lastReadSeq: seq, unread: 0 },
  }));
  postReadMark(conversationId, seq).catch(() => {});
}

/** How far the person has read, on whichever device: what is loaded of a conversation may be older than the sidebar. */
export function lastRead(queries: QueryClient, { id, lastReadSeq }: Conversation): number {
  const side = queries.getQueryData<ChatSidebar>(['varno', 'chat', 'sidebar']);
  const listed = [...(side?.channels ?? []), ...(side?.direct ?? [])].find((other) => other.id === id);
  return Math.max(lastReadSeq, listed?.lastReadSeq ?? 0);
}
