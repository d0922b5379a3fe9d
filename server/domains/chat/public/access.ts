/**
 * Who reads what in chat: a conversation's members, everyone on the team where a channel is open, and whoever sees
 * the ticket where one is discussed. Lists, pages, files and live events all ask here.
 */
import type { Member } from '#server/core/accounts.ts';
import { all, get, type Sql, sql } from '#server/core/database.ts';
import { recordOf } from '#server/core/records.ts';
import { audienceOf, visibleTickets } from '#server/domains/tickets/public/access.ts';
import type { ConversationKind } from '#shared/records/chat.ts';

/** A condition on the table `conversations`. */
export function readableConversations(member: Member): Sql {
  const { organizationId, membershipId, guest } = member;
  const joined = sql`exists (select 1 from conversationMembers as reader
      where reader.conversationId = conversations.id and reader.membershipId = ${membershipId})`;
  const discussed = sql`exists (select 1 from tickets
      where tickets.id = conversations.ticketId and ${visibleTickets(member)})`;
  return sql`conversations.organizationId = ${organizationId} and case conversations.kind
      when 'ticket' then ${discussed}
      when 'channel' then (not conversations.private and not ${guest}) or ${joined}
      else ${joined} end`;
}

type ConversationRow = {
  kind: ConversationKind;
  /** Direct conversations have none. */
  name: string | null;
  notifyLocked: number;
  archived: number;
  lastSeq: number;
};

/** For everyone who does not read it, a conversation does not exist. */
export const readableConversation = recordOf<ConversationRow>(
  sql`conversations`,
  readableConversations,
  'This conversation is not here any more.',
);

/** A condition on the table `messages`: without what was said before the person was let in. */
export function readableMessages(member: Member): Sql {
  return sql`exists (select 1 from conversations
      where conversations.id = messages.conversationId and ${readableConversations(member)})
    and messages.seq > coalesce((select hiddenSeq from conversationMembers as since
      where since.conversationId = messages.conversationId and since.membershipId = ${member.membershipId}), 0)`;
}

type MessageRow = { conversationId: string; parentId: string | null; deletedAt: string | null };

/** A message, for everyone who reads it there. */
export const readableMessage = recordOf<MessageRow>(
  sql`messages`,
  readableMessages,
  'This message is not here any more.',
);

/** Up to which message a conversation's past stays hidden from the person. */
export function hiddenSeq({ membershipId }: Member, conversationId: string): number {
  const mine = get<{ hiddenSeq: number }>(
    sql`select hiddenSeq from conversationMembers
        where conversationId = ${conversationId} and membershipId = ${membershipId}`,
  );
  return mine?.hiddenSeq ?? 0;
}

/** Who is in a conversation, and hears what happens there. In a ticket's discussion is whoever sees the ticket. */
export function membersIn(conversationId: string): string[] {
  const ticket = get<{ id: string; organizationId: string; mailboxId: string | null }>(
    sql`select tickets.id, tickets.organizationId, mailboxId
        from conversations join tickets on tickets.id = ticketId where conversations.id = ${conversationId}`,
  );
  if (!ticket) {
    return idsOf(
      sql`select id from conversationMembers join members on id = membershipId where conversationId = ${conversationId}`,
    );
  }
  const audience = audienceOf(ticket);
  if ('membershipIds' in audience) return [...audience.membershipIds];
  return idsOf(sql`select id from members where organizationId = ${ticket.organizationId} and not guest`);
}

const idsOf = (query: Sql) => all<{ id: string }>(query).map(({ id }) => id);
