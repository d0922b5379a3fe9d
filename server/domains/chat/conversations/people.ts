/*
 * Collects the names of the people in a batch of conversations, keyed by conversation id. Tickets
 * take their people from membersIn with one query each, while all other kinds are read together
 * from conversationMembers. Both results go through the same loop, where leftAt decides whether
 * somebody is a present member or a former name.
 */
import { all, anyOf, type Sql, sql } from '#server/core/database.ts';
import type { ConversationKind, ConversationMember } from '#shared/records/chat.ts';
import { membersIn } from '../public/access.ts';

/**
 * Who is in a conversation, by name; and in direct ones and groups, who was until they left the organization. Without those
 * who were only given it to read.
 */
export type People = { members: ConversationMember[]; formerNames: string[] };

type Row = {
  conversationId: string;
  membershipId: string;
  name: string;
  guest: number;
  leftAt: string | null;
};

export function peopleIn(
  conversations: readonly { id: string; kind: ConversationKind }[],
): Map<string, People> {
  // Each conversation gets an empty entry first, so one without any rows is still in the result.
  const people = new Map<string, People>(
    conversations.map(({ id }) => [id, { members: [], formerNames: [] }]),
  );
  const joined = conversations.filter(({ kind }) => kind !== 'ticket').map(({ id }) => id);
  const rows = conversations
    .filter(({ kind }) => kind === 'ticket')
    .flatMap(({ id }) =>
      peopleWhere(sql`${id} as conversationId`, sql`where memberships.id in ${anyOf(membersIn(id))}`),
    );
  // Without this check a batch of nothing but tickets would still send a query, with an empty list
  // of ids.
  if (joined.length > 0) {
    // The leftAt condition lets people who left through for direct and group conversations, so
    // formerNames stays empty for channels.
    const where = sql`join conversationMembers on membershipId = memberships.id join conversations on conversations.id = conversationId
        where conversationId in ${anyOf(joined)} and not handedOver and (leftAt is null or kind in ('direct', 'group'))`;
    rows.push(...peopleWhere(sql`conversationId`, where));
  }
  for (const { conversationId, membershipId, name, guest, leftAt } of rows) {
    // Rows of one conversation arrive sorted by name, and pushing them in turn keeps that order in
    // both lists.
    const its = people.get(conversationId);
    if (leftAt === null) its?.members.push({ membershipId, name, guest: guest === 1, developer: false });
    else its?.formerNames.push(name);
  }
  return people;
}

/**
 * The first argument has to produce a column called conversationId, either a real one or a
 * constant given that alias, because the loop above groups by it.
 */
const peopleWhere = (conversationId: Sql, where: Sql) =>
  all<Row>(
    sql`select ${conversationId}, memberships.id as membershipId, displayName as name, guest, leftAt
        from memberships join users on users.id = userId ${where} order by displayName collate nocase`,
  );
