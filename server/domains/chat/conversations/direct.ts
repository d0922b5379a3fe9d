/** Conversations with certain people. */
import { randomUUID } from 'node:crypto';
import type { Member } from '#server/core/accounts.ts';
import { now } from '#server/core/clock.ts';
import { get, insert, sql, write } from '#server/core/database.ts';
import { route } from '#server/core/routes.ts';
import { needMembers } from '#server/domains/people/public/members.ts';
import type { Conversation } from '#shared/records/chat.ts';
import { directConversationRule } from '#shared/rules/conversations.ts';
import { conversationFor } from './conversations.ts';
import { addMembers } from './members.ts';

/**
 * The search and the insert share one write; openDirect begins none itself.
 */
export const directRoutes = [
  route(
    'POST',
    '/chat/direct',
    { can: 'chat.use', key: 'write', side: 'share', body: directConversationRule },
    ({ member, body }) => write(() => openDirect(member, body.membershipIds)),
  ),
];

/** The conversation of exactly these people and the person: the one they have, or a new one. */
export function openDirect(member: Member, others: readonly string[]): Conversation {
  const { organizationId, membershipId } = member;
  // Sorted and without duplicates, because the query compares this list as JSON text with ids
  // sorted the same way. Ann asking for [Ann] leaves one id.
  const people = [...new Set([membershipId, ...others])].toSorted();
  needMembers(organizationId, people, 'membershipIds');
  // The whole list has to match, so a group of Ann, Ben and Cleo is not found for Ann and Ben.
  // Places that were handed over count on neither side.
  const found = get<{ id: string }>(
    sql`select id from conversationMembers as mine join conversations on id = conversationId
        where membershipId = ${membershipId} and kind in ('direct', 'group') and not handedOver
          and (select json_group_array(membershipId order by membershipId) from conversationMembers as theirs
            where theirs.conversationId = id and not handedOver) = ${JSON.stringify(people)}
        order by lastMessageAt desc`,
  );
  if (found) return conversationFor(member, found.id);
  const id = randomUUID();
  // One id (notes) or two make a direct conversation, three or more a group.
  const kind = people.length > 2 ? 'group' : 'direct';
  insert('conversations', { id, organizationId, kind, createdById: membershipId, createdAt: now() });
  // Places come before reading back, since title and memberCount are worked out from them.
  addMembers(id, people);
  return conversationFor(member, id);
}
