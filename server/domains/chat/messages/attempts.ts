/** Messages whose answers were lost on their way, before their writer changed the words and sent them anew. */
import type { Member } from '#server/core/accounts.ts';
import { all, anyOf, sql } from '#server/core/database.ts';
import type { Told } from '../public/news.ts';
import { cardsOn } from './cards.ts';
import { deleteMessage } from './message-changes.ts';

/** Part of a write: the new words take the place of the first. What somebody has answered since stays. */
export function takeBackAttempts(member: Member, clientKeys: readonly string[] = []): void {
  if (clientKeys.length === 0) return;
  const attempts = all<Told>(
    sql`select id, conversationId, parentId from messages
        where authorId = ${member.membershipId} and clientKey in ${anyOf(clientKeys)} and deletedAt is null
          and replyCount = 0 and not exists (select 1 from chatReactions where messageId = messages.id)`,
  );
  for (const attempt of attempts) if (!isAnswered(member, attempt.id)) deleteMessage(attempt, member);
}

/** Whether people have voted, decided or played there. */
function isAnswered(member: Member, messageId: string): boolean {
  const cards = Object.values(cardsOn(member, [messageId]).get(messageId) ?? {});
  return cards.some((card) => 'revision' in card && card.revision > 0);
}
