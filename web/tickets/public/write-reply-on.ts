import { useStorePart } from '#web/foundation/store.ts';
import { replyStore, withTextBefore } from '../reply/unsent-reply.ts';

/** What somebody began to write elsewhere goes on in the box of the ticket's reply. */
export const writeReplyOn = (writerId: string, ticketId: string, words: string): void =>
  replyStore(writerId, ticketId).set((reply) => withTextBefore(reply, words, []));

/** Whether the words stand there. */
export const useIsInReply = (writerId: string, ticketId: string, words: string): boolean =>
  useStorePart(replyStore(writerId, ticketId), ({ text }) => text.includes(words.trim()));
