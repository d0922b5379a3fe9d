/** What is answered to one message apart from the conversation, and who wants to hear of it. */
import type { Member } from '#server/core/accounts.ts';
import { anyOf, get, run, sql, write } from '#server/core/database.ts';
import { notFound } from '#server/core/refusal.ts';
import { route } from '#server/core/routes.ts';
import type { ChatThread } from '#shared/records/chat.ts';
import { followThreadRule } from '#shared/rules/chat.ts';
import { conversationFor } from '../conversations/conversations.ts';
import { messagesWhere } from './message-records.ts';
import { messageFor } from './messages.ts';

export const threadRoutes = [
  route('GET', '/chat/messages/:id/thread', { guests: true }, ({ member, path }) =>
    threadFor(member, path.id),
  ),
  route(
    'PUT',
    '/chat/messages/:id/follow',
    { guests: true, body: followThreadRule },
    ({ member, path, body }) => {
      const { id } = threadFor(member, path.id).root;
      write(() =>
        run(
          sql`insert into threadFollowers values (${id}, ${member.membershipId}, ${member.organizationId}, ${body.following})
              on conflict do update set following = excluded.following`,
        ),
      );
    },
  ),
];

function threadFor(member: Member, rootId: string): ChatThread {
  const root = messageFor(member, rootId);
  if (root.parentId) throw notFound('This thread is not here any more.');
  const conversation = conversationFor(member, root.conversationId);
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

/** Part of a write: who began a thread or takes part hears of what follows, unless they do not want to any more. */
export function followThread(rootId: string, membershipIds: readonly string[]): void {
  run(
    sql`insert into threadFollowers select ${rootId}, id, organizationId, true from members
        where id in ${anyOf(membershipIds)} or id = (select authorId from messages where messages.id = ${rootId})
        on conflict do nothing`,
  );
}
