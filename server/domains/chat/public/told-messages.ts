/** Messages as places outside of chat tell of them: notifications, cards. */
import type { Member } from '#server/core/accounts.ts';
import { all, anyOf, get, run, sql } from '#server/core/database.ts';
import { emit } from '#server/core/live-events.ts';
import type { ChatMessage, Conversation } from '#shared/records/chat.ts';
import { conversationsAmong } from '../conversations/conversations.ts';
import { messagesWhere } from '../messages/message-records.ts';
import { readableMessages } from './access.ts';

export { conversationNames } from '../conversations/conversations.ts';

type ToldMessage = { message: ChatMessage; conversation: Conversation };

/** Those that the person reads, by their ids. What was deleted is told nowhere. */
export function toldMessages(member: Member, messageIds: readonly string[]): Map<string, ToldMessage> {
  const wanted = sql`messages.id in ${anyOf(messageIds)} and deletedAt is null and ${readableMessages(member)}`;
  const places = all<{ id: string }>(
    sql`select distinct conversationId as id from messages where ${wanted}`,
  ).map(({ id }) => id);
  const conversations = conversationsAmong(member, places);
  return new Map(
    conversations.flatMap((conversation) =>
      messagesWhere(member, conversation, sql`conversationId = ${conversation.id} and ${wanted}`).map(
        (message): [string, ToldMessage] => [message.id, { message, conversation }],
      ),
    ),
  );
}

/**
 * Part of a write: the person has read single messages somewhere else, all of `seenIds` by now. The mark in their
 * conversation moves on as far as there is nothing between that they have not seen.
 */
export function markSeen(
  { membershipId }: Pick<Member, 'membershipId'>,
  conversationId: string,
  seenIds: ReadonlySet<string>,
): void {
  const mark = sql`conversationId = ${conversationId} and membershipId = ${membershipId}`;
  let hasMoved = false;
  for (;;) {
    const next = get<{ id: string; seq: number }>(
      sql`select messages.id, seq from messages where conversationId = ${conversationId} and parentId is null
            and authorId is not ${membershipId} and kind <> 'system' and deletedAt is null
            and seq > (select lastReadSeq from conversationMembers where ${mark}) order by seq limit 1`,
    );
    if (!next || !seenIds.has(next.id)) break;
    run(sql`update conversationMembers set lastReadSeq = ${next.seq} where ${mark}`);
    hasMoved = true;
  }
  if (hasMoved) emit({ membershipIds: [membershipId] }, { type: 'sidebar' });
}
