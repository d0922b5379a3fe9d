import { all, anyOf, type Sql, sql } from '#server/core/database.ts';
import type { ConversationKind, ConversationMember } from '#shared/records/chat.ts';
import { membersIn } from '../public/access.ts';

/**
 * Who is in a conversation, by name; and in direct ones and groups, who was until they left the organization. `readers`: the
 * members who were given it to read, after one of those had left.
 */
export type People = { members: ConversationMember[]; formerNames: string[]; readers: Set<string> };

type Row = {
  conversationId: string;
  membershipId: string;
  name: string;
  guest: number;
  leftAt: string | null;
  handedOver: number;
};

export function peopleIn(
  conversations: readonly { id: string; kind: ConversationKind }[],
): Map<string, People> {
  const people = new Map<string, People>(
    conversations.map(({ id }) => [id, { members: [], formerNames: [], readers: new Set() }]),
  );
  const joined = conversations.filter(({ kind }) => kind !== 'ticket').map(({ id }) => id);
  const rows = conversations
    .filter(({ kind }) => kind === 'ticket')
    .flatMap(({ id }) =>
      peopleWhere(sql`${id} as conversationId, 0 as handedOver`, sql`where memberships.id in ${anyOf(membersIn(id))}`),
    );
  if (joined.length > 0) {
    const where = sql`join conversationMembers on membershipId = memberships.id join conversations on conversations.id = conversationId
        where conversationId in ${anyOf(joined)} and (leftAt is null or kind in ('direct', 'group'))`;
    rows.push(...peopleWhere(sql`conversationId, handedOver`, where));
  }
  for (const { conversationId, membershipId, name, guest, leftAt, handedOver } of rows) {
    const its = people.get(conversationId);
    if (leftAt === null) its?.members.push({ membershipId, name, guest: guest === 1, developer: false });
    else if (!handedOver) its?.formerNames.push(name);
    if (handedOver) its?.readers.add(membershipId);
  }
  return people;
}

const peopleWhere = (place: Sql, where: Sql) =>
  all<Row>(
    sql`select ${place}, memberships.id as membershipId, displayName as name, guest, leftAt
        from memberships join users on users.id = userId ${where} order by displayName collate nocase`,
  );
