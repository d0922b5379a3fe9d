/** Which conversations a person has, and what they see of each. */
import type { Member } from '#server/core/accounts.ts';
import { all, anyOf, type Sql, sql } from '#server/core/database.ts';
import { notFound } from '#server/core/refusal.ts';
import type { Conversation, ConversationKind, ConversationMember } from '#shared/records/chat.ts';
import type { OrganizationUnread } from '#shared/records/me.ts';
import type { NotifyLevel } from '#shared/vocabulary/chat.ts';

/**
 * One conversation as one person's query finds it. The numbers for yes and no are 0 or 1 and
 * become booleans in asConversation. lastReadSeq, notify, handedOver and unread come from the
 * reader's own membership row, so they differ between people.
 */
type Row = {
  id: string;
  kind: ConversationKind;
  name: string | null;
  description: string | null;
  private: number;
  archived: number;
  announceJoins: number;
  notifyLevel: 'all' | 'mentions' | null;
  notifyLocked: number;
  emailAddress: string | null;
  lastMessageAt: string | null;
  createdBy: string | null;
  lastReadSeq: number;
  notify: NotifyLevel;
  handedOver: number;
  unread: number;
};

/** Counts what others said in the conversation itself since the person read it; threads have marks of their own. */
const unreadMessages = sql`(select count(*) from messages where messages.conversationId = mine.conversationId
    and seq > mine.lastReadSeq and parentId is null and deletedAt is null and authorId is not mine.membershipId)`;

/** The conversations that the person is in: channels by name, the others by their newest message. */
export function conversationsOf(member: Member): Conversation[] {
  return conversationsWhere(member, sql`not archived`);
}

/** One conversation that the person is in. For everyone else it does not exist. */
export function conversationOf(member: Member, id: string): Conversation {
  // The id is an extra condition on top of membership. An unknown id and a conversation of others
  // both give no row, and so the same refusal. Archived conversations are found here, unlike in
  // conversationsOf.
  const [conversation] = conversationsWhere(member, sql`conversations.id = ${id}`);
  if (!conversation) throw notFound('This conversation is not here any more.');
  return conversation;
}

/** What waits in each of the person's organizations; muted conversations ask for nobody's attention. */
export function unreadByOrganization(userId: string): OrganizationUnread[] {
  // The conditions on muted and archived conversations belong to the left join. In the where
  // clause they would drop an organization in which everything is muted, while here it stays in
  // the list with 0.
  return all(
    sql`select memberships.organizationId, coalesce(sum(${unreadMessages}), 0) as unread
        from memberships
          left join conversationMembers as mine on mine.membershipId = memberships.id and notify <> 'muted'
            and conversationId in (select id from conversations where not archived)
        where userId = ${userId} group by memberships.organizationId`,
  );
}

/**
 * Both queries with unreadMessages have to call the membership row "mine", since that fragment
 * refers to it by this name. The condition is joined with "and", so it can narrow what the member
 * sees but a plain one cannot widen it.
 */
function conversationsWhere(member: Member, condition: Sql): Conversation[] {
  // Channels come first, by name. For the others the second key is null and therefore equal, which
  // leaves lastMessageAt to sort them: channels a and b, then the direct conversation with the
  // newest message.
  const rows = all<Row>(
    sql`select conversations.*, mine.lastReadSeq, mine.notify, mine.handedOver, ${unreadMessages} as unread
        from conversationMembers as mine join conversations on id = conversationId
        where membershipId = ${member.membershipId}
          and conversations.organizationId = ${member.organizationId} and ${condition}
        order by kind = 'channel' desc, iif(kind = 'channel', name, null), lastMessageAt desc`,
  );
  // Fetched in one query for all the rows, instead of one query for each conversation.
  const members = membersOf(rows.map(({ id }) => id));
  return rows.map((row) => asConversation(row, members.get(row.id) ?? [], member));
}

function asConversation(row: Row, members: ConversationMember[], reader: Member): Conversation {
  const { id, kind, name, description, emailAddress, lastMessageAt, lastReadSeq, notify, unread } = row;
  // Empty when the reader is alone in the conversation. The title then falls back to all members,
  // which is the reader's own name.
  const others = members.filter(({ membershipId }) => membershipId !== reader.membershipId);
  const archived = row.archived === 1;
  const handedOver = row.handedOver === 1;
  const channel = kind === 'channel';
  // Outside channels nobody is in charge, whatever their permissions.
  const inCharge =
    channel && (reader.permissions.includes('varno.manage') || row.createdBy === reader.membershipId);
  // Without a name, the title is made of the other members: in a conversation of Ann, Ben and
  // Cleo, Ann sees "Ben, Cleo" and Ben sees "Ann, Cleo". An archived or handed over conversation
  // can still be read, but can.post is false.
  return {
    id,
    kind,
    title: name ?? (others.length > 0 ? others : members).map((other) => other.name).join(', '),
    name,
    description,
    private: row.private === 1,
    self: kind === 'direct' && others.length === 0,
    members,
    memberCount: members.length,
    guests: members.filter(({ guest }) => guest).length,
    joined: true,
    archived,
    unread,
    lastReadSeq,
    lastMessageAt,
    notify,
    rule: row.notifyLevel && { level: row.notifyLevel, locked: row.notifyLocked === 1 },
    announceJoins: row.announceJoins === 1,
    emailAddress,
    handedOver,
    can: {
      post: !archived && !handedOver && reader.permissions.includes('chat.use'),
      manage: inCharge,
      rename: inCharge,
      changeEmail: inCharge,
      addMembers: !reader.guest && !archived && kind !== 'direct',
      removeMembers: inCharge,
    },
  };
}

function membersOf(conversationIds: readonly string[]): Map<string, ConversationMember[]> {
  // Every id starts with an empty list, so the map has an entry even for a conversation in which
  // the query finds nobody.
  const members = new Map<string, ConversationMember[]>(conversationIds.map((id) => [id, []]));
  // Sorted by name regardless of case. The loop below keeps that order, and so do the member lists
  // and the titles made from them.
  const rows = all<{ conversationId: string; membershipId: string; name: string; guest: number }>(
    sql`select conversationId, membershipId, displayName as name, guest
        from conversationMembers join memberships on memberships.id = membershipId join users on users.id = userId
        where conversationId in ${anyOf(conversationIds)} order by displayName collate nocase`,
  );
  for (const { conversationId, membershipId, name, guest } of rows) {
    members.get(conversationId)?.push({ membershipId, name, guest: guest === 1, developer: false });
  }
  return members;
}
