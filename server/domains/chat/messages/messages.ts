/** Pages of a conversation, single messages, and what is pinned. */
import type { Member } from '#server/core/accounts.ts';
import { get, type Sql, sql } from '#server/core/database.ts';
import { forbidden, notFound } from '#server/core/refusal.ts';
import { type Finder, route } from '#server/core/routes.ts';
import type { ChatMessage, Conversation, MessagePage } from '#shared/records/chat.ts';
import { type MessageListQuery, messageListQuery } from '#shared/rules/chat.ts';
import { placeFor, wholeConversation } from '../conversations/conversations.ts';
import { hiddenSeq, readableMessage, readableMessages } from '../public/access.ts';
import { noteLook } from '../public/onlookers.ts';
import { messagesWhere } from './message-records.ts';

/** One message, for links to it and for pages that heard of it. */
export function messageFor(member: Member, id: string): ChatMessage {
  // Access is settled before the message is put together, since `messagesWhere` does not check it.
  // The place is the member's own view of the conversation and decides what they may do with the
  // message.
  const { conversationId } = readableMessage(id, member);
  const place = placeFor(member, conversationId);
  const [message] = messagesWhere(member, place, sql`messages.id = ${id}`);
  if (!message) throw gone();
  return message;
}

const gone = () => notFound('This message is not here any more.');

/** The same for a route. */
export const wholeMessage: Finder<ChatMessage> = (id, member) => messageFor(member, id);

/** For a route that needs a right to the message, which pages know from its `can`. */
export const messageWith =
  (right: keyof ChatMessage['can']): Finder<ChatMessage> =>
  (id, member) => {
    const message = messageFor(member, id);
    // Deleted a moment ago, maybe by the same person: only the answer was lost.
    if (message.deleted) throw gone();
    // The order of the two checks matters: deleting takes the rights away, so a check of the right
    // first would answer 403 where 404 is meant.
    if (!message.can[right]) throw forbidden();
    return message;
  };

export const messageRoutes = [
  route(
    'GET',
    '/chat/conversations/:conversation/messages',
    { guests: true, key: 'read', sees: { conversation: wholeConversation }, query: messageListQuery },
    ({ member, conversation, query }) => {
      // Fetching a page also records that the member is looking at this conversation.
      noteLook(conversation.id, member.membershipId);
      return pageFor(member, conversation, query);
    },
  ),
  route(
    'GET',
    '/chat/messages/:message',
    { guests: true, sees: { message: wholeMessage } },
    ({ member, message }) => {
      noteLook(message.conversationId, member.membershipId);
      return message;
    },
  ),
  route(
    'GET',
    '/chat/conversations/:conversation/pins',
    { guests: true, key: 'read', sees: { conversation: wholeConversation } },
    ({ member, conversation }) => {
      // Here `messagesWhere` gets a list that `readableMessages` has narrowed, so a pin from
      // before the member was let in does not show.
      const pinned = sql`messages.conversationId = ${conversation.id} and pinnedAt is not null and ${readableMessages(member)}`;
      // Ordered by when they were pinned, the latest first, and not by when they were written.
      return { data: messagesWhere(member, conversation, sql`${pinned} order by pinnedAt desc`) };
    },
  ),
];

/** The newest messages, or those before or after a place. */
function pageFor(
  member: Member,
  conversation: Conversation,
  { before, after, limit }: MessageListQuery,
): MessagePage {
  const { id } = conversation;
  // Messages up to this number are hidden from the member. It goes into every range below, so that
  // neither the page nor the two flags give them away.
  const hidden = hiddenSeq(member, id);
  // Both ends are left out of the range: above 4 and below 8 allows 5, 6 and 7, of which replies
  // fall away. `Math.max` keeps a request from reaching below the hidden number.
  const between = (above: number, below = Number.MAX_SAFE_INTEGER) =>
    sql`messages.conversationId = ${id} and parentId is null and seq > ${Math.max(above, hidden)} and seq < ${below}`;
  // Going back, the query sorts downwards so that the limit keeps the messages nearest to
  // `before`, and the result is turned round to read upwards. Sorted upwards, the limit would keep
  // the oldest ones instead.
  const messages =
    after === undefined
      ? messagesWhere(
          member,
          conversation,
          sql`${between(0, before)} order by seq desc limit ${limit}`,
        ).toReversed()
      : messagesWhere(member, conversation, sql`${between(after)} order by seq limit ${limit}`);

  const isThere = (place: Sql) => get(sql`select 1 from messages where ${place} limit 1`) !== undefined;
  // Stands in for the page's edge when the page is empty. With `after=12` and nothing newer it is
  // 13, so `hasMore` looks below 13 and `hasNewer` above 12. With `before=1` it is 1, and they
  // look below 1 and above 0.
  const asked = before ?? (after ?? 0) + 1;
  // The flags are asked of the database from the first and last message of the page, so a full
  // page does not by itself mean that more follows.
  return {
    conversation,
    messages,
    hasMore: isThere(between(0, messages[0]?.seq ?? asked)),
    hasNewer: isThere(between(messages.at(-1)?.seq ?? asked - 1)),
  };
}
