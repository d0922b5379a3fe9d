import type { Conversation } from '#shared/records/chat.ts';
import { loadedSidebar, showReadMark } from '#web/foundation/queries.ts';
import { changeEveryStretch } from './loaded-messages.ts';
import { postReadMark } from './queries.ts';

/** Whoever comes back to the conversation finds what is new since then. A mark that fails is made up by the next one. */
export function markRead(conversationId: string, seq: number): void {
  changeEveryStretch(conversationId, (stretch) => ({
    ...stretch,
    conversation: { ...stretch.conversation, lastReadSeq: seq, unread: 0 },
  }));
  const askedAt = Date.now();
  postReadMark(conversationId, seq).then(
    (mark) => mark && showReadMark(conversationId, mark, askedAt),
    () => {},
  );
}

/** How far the person has read, on whichever device: what is loaded of a conversation may be older than the sidebar. */
export function lastRead({ id, lastReadSeq }: Conversation): number {
  const side = loadedSidebar();
  const listed = [...(side?.channels ?? []), ...(side?.direct ?? [])].find((other) => other.id === id);
  return Math.max(lastReadSeq, listed?.lastReadSeq ?? 0);
}
