/** Conversations for areas in which something goes on that belongs to one. */
import type { Member } from '#server/core/accounts.ts';
import type { Conversation } from '#shared/records/chat.ts';
import { conversationFor, conversationNames } from '../conversations/conversations.ts';

export { conversationsAmong } from '../conversations/conversations.ts';

/** With its people, and with what the person may do there. For everyone who does not read it, it does not exist. */
export const conversationOf = (member: Member, id: string): Conversation => conversationFor(member, id);

/** What the person calls it, whether they read it or not: `#general`, or the others' names. */
export const nameOfConversation = (member: Member, id: string): string =>
  conversationNames(member, [id]).get(id) ?? '';
