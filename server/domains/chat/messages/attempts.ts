/** Messages whose answers were lost on their way, before their writer changed the words and sent them anew. */
import type { Member } from '#server/core/accounts.ts';
import { all, anyOf, get, sql } from '#server/core/database.ts';
import type { ChatMessage } from '#shared/records/chat.ts';
import { readableMessages } from '../public/access.ts';
import { cardsOn } from './cards.ts';
import { deleteMessage } from './message-changes.ts';
import { messageFor } from './messages.ts';

/** Part of a write: the new words take the place of the first. What somebody has answered since stays. */
export function takeBackAttempts(member: Member, clientKeys: readonly string[] = []): void {
  if (clientKeys.length === 0) return;
  const attempts = all<{ id: string }>(
    sql`select id from messages
        where authorId = ${member.membershipId} and clientKey in ${anyOf(clientKeys)} and ${readableMessages(member)}`,
  );
  for (const { id } of attempts) {
    const message = messageFor(member, id);
    if (message.can.delete && !isAnswered(member, message)) deleteMessage(message, member);
  }
}

/** Whether people have said something to it, voted, decided or played there, or made a ticket of it. */
function isAnswered(member: Member, message: ChatMessage): boolean {
  const { id, conversationId, parentId, seq, replyCount, allReactions, createdTicket } = message;
  if (replyCount > 0 || allReactions || createdTicket) return true;
  const cards = Object.values(cardsOn(member, [id]).get(id) ?? {});
  const hasChanged = cards.some((card) => {
    if ('revision' in card) return card.revision > 0;
    return 'version' in card && card.version > 0;
  });
  // Where only two talk, whatever the other one says next answers it.
  const isAnswer = sql`(quoteId = ${id}
      or exists (select 1 from conversations where id = ${conversationId} and kind = 'direct'))`;
  return (
    hasChanged ||
    get(
      sql`select 1 from messages
          where conversationId = ${conversationId} and parentId is ${parentId} and seq > ${seq} and kind <> 'system'
            and authorId is not ${member.membershipId} and deletedAt is null and ${isAnswer}`,
    ) !== undefined
  );
}
