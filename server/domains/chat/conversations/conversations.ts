/** Conversations as each person sees them. */
import type { Member } from '#server/core/accounts.ts';
import { all, anyOf, get, type Sql, sql } from '#server/core/database.ts';
import { forbidden, notFound } from '#server/core/refusal.ts';
import type { Finder } from '#server/core/routes.ts';
import type { Conversation, ConversationKind } from '#shared/records/chat.ts';
import type { OrganizationUnread } from '#shared/records/me.ts';
import type { NotifyLevel } from '#shared/vocabulary/chat.ts';
import { readableConversations } from '../public/access.ts';
import { type People, peopleIn } from './people.ts';

export type ReadingPlace = Pick<Conversation, 'id' | 'archived' | 'joined' | 'can'>;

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
  ticketId: string | null;
  ticketNumber: number;
  ticketSubject: string;
  lastMessageAt: string | null;
  createdById: string | null;
  /** With those who have left the organization since, without those who were only given it to read. */
  everJoined: number;
  former: number;
  guests: number;
  unread: number;

  /** Null where the person is not in it. */
  joinedAt: string | null;
  lastReadSeq: number | null;
  notify: NotifyLevel | null;
  handedOver: number | null;
};

/** Nobody reads a larger number, and looking further would take long where somebody never reads, or where a script writes for them. */
const MOST_UNREAD = 1000;

/** What others said in the conversation itself since the person read it; threads have marks of their own. */
const unreadMessages = sql`(select count(*) from (select authorId, kind, deletedAt from messages
    where messages.conversationId = mine.conversationId and parentId is null and seq > mine.lastReadSeq
    order by seq desc limit ${MOST_UNREAD})
    where authorId is not mine.membershipId and kind <> 'system' and deletedAt is null)`;

/** The conversations that the person is in: channels by name, the others by their newest message. */
export function conversationsOf(member: Member): Conversation[] {
  const joined = sql`conversations.id in (select conversationId from conversationMembers
      where membershipId = ${member.membershipId})`;
  // Somebody may have opened a conversation and thought better of it.
  const begun = sql`(kind = 'channel' or conversations.lastMessageAt is not null or ifnull(createdById = ${member.membershipId}, true))`;
  return conversationsWhere(member, sql`${joined} and kind <> 'ticket' and not archived and ${begun}`);
}

/** Direct and group conversations in which something waits to be read. Muted ones ask for nobody's attention. */
export function unreadDirect(member: Member): Conversation[] {
  const mayWait = sql`conversations.id in (select conversationId
      from conversationMembers as place join conversations as its on its.id = conversationId
      where place.membershipId = ${member.membershipId} and its.kind in ('direct', 'group') and not its.archived
        and place.notify <> 'muted' and place.lastReadSeq < its.lastSeq)`;
  return conversationsWhere(member, mayWait).filter(({ unread }) => unread > 0);
}

/** The channels that the person can find, by name. */
export function channelsFor(member: Member, archived: boolean): Conversation[] {
  const found = sql`kind = 'channel' and archived = ${archived} and ${readableConversations(member)}`;
  return conversationsWhere(member, found);
}

/** One conversation with all its people. For everyone who does not read it, it does not exist. */
export function conversationFor(member: Member, id: string): Conversation {
  const readable = sql`conversations.id = ${id} and ${readableConversations(member)}`;
  const [conversation] = conversationsWhere(member, readable, () => true);
  if (!conversation) throw notFound('This conversation is not here any more.');
  return conversation;
}

/** Those of these conversations that the person reads. */
export const conversationsAmong = (member: Member, ids: readonly string[]): Conversation[] =>
  conversationsWhere(member, sql`conversations.id in ${anyOf(ids)} and ${readableConversations(member)}`);

/** What the person calls each of these conversations, by their ids. */
export function conversationNames(member: Member, ids: readonly string[]): Map<string, string> {
  const conversations = conversationsWhere(member, sql`conversations.id in ${anyOf(ids)}`);
  return new Map(conversations.map(({ id, kind, title }) => [id, kind === 'channel' ? `#${title}` : title]));
}

/** The same for a route. */
export const wholeConversation: Finder<Conversation> = (id, member) => conversationFor(member, id);

/** For a route that needs a right in the conversation, which pages know from its `can`. */
export const conversationWith =
  (right: keyof Conversation['can'], refusal?: string): Finder<Conversation> =>
  (id, member) => {
    const conversation = conversationFor(member, id);
    if (!conversation.can[right]) throw forbidden(refusal);
    return conversation;
  };

type RightsRow = Pick<
  Row,
  'kind' | 'archived' | 'createdById' | 'joinedAt' | 'handedOver' | 'everJoined' | 'former'
>;

/** What one conversation lets the person do. After each change of a message, everyone who has it on the page asks. */
export function placeFor(member: Member, id: string): ReadingPlace {
  const { organizationId, membershipId } = member;
  const people = sql`from conversationMembers as theirs join memberships on memberships.id = theirs.membershipId
      where kind <> 'channel' and theirs.conversationId = conversations.id and not theirs.handedOver`;
  const row = get<RightsRow>(
    sql`select kind, archived, createdById, mine.joinedAt, mine.handedOver,
          (select count(*) ${people}) as everJoined, (select count(leftAt) ${people}) as former
        from conversations left join conversationMembers as mine
          on mine.conversationId = conversations.id and mine.membershipId = ${membershipId}
        where conversations.id = ${id} and conversations.organizationId = ${organizationId}`,
  );
  if (!row) throw notFound('This conversation is not here any more.');
  return { id, archived: row.archived === 1, joined: isIn(row), can: rightsIn(row, member) };
}

/** Whoever sees a ticket is in its discussion. */
const isIn = ({ joinedAt, kind }: Pick<Row, 'joinedAt' | 'kind'>) => joinedAt !== null || kind === 'ticket';

/** What waits in each of the person's organizations; muted conversations ask for nobody's attention. */
export function unreadByOrganization(userId: string): OrganizationUnread[] {
  return all(
    sql`select members.organizationId, coalesce(sum(${unreadMessages}), 0) as unread
        from members
          left join conversationMembers as mine on mine.membershipId = members.id and notify <> 'muted'
            and conversationId in (select id from conversations where not archived and kind <> 'ticket')
        where userId = ${userId} group by members.organizationId`,
  );
}

function conversationsWhere(
  member: Member,
  condition: Sql,
  withMembers = ({ kind }: Row) => kind !== 'channel',
): Conversation[] {
  const { organizationId, membershipId } = member;
  const rows = all<Row>(
    sql`select conversations.*, tickets.number as ticketNumber, tickets.subject as ticketSubject,
          mine.joinedAt, mine.lastReadSeq, mine.notify, mine.handedOver, ${unreadMessages} as unread,
          (select count(*) from conversationMembers as theirs
            where conversationId = conversations.id and not theirs.handedOver) as everJoined,
          coalesce(others.guests, 0) as guests, coalesce(others.former, 0) as former
        from conversations
          left join conversationMembers as mine
            on mine.conversationId = conversations.id and mine.membershipId = ${membershipId}
          left join tickets on tickets.id = conversations.ticketId
          left join (select conversationId, sum(leftAt is null) as guests, sum(leftAt is not null and not handedOver) as former
            from memberships cross join conversationMembers on membershipId = memberships.id
            where memberships.organizationId = ${organizationId} and (guest or leftAt is not null)
            group by conversationId) as others
            on others.conversationId = conversations.id
        where conversations.organizationId = ${organizationId} and ${condition}
        order by kind = 'channel' desc, iif(kind = 'channel', name, null), lastMessageAt desc`,
  );
  const people = peopleIn(rows.filter(withMembers));
  return rows.map((row) => asConversation(row, people.get(row.id) ?? NOBODY, member));
}

const NOBODY: People = { members: [], formerNames: [] };

function asConversation(row: Row, { members, formerNames }: People, reader: Member): Conversation {
  const { id, kind, name, description, emailAddress, lastMessageAt, notifyLevel, ticketId } = row;
  const others = members.filter(({ membershipId }) => membershipId !== reader.membershipId);
  const names = [...others.map((other) => other.name), ...formerNames];
  const ownName = members[0]?.name ?? '';
  return {
    id,
    kind,
    title: name ?? (ticketId ? `#${row.ticketNumber} ${row.ticketSubject}` : names.join(', ') || ownName),
    name,
    description,
    private: row.private === 1 || kind === 'group' || kind === 'direct',
    self: kind === 'direct' && names.length === 0,
    members,
    memberCount: ticketId ? members.length : row.everJoined - row.former,
    guests: row.guests,
    joined: isIn(row),
    archived: row.archived === 1,
    unread: row.unread,
    lastReadSeq: row.lastReadSeq ?? 0,
    lastMessageAt,
    notify: row.notify ?? 'all',
    rule: notifyLevel && { level: notifyLevel, locked: row.notifyLocked === 1 },
    announceJoins: row.announceJoins === 1,
    emailAddress,
    ...(ticketId && { ticket: { id: ticketId, number: row.ticketNumber } }),
    handedOver: row.handedOver === 1,
    formerNames,
    can: rightsIn(row, reader),
  };
}

/** What the person may do there. Every change asks here, and pages show what follows from it. */
function rightsIn(row: RightsRow, { membershipId, permissions, guest }: Member): Conversation['can'] {
  const isChannel = row.kind === 'channel';
  const inCharge = permissions.includes('varno.manage');
  const manage = isChannel && !guest && (inCharge || row.createdById === membershipId);
  const isOpen = row.archived === 0 && row.handedOver !== 1;
  const isAlone = !isChannel && row.former > 0 && row.everJoined - row.former === 1;
  return {
    post: isOpen && !isAlone && permissions.includes(row.kind === 'ticket' ? 'ticket.work' : 'chat.use'),
    manage,
    rename: isChannel && inCharge,
    changeEmail: manage,
    addMembers: isOpen && !guest && row.joinedAt !== null && (isChannel || row.kind === 'group'),
    removeMembers: manage,
  };
}
