import type { PopupCard } from '#shared/records/popups.ts';
import { writeOn } from '#web/chat/public/write-on.ts';
import { writeReplyOn } from '#web/tickets/public/write-reply-on.ts';
import { isTestPopup } from './popup-store.ts';

/** Under which message an answer stands: in a thread only where the news was of one. */
export const answeredThread = ({ kind, threadId }: PopupCard): string | null =>
  kind === 'thread_reply' ? threadId : null;

/** What was begun on a card that goes is found again where the card leads. */
export function keepAnswer(card: PopupCard, written: string): void {
  const { kind, readerId, ticketId, conversationId } = card;
  const words = written.trim();
  if (words === '' || isTestPopup(card)) return;
  if (kind === 'live_chat') {
    if (ticketId) writeReplyOn(readerId, ticketId, words);
  } else if (conversationId) {
    writeOn({ writerId: readerId, conversationId, parentId: answeredThread(card) }, words);
  }
}
