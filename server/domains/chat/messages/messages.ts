/** Pages of a conversation, single messages, and what is pinned. */
import type { Member } from '#server/core/accounts.ts';
import { get, type Sql, sql } from '#server/core/database.ts';
import { notFound } from '#server/core/refusal.ts';
import { route } from '#server/core/routes.ts';
import type { ChatMessage, MessagePage } from '#shared/records/chat.ts';
import type { PushPreview } from '#shared/records/live-events.ts';
import { type MessageListQuery, messageListQuery } from '#shared/rules/chat.ts';
import { makeQuote, writerName } from '#shared/vocabulary/chat-messages.ts';
import { conversationFor, placeFor } from '../conversations/conversations.ts';
import { hiddenSeq, readableMessages } from '../public/access.ts';
import { messagesWhere } from './message-records.ts';

export const messageRoutes = [
  route(
    'GET',
    '/chat/conversations/:id/messages',
    { guests: true, query: messageListQuery },
    ({ member, path, query }) => pageFor(member, path.id, query),
  ),
  route('GET', '/chat/messages/:id', { guests: true }, ({ member, path }) => messageFor(member, path.id)),
  route('GET', '/chat/messages/:id/push-preview', { guests: true }, ({ member, path }) =>
    pushPreview(member, path.id),
  ),
  route('GET', '/chat/conversations/:id/pins', { guests: true }, ({ member, path }) => {
    const conversation = conversationFor(member, path.id);
    const pinned = sql`messages.conversationId = ${path.id} and pinnedAt is not null and ${readableMessages(member)}`;
    return { data: messagesWhere(member, conversation, sql`${pinned} order by pinnedAt desc`) };
  }),
];

/** The newest messages, or those before or after a place. */
function pageFor(member: Member, id: string, { before, after, limit }: MessageListQuery): MessagePage {
  const conversation = conversationFor(member, id);
  const hidden = hiddenSeq(member, id);
  const between = (above: number, below = Number.MAX_SAFE_INTEGER) =>
    sql`messages.conversationId = ${id} and parentId is null and seq > ${Math.max(above, hidden)} and seq < ${below}`;
  const messages =
    after === undefined
      ? messagesWhere(
          member,
          conversation,
          sql`${between(0, before)} order by seq desc limit ${limit}`,
        ).toReversed()
      : messagesWhere(member, conversation, sql`${between(after)} order by seq limit ${limit}`);

  const isThere = (place: Sql) => get(sql`select 1 from messages where ${place} limit 1`) !== undefined;
  const asked = before ?? (after ?? 0) + 1;
  return {
    conversation,
    messages,
    hasMore: isThere(between(0, messages[0]?.seq ?? asked)),
    hasNewer: isThere(between(messages.at(-1)?.seq ?? asked - 1)),
  };
}

/** One message, for links to it and for pages that heard of it. */
export function messageFor(member: Member, id: string): ChatMessage {
  const found = get<{ conversationId: string }>(
    sql`select conversationId from messages where id = ${id} and ${readableMessages(member)}`,
  );
  if (!found) throw notFound('This message is not here any more.');
  const place = placeFor(member, found.conversationId);
  const [message] = messagesWhere(member, place, sql`messages.id = ${id}`);
  if (!message) throw notFound('This message is not here any more.');
  return message;
}

/** What a notification shows of a message: its own text waits on the server until the reader asks for it. */
function pushPreview(member: Member, id: string): PushPreview {
  const message = messageFor(member, id);
  if (message.deleted) throw notFound('This message is not here any more.');
  const { title, kind } = conversationFor(member, message.conversationId);
  return {
    senderName: writerName(message) ?? title,
    body: message.text || makeQuote(message).snippet,
    group: kind !== 'direct',
    conversation: { title },
  };
}
