/** Pages of a conversation, single messages, and what is pinned. */
import type { Member } from '#server/core/accounts.ts';
import { get, type Sql, sql } from '#server/core/database.ts';
import { notFound } from '#server/core/refusal.ts';
import { route } from '#server/core/routes.ts';
import type { ChatMessage, MessagePage } from '#shared/records/chat.ts';
import { type MessageListQuery, messageListQuery } from '#shared/rules/chat.ts';
import { readableMessages } from './access.ts';
import { conversationFor } from './conversations.ts';
import { messagesWhere } from './message-records.ts';

export const messageRoutes = [
  route(
    'GET',
    '/chat/conversations/:id/messages',
    { guests: true, query: messageListQuery },
    ({ member, path, query }) => pageFor(member, path.id, query),
  ),
  route('GET', '/chat/messages/:id', { guests: true }, ({ member, path }) => messageFor(member, path.id)),
  route('GET', '/chat/conversations/:id/pins', { guests: true }, ({ member, path }) => {
    const conversation = conversationFor(member, path.id);
    const pinned = sql`messages.conversationId = ${path.id} and pinnedAt is not null and ${readableMessages(member)}`;
    return { data: messagesWhere(member, conversation, sql`${pinned} order by pinnedAt desc`) };
  }),
];

/** The newest messages, or those before or after a place. */
function pageFor(member: Member, id: string, { before, after, limit }: MessageListQuery): MessagePage {
  const conversation = conversationFor(member, id);
  const from = get<{ seq: number }>(
    sql`select hiddenSeq as seq from conversationMembers
        where conversationId = ${id} and membershipId = ${member.membershipId}`,
  );
  const mainList = sql`messages.conversationId = ${id} and parentId is null and seq > ${from?.seq ?? 0}`;
  const messages =
    after === undefined
      ? messagesWhere(
          member,
          conversation,
          sql`${mainList} and seq < ${before ?? Number.MAX_SAFE_INTEGER} order by seq desc limit ${limit}`,
        ).toReversed()
      : messagesWhere(member, conversation, sql`${mainList} and seq > ${after} order by seq limit ${limit}`);
  const isThere = (condition: Sql) =>
    get(sql`select 1 from messages where ${mainList} and ${condition} limit 1`) !== undefined;
  const place = before ?? (after ?? 0) + 1;
  return {
    conversation,
    messages,
    hasMore: isThere(sql`seq < ${messages[0]?.seq ?? place}`),
    hasNewer: isThere(sql`seq >= ${(messages.at(-1)?.seq ?? place - 1) + 1}`),
  };
}

/** One message, for links to it and for pages that heard of it. */
export function messageFor(member: Member, id: string): ChatMessage {
  const found = get<{ conversationId: string }>(
    sql`select conversationId from messages where id = ${id} and ${readableMessages(member)}`,
  );
  if (!found) throw notFound('This message is not here any more.');
  const [message] = messagesWhere(
    member,
    conversationFor(member, found.conversationId),
    sql`messages.id = ${id}`,
  );
  if (!message) throw notFound('This message is not here any more.');
  return message;
}
