import type { Member } from '#server/core/accounts.ts';
import { conversationFor } from '../conversations/conversations.ts';
import { needToWrite, postedWith } from '../messages/posting.ts';
import { addMessage } from './add-message.ts';
import type { Carried } from './cards.ts';

/** `text` stands for the card where only words are shown. */
type Posted = { text: string; card: Carried; clientKey?: string | undefined; insteadOf?: readonly string[] };

/**
 * Part of a write: a person shows a record of another area. It is there once, also when they sent it before and the answer got lost.
 */
export function postCard(
  member: Member,
  conversationId: string,
  { text, card, clientKey, insteadOf = [] }: Posted,
): void {
  needToWrite(conversationFor(member, conversationId));
  const keys = clientKey ? [clientKey, ...insteadOf] : [];
  if (keys.some((key) => postedWith(member, conversationId, key))) return;
  addMessage(conversationId, { text, card, clientKey, authorId: member.membershipId });
}
