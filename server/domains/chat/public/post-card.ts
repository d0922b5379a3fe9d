import type { Member } from '#server/core/accounts.ts';
import { conversationFor } from '../conversations/conversations.ts';
import { needToWrite, postedWith } from '../messages/posting.ts';
import { addMessage } from './add-message.ts';
import type { Carried } from './cards.ts';

/** `text` stands for the card where only words are shown. */
type Posted = { text: string; card: Carried; clientKey?: string | undefined };

/** Part of a write: a person shows a record of another area. The same client key is one message there. */
export function postCard(member: Member, conversationId: string, { text, card, clientKey }: Posted): void {
  needToWrite(conversationFor(member, conversationId));
  if (clientKey && postedWith(member, conversationId, clientKey)) return;
  addMessage(conversationId, { text, card, clientKey, authorId: member.membershipId });
}
