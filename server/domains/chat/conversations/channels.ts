/** Making, finding and changing channels. */
import { randomUUID } from 'node:crypto';
import type { Member } from '#server/core/accounts.ts';
import { tellOfEnd } from '#server/core/areas.ts';
import { fromNow, now } from '#server/core/clock.ts';
import { get, insert, run, sql, update, write } from '#server/core/database.ts';
import { forbidden, Refusal } from '#server/core/refusal.ts';
import { route } from '#server/core/routes.ts';
import { needMembers } from '#server/domains/people/public/members.ts';
import type { Conversation } from '#shared/records/chat.ts';
import {
  type ConversationChanges,
  conversationChangesRule,
  type NewChannel,
  newChannelRule,
} from '#shared/rules/conversations.ts';
import { HOUR_MS } from '#shared/vocabulary/durations.ts';
import { tellOfConversation } from '../public/news.ts';
import { channelsFor, conversationFor, wholeConversation } from './conversations.ts';
import { addMembers } from './members.ts';

export const channelRoutes = [
  route('GET', '/chat/channels', { key: 'read' }, ({ member }) => ({ data: channelsFor(member, false) })),
  route('GET', '/chat/channels/archived', {}, ({ member }) => ({ data: channelsFor(member, true) })),
  route('POST', '/chat/channels', { can: 'chat.use', body: newChannelRule }, ({ member, body }) =>
    write(() => makeChannel(member, body)),
  ),
  route(
    'PATCH',
    '/chat/conversations/:conversation',
    { can: 'chat.use', sees: { conversation: wholeConversation }, body: conversationChangesRule },
    ({ member, conversation, body }) => write(() => changeChannel(member, conversation, body)),
  ),
];

/**
 * Has to run within a write, as its route does: the search for a free name and the insert belong
 * together.
 */
function makeChannel(member: Member, { memberIds = [], ...channel }: NewChannel): Conversation {
  const { organizationId, membershipId } = member;
  needMembers(organizationId, memberIds, 'memberIds');
  // Comes before the check of the name, or a repeated request would be refused because of the
  // channel that it made itself. The people in the repetition are not compared, and they are not
  // added to the channel found.
  const made = madeJustNow(member, channel);
  if (made) return conversationFor(member, made.id);
  needFreeName(organizationId, channel.name);
  const id = randomUUID();
  insert('conversations', {
    id,
    organizationId,
    kind: 'channel',
    ...channel,
    createdById: membershipId,
    createdAt: now(),
  });
  // The maker is a member too. The set keeps them from being added twice when memberIds names them
  // as well.
  addMembers(id, [...new Set([membershipId, ...memberIds])], { isNew: true });
  return conversationFor(member, id);
}

/** The answer to a first attempt may have been lost: nobody should hear that they were quicker than themselves. */
const madeJustNow = (
  { organizationId, membershipId }: Member,
  { name, description = null, private: isPrivate }: Omit<NewChannel, 'memberIds'>,
): { id: string } | undefined =>
  get(
    sql`select id from conversations
        where organizationId = ${organizationId} and kind = 'channel' and name = ${name} and createdById = ${membershipId}
          and description is ${description} and private = ${isPrivate} and not archived and createdAt > ${fromNow(-HOUR_MS)}`,
  );

function changeChannel(member: Member, channel: Conversation, changes: ConversationChanges): Conversation {
  const { id, can, name, private: wasPrivate } = channel;
  // What is not taken out by name here ends up in visible and needs can.rename. A field added to
  // the rule later falls under that right unless it is listed here.
  const { description, archived, announceJoins, ...visible } = changes;
  // Undefined means that the field was not sent. Null and false are changes like others and need
  // the right.
  const needs = (right: boolean, values: readonly unknown[]) => {
    if (!right && values.some((value) => value !== undefined)) throw forbidden();
  };
  needs(can.manage, [description, archived, announceJoins]);
  needs(can.rename, Object.values(visible));
  // Sending the present name along is no change. Without the comparison the channel would be
  // refused for its own name.
  if (changes.name && changes.name !== name) needFreeName(member.organizationId, changes.name);
  // Those who will not find it any more hear of it too.
  if (changes.private) tellOfConversation(id);
  update('conversations', changes, sql`id = ${id}`);
  // Everyone on the team can read an open channel from its beginning.
  if (wasPrivate && changes.private === false) {
    // Runs when a private channel is opened, and not when an open one is sent as open again.
    // Guests keep their hiddenSeq, as the team's right to read from the beginning is not theirs.
    run(
      sql`update conversationMembers set hiddenSeq = 0 where conversationId = ${id}
          and membershipId in (select id from memberships where not guest)`,
    );
  }
  // Told on the step from open to private; sending private: true for a channel that is private
  // already does not repeat it.
  if (!wasPrivate && changes.private) tellOfEnd('conversationAccess', { conversationId: id, closed: true });
  // Follows the update, so whoever looks the channel up on hearing this finds the new values.
  tellOfConversation(id);
  // Read again instead of being put together from the changes, so that the title and rights in the
  // answer fit what is stored now.
  return conversationFor(member, id);
}

/**
 * An archived channel keeps its name taken, as the query does not look at archived. Names are
 * compared within one organization, so two organizations can each have a channel called tea.
 */
function needFreeName(organizationId: string, name: string): void {
  const taken = get(
    sql`select 1 from conversations where organizationId = ${organizationId} and kind = 'channel' and name = ${name}`,
  );
  if (taken) throw new Refusal(409, 'taken', `There is a channel called #${name} already.`, ['name']);
}
