/** The groups into which people sort their channels. Nobody else sees them. */
import type { Member } from '#server/core/accounts.ts';
import { put, withId } from '#server/core/attempts.ts';
import { all, anyOf, get, insert, run, sql, update, write } from '#server/core/database.ts';
import { emit } from '#server/core/live-events.ts';
import { recordOf } from '#server/core/records.ts';
import { notFound } from '#server/core/refusal.ts';
import { route } from '#server/core/routes.ts';
import type { ChannelGroup } from '#shared/records/chat.ts';
import {
  channelGroupChangesRule,
  groupedChannelsRule,
  newChannelGroupRule,
} from '#shared/rules/conversations.ts';
import { readableConversations } from '../public/access.ts';
import { groupsOf } from '../public/sidebar.ts';

/**
 * The condition limits the lookup to the member's own groups. Somebody else's group is therefore
 * answered just like one that was deleted.
 */
const ownGroup = recordOf<{ position: number }>(
  sql`channelGroups`,
  ({ membershipId }) => sql`membershipId = ${membershipId}`,
  'This group is not here any more.',
);

/**
 * Each change runs in one write and ends by telling the person's own pages, either directly or
 * through changed. The groups are found through ownGroup before a handler runs, so the handlers
 * need not ask whose they are.
 */
export const groupRoutes = [
  route('POST', '/chat/groups', { can: 'everyone', body: newChannelGroupRule }, ({ member, body }) =>
    write(() => {
      const { id, name, conversationIds } = withId(member, body);
      // The list has to go through channelsAmong before it is compared, because a group holds only
      // what came out of there. Somebody who sends tea, a channel they cannot read, and vans gets
      // a group of tea and vans, and sending the same again must match that.
      const sameIds = JSON.stringify(channelsAmong(member, conversationIds));
      // The same name with the same channels in the same order is taken for a repeated request. It
      // gets the group that is there already, and no page is told, as nothing changed.
      const earlier = groupsOf(member).find(
        (group) => group.name === name && JSON.stringify(group.conversationIds) === sameIds,
      );
      return earlier ?? makeGroup(member, { id, name }, conversationIds);
    }),
  ),
  route(
    'PATCH',
    '/chat/groups/:group',
    { can: 'everyone', sees: { group: ownGroup }, body: channelGroupChangesRule },
    ({ member, group, body: { name, move } }) =>
      write(() => {
        // A request with only a move leaves the name as it is.
        update('channelGroups', { name }, sql`id = ${group.id}`);
        if (move) moveGroup(member, group.id, move);
        return changed(member, group.id);
      }),
  ),
  route(
    'PUT',
    '/chat/groups/:group/channels',
    { can: 'everyone', sees: { group: ownGroup }, body: groupedChannelsRule },
    ({ member, group, body }) =>
      write(() => {
        // The list sent replaces the whole content of the group; it is not added to it.
        fillGroup(member, group.id, body.conversationIds);
        return changed(member, group.id);
      }),
  ),
  route(
    'DELETE',
    '/chat/groups/:group',
    { can: 'everyone', sees: { group: ownGroup } },
    ({ member, group }) =>
      write(() => {
        // The entries in groupedChannels go along through their foreign key, and the channels
        // themselves stay. The gap this leaves in the positions does no harm, since only their
        // order counts.
        run(sql`delete from channelGroups where id = ${group.id}`);
        tellOwnPages(member);
      }),
  ),
];

function makeGroup(
  member: Member,
  group: { id: string; name: string },
  conversationIds: readonly string[],
): ChannelGroup {
  const { membershipId, organizationId } = member;
  // For somebody without groups, max gives one row with null, and the first group gets position 1.
  // Otherwise the new one goes behind the highest, also after a move has numbered the others from
  // 0.
  const last = get<{ position: number | null }>(
    sql`select max(position) as position from channelGroups where membershipId = ${membershipId}`,
  );
  // The group has to exist before it is filled, because each entry in groupedChannels refers to
  // it.
  put('channelGroups', group, { membershipId, organizationId, position: (last?.position ?? 0) + 1 });
  fillGroup(member, group.id, conversationIds);
  return changed(member, group.id);
}

/** A channel that was in another group leaves that. */
function fillGroup(member: Member, groupId: string, conversationIds: readonly string[]): void {
  const { membershipId, organizationId } = member;
  const channels = channelsAmong(member, conversationIds);
  // Clears two things at once: what the group held so far, and the places of these channels in
  // other groups. The table allows a channel only once for each person, so the inserts below would
  // fail on a channel that still stood elsewhere.
  run(
    sql`delete from groupedChannels where membershipId = ${membershipId}
          and (groupId = ${groupId} or conversationId in ${anyOf(channels)})`,
  );
  // Numbered by what is left after channelsAmong, so channels that were dropped leave no gaps.
  channels.forEach((conversationId, position) =>
    insert('groupedChannels', { membershipId, conversationId, groupId, organizationId, position }),
  );
}

/** In the order given. Channels that somebody has left keep their place in the group, should they come back. */
function channelsAmong(member: Member, conversationIds: readonly string[]): string[] {
  // A channel named twice counts where it came first. Left in twice, it would be inserted twice
  // and break the primary key.
  const ids = [...new Set(conversationIds)];
  // The key of json_each is the place in the list, which is how the order given survives the join.
  // Unknown ids, conversations that are no channels and those the member cannot read drop out
  // without an error.
  return all<{ id: string }>(
    sql`select conversations.id from json_each(${JSON.stringify(ids)}) join conversations on conversations.id = value
        where kind = 'channel' and ${readableConversations(member)} order by key`,
  ).map(({ id }) => id);
}

/**
 * Trades places with the neighbour above or below.
 */
function moveGroup(member: Member, id: string, move: 'up' | 'down'): void {
  const ids = groupsOf(member).map((group) => group.id);
  const from = ids.indexOf(id);
  const to = move === 'up' ? from - 1 : from + 1;
  const other = ids[to];
  // The first group cannot go up nor the last one down: the neighbour is then undefined, and
  // everything stays as it is without an error.
  if (other === undefined) return;
  [ids[from], ids[to]] = [other, id];
  // Writes the place of every group and not just of the two that changed, so that gaps from
  // deleted groups are closed as well. The groups Daily and Clients at 1 and 2 become Clients at 0
  // and Daily at 1.
  ids.forEach((groupId, position) => update('channelGroups', { position }, sql`id = ${groupId}`));
}

/**
 * Ends a change of one group: tells the pages, then reads the group again, so that the answer
 * shows what was stored and not what was sent. Call it after the last change.
 */
function changed(member: Member, id: string): ChannelGroup {
  tellOwnPages(member);
  const group = groupsOf(member).find((group) => group.id === id);
  if (!group) throw notFound();
  return group;
}

/**
 * Goes to this one person, as nobody else sees their groups. It says only that the sidebar changed
 * and carries none of the content.
 */
const tellOwnPages = ({ membershipId }: Member) =>
  emit({ membershipIds: [membershipId] }, { type: 'sidebar' });
