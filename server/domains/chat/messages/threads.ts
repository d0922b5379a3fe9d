/** What is answered to one message apart from the conversation, and who wants to hear of it. */
import type { Member } from '#server/core/accounts.ts';
import { get, run, sql, write } from '#server/core/database.ts';
import { notFound } from '#server/core/refusal.ts';
import { type Finder, route } from '#server/core/routes.ts';
import type { ChatMessage, ChatThread } from '#shared/records/chat.ts';
import { followThreadRule } from '#shared/rules/chat.ts';
import { conversationFor } from '../conversations/conversations.ts';
import { messagesWhere } from './message-records.ts';
import { messageFor } from './messages.ts';

/**
 * Both routes below find their message through this, so the id of a reply is refused and the
 * handlers only ever get a message at the head of a thread.
 */
const firstOfThread: Finder<ChatMessage> = (id, member) => {
  const message = messageFor(member, id);
  if (message.parentId) throw notFound('This thread is not here any more.');
  return message;
};

export const threadRoutes = [
  route(
    'GET',
    '/chat/messages/:message/thread',
    { guests: true, key: 'read', sees: { message: firstOfThread } },
    ({ member, message }) => threadFor(member, message),
  ),
  route(
    'PUT',
    '/chat/messages/:message/follow',
    { can: 'chat.use', guests: true, sees: { message: firstOfThread }, body: followThreadRule },
    ({ member, message: { id }, body }) => {
      // A second choice overwrites the first, so somebody who stops following keeps a row with a
      // false value. New replies run `followThread` in add-message.ts, which does nothing on
      // conflict and so leaves that choice alone. Deleting the row instead would let the next
      // reply sign its author or the thread's beginner up again.
      write(() =>
        run(
          sql`insert into threadFollowers values (${id}, ${member.membershipId}, ${member.organizationId}, ${body.following})
              on conflict do update set following = excluded.following`,
        ),
      );
    },
  ),
];

function threadFor(member: Member, root: ChatMessage): ChatThread {
  const rootId = root.id;
  const conversation = conversationFor(member, root.conversationId);
  // Without a row this is undefined, and the comparison with 1 below gives false, as it does for a
  // stored 0.
  const follower = get<{ following: number }>(
    sql`select following from threadFollowers where messageId = ${rootId} and membershipId = ${member.membershipId}`,
  );
  return {
    conversation,
    root,
    replies: messagesWhere(
      member,
      conversation,
      sql`messages.conversationId = ${conversation.id} and parentId = ${rootId} order by seq`,
    ),
    following: follower?.following === 1,
  };
}
