/** Which conversations a person has, and what they see of each. */

import type { Member } from '#server/core/accounts.ts';
import { all, anyOf, sql } from '#server/core/database.ts';
import type {
  ChatSidebar,
  Conversation,
  ConversationKind,
  ConversationMember,
  NotifyLevel,
} from '#shared/records/chat.ts';

type Row = {
  id: string;
  kind: ConversationKind;
  name: string | null;
  description: string | null;
  private: number;
  archived: number;
  lastMessageAt: string | null;
  lastReadSeq: number;
  notify: NotifyLevel;
  unread: number;
};

export function sidebarOf(member: Member): ChatSidebar {
  const conversations = conversationsOf(member);
  return {
    channels: conversations.filter(({ kind }) => kind === 'channel'),
    direct: conversations.filter(({ kind }) => kind === 'direct' || kind === 'group'),
    myWork: { notifications: 0 },
  };
}

function conversationsOf(member: Member): Conversation[] {
  const rows = all<Row>(
    sql`select conversations.*, mine.lastReadSeq, mine.notify,
          (select count(*) from messages where conversationId = conversations.id and seq > mine.lastReadSeq
             and parentId is null and authorId is not ${member.membershipId}) as unread
        from conversationMembers as mine join conversations on id = conversationId
        where membershipId = ${member.membershipId} and not archived
        order by kind = 'channel' desc, iif(kind = 'channel', name, null), lastMessageAt desc`,
  );
  const members = membersOf(rows.map(({ id }) => id));
  return rows.map((row) => asConversation(row, members.get(row.id) ?? [], member));
}

function asConversation(
  row: Row,
  members: ConversationMember[],
  { membershipId, guest }: Member,
): Conversation {
  const others = members.filter((other) => other.membershipId !== membershipId);
  const { lastMessageAt, lastReadSeq, notify, unread, id, kind, name, description } = row;
  return {
    id,
    kind,
    name,
    description,
    lastMessageAt,
    lastReadSeq,
    notify,
    unread,
    members,
    title: name ?? (others.length > 0 ? others : members).map((other) => other.name).join(', '),
    private: row.private === 1,
    archived: row.archived === 1,
    self: kind === 'direct' && others.length === 0,
    memberCount: members.length,
    guests: members.filter((other) => other.guest).length,
    joined: true,
    can: {
      post: row.archived === 0,
      manage: kind === 'channel' && !guest,
      rename: kind === 'channel' && !guest,
      changeEmail: false,
      addMembers: !guest,
      removeMembers: !guest,
    },
  };
}

function membersOf(conversationIds: readonly string[]): Map<string, ConversationMember[]> {
  const rows = all<{ conversationId: string; membershipId: string; name: string; guest: number }>(
    sql`select conversationId, membershipId, displayName as name, guest
        from conversationMembers join memberships on memberships.id = membershipId join users on users.id = userId
        where conversationId in ${anyOf(conversationIds)} order by displayName`,
  );
  return Map.groupBy(
    rows.map((row) => ({ ...row, guest: row.guest === 1, developer: false })),
    ({ conversationId }) => conversationId,
  );
}
