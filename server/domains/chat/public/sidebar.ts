/*
 * Answers what the chat sidebar of one person holds, and how much an account has unread in each
 * organization. Conversations are read once and split by kind, so one of another kind appears in
 * neither list. The count of notifications is summed over whatever areas offer `unreadNews`, and
 * is 0 when none does. Guests get no `groups` property at all.
 */
import type { Member } from '#server/core/accounts.ts';
import { fromAreas } from '#server/core/areas.ts';
import { all, sql } from '#server/core/database.ts';
import { accountRoute, route } from '#server/core/routes.ts';
import type { ChannelGroup, ChatSidebar } from '#shared/records/chat.ts';
import { conversationsOf, unreadByOrganization } from '../conversations/conversations.ts';

export const sidebarRoutes = [
  route('GET', '/chat/sidebar', { side: 'share', guests: true, key: 'read' }, ({ member }) =>
    sidebarOf(member),
  ),
  accountRoute('GET', '/me/unread', {}, ({ account }) => ({ data: unreadByOrganization(account.userId) })),
];

export function sidebarOf(member: Member): ChatSidebar {
  const conversations = conversationsOf(member);
  return {
    channels: conversations.filter(({ kind }) => kind === 'channel'),
    direct: conversations.filter(({ kind }) => kind === 'direct' || kind === 'group'),
    ...(!member.guest && { groups: groupsOf(member) }),
    myWork: {
      notifications: fromAreas('unreadNews').reduce((sum, [, unread]) => sum + unread(member), 0),
    },
  };
}

/** The groups into which the person sorted their channels. */
export function groupsOf({ membershipId }: Member): ChannelGroup[] {
  // The left join keeps groups that have no channels yet. Their single row has a null
  // `conversationId`, which the filter leaves out, so they get `[]` and not `[null]`.
  const rows = all<{ id: string; name: string; conversationIds: string }>(
    sql`select id, name, json_group_array(conversationId order by groupedChannels.position)
            filter (where conversationId is not null) as conversationIds
        from channelGroups left join groupedChannels on groupId = id
        where channelGroups.membershipId = ${membershipId}
        group by id order by channelGroups.position`,
  );
  return rows.map((row) => ({ ...row, conversationIds: JSON.parse(row.conversationIds) as string[] }));
}
