import type { Conversation } from '#shared/records/chat.ts';
import { wasRefused } from '#web/foundation/api.ts';
import { untilNextTry } from '#web/foundation/next-try.ts';
import { loadedSidebar, showReadMark } from '#web/foundation/queries.ts';
import { changeEveryStretch } from './loaded-messages.ts';
import { postReadMark } from './queries.ts';

/** Whoever comes back to the conversation finds what is new since then. */
export function markRead(conversationId: string, seq: number): void {
  changeEveryStretch(conversationId, (stretch) => ({
    ...stretch,
    conversation: { ...stretch.conversation, lastReadSeq: seq, unread: 0 },
  }));
  sendMark(conversationId, seq);
}

export const MARK_AGAIN_MS = 10_000;

/**
 * What got lost goes again, or the conversation would count as unread until somebody writes there. Marks never go back, so
 * a late one does no harm.
 */
function sendMark(conversationId: string, seq: number): void {
  const askedAt = Date.now();
  postReadMark(conversationId, seq).then(
    (mark) => mark && showReadMark(conversationId, mark, askedAt),
    (error: unknown) => {
      if (!wasRefused(error))
        void untilNextTry(0, { firstMs: MARK_AGAIN_MS }).then(() => sendMark(conversationId, seq));
    },
  );
}

/** How far the person has read, on whichever device: what is loaded of a conversation may be older than the sidebar. */
export const lastRead = (conversation: Conversation): number =>
  Math.max(conversation.lastReadSeq, inSidebar(conversation)?.lastReadSeq ?? 0);

/** Whether there is anything that the person has not read, though it may not be loaded yet. */
export const hasNews = (conversation: Conversation): boolean =>
  (inSidebar(conversation) ?? conversation).unread > 0;

export function inSidebar({ id }: Pick<Conversation, 'id'>): Conversation | undefined {
  const side = loadedSidebar();
  return [...(side?.channels ?? []), ...(side?.direct ?? [])].find((other) => other.id === id);
}
