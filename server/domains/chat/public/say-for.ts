/** Messages that another area writes in somebody's name, because they asked for it. */
import type { Member } from '#server/core/accounts.ts';
import { conversationFor } from '../conversations/conversations.ts';
import { needToWrite, postMessage } from '../messages/posting.ts';

/** For what has to happen before the message, and cannot be taken back. */
export const needToWriteIn = (member: Member, conversationId: string): void =>
  needToWrite(conversationFor(member, conversationId));

/** The same key is the same message. */
export function sayFor(member: Member, conversationId: string, text: string, clientKey: string): void {
  postMessage(member, conversationId, { text, mentions: [], fileIds: [], access: [], clientKey });
}
