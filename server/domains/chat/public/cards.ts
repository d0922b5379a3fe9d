/** The cards that messages carry of other areas, which say what readers get of them (`messageCards` of their `Domain`). */
import type { Member } from '#server/core/accounts.ts';
import { all, get, insert, sql, update } from '#server/core/database.ts';
import type { MessageCards } from '#shared/records/chat.ts';
import { readableMessages } from './access.ts';
import { tellOfChange } from './news.ts';

/** The record that a message shows. */
export type Carried = { name: keyof MessageCards; recordId: string };

/** Part of a write: puts a card on a message that is there already. A new one takes its card along in `addMessage`. */
export function addCard(message: { id: string; organizationId: string }, { name, recordId }: Carried): void {
  const { id: messageId, organizationId } = message;
  insert('messageCards', { messageId, name, recordId, organizationId });
}

/**
 * Part of a write that changed a record: whoever has a message with it on the page reads that message again. `waiting`: see
 * `tellOfChange`.
 */
export function tellOfCard({ name, recordId }: Carried, waiting?: readonly string[]): void {
  const messages = all<{ id: string; conversationId: string; parentId: string | null }>(
    sql`select id, conversationId, parentId from messages join messageCards on messageId = id
        where name = ${name} and recordId = ${recordId}`,
  );
  for (const message of messages) tellOfChange(message, waiting);
}

/** Part of a write: the words that stand for the card in quotes, pins, search and notices. */
export function setCardText(messageId: string, text: string): void {
  update('messages', { text }, sql`id = ${messageId}`);
}

/** Whether the person reads a message that shows the record. */
export const readsCard = (member: Member, { name, recordId }: Carried): boolean =>
  get(
    sql`select 1 from messages join messageCards on messageId = messages.id
        where name = ${name} and recordId = ${recordId} and ${readableMessages(member)}`,
  ) !== undefined;
