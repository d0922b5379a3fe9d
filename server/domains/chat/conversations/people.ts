import { all, anyOf, type Sql, sql } from '#server/core/database.ts';
import type { ConversationKind, ConversationMember } from '#shared/records/chat.ts';
import { membersIn } from '../public/access.ts';

type Row = { conversationId: string; membershipId: string; name: string; guest: number };

/** Who is in each conversation, by name. */
export function peopleIn(
  conversations: readonly { id: string; kind: ConversationKind }[],
): Map<string, ConversationMember[]> {
  const people = new Map<string, ConversationMember[]>(conversations.map(({ id }) => [id, []]));
  const joined = conversations.filter(({ kind }) => kind !== 'ticket').map(({ id }) => id);
  const rows = conversations
    .filter(({ kind }) => kind === 'ticket')
    .flatMap(({ id }) =>
      peopleWhere(sql`${id} as conversationId`, sql`where memberships.id in ${anyOf(membersIn(id))}`),
    );
  if (joined.length > 0) {
    const where = sql`join conversationMembers on membershipId = memberships.id where conversationId in ${anyOf(joined)}`;
    rows.push(...peopleWhere(sql`conversationId`, where));
  }
  for (const { conversationId, membershipId, name, guest } of rows) {
    people.get(conversationId)?.push({ membershipId, name, guest: guest === 1, developer: false });
  }
  return people;
}

const peopleWhere = (conversationId: Sql, where: Sql) =>
  all<Row>(
    sql`select ${conversationId}, memberships.id as membershipId, displayName as name, guest
        from memberships join users on users.id = userId ${where} order by displayName collate nocase`,
  );
