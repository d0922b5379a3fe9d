/** Who is in a conversation: joining, leaving, adding and taking out. */
import type { Member } from '#server/core/accounts.ts';
import { tellOfEnd } from '#server/core/areas.ts';
import { now } from '#server/core/clock.ts';
import { all, get, run, sql, write } from '#server/core/database.ts';
import { forbidden, notFound } from '#server/core/refusal.ts';
import { route } from '#server/core/routes.ts';
import { namedMembers, needMembers } from '#server/domains/people/public/members.ts';
import { newMembersRule } from '#shared/rules/conversations.ts';
import type { MemberHistory } from '#shared/vocabulary/chat.ts';
import { readableConversation } from '../public/access.ts';
import { tellOfConversation } from '../public/news.ts';
import { conversationWith, wholeConversation } from './conversations.ts';
import { announceJoin } from './joined-notes.ts';

/**
 * Each handler does its work inside write. addMembers and removeMember rely on that, since neither
 * opens a write of its own.
 */
export const memberRoutes = [
  route(
    'POST',
    '/chat/conversations/:conversation/join',
    { can: 'chat.use', sees: { conversation: wholeConversation } },
    ({ member, conversation }) =>
      write(() => {
        // The order of these checks matters: someone who is already in gets a quiet return before
        // kind and archived are looked at, so joining twice is no error, even in an archived
        // channel.
        const { kind, archived, joined } = conversation;
        if (joined) return;
        if (kind !== 'channel') throw forbidden('Only channels can be joined.');
        if (archived) throw forbidden('This channel is archived.');
        // No options are passed, so the history is 'all', hiddenSeq becomes 0 and a join note
        // names nobody as the one who added them.
        addMembers(conversation.id, [member.membershipId]);
      }),
  ),
  route(
    'POST',
    '/chat/conversations/:conversation/leave',
    { can: 'chat.use', guests: true, sees: { conversation: readableConversation } },
    ({ member, conversation }) =>
      write(() => {
        // Unlike joining, leaving does not look at archived. Someone who is not in the channel
        // passes through without news, because removeMember stops when no row was deleted.
        if (conversation.kind !== 'channel') throw forbidden('Only channels can be left.');
        removeMember(conversation.id, member.membershipId);
      }),
  ),
  route(
    'POST',
    '/chat/conversations/:conversation/members',
    {
      can: 'chat.use',
      sees: { conversation: conversationWith('addMembers', 'You cannot add people here.') },
      body: newMembersRule,
    },
    ({ member, conversation, body }) =>
      write(() => {
        // Repeated ids are dropped while the order stays: a, b, a becomes a, b.
        const membershipIds = [...new Set(body.membershipIds)];
        // Has to come before the insert, whose join passes over an id from another organization
        // without any error.
        needMembers(member.organizationId, membershipIds, 'membershipIds');
        addMembers(conversation.id, membershipIds, { by: member, history: body.history });
      }),
  ),
  route(
    'DELETE',
    '/chat/conversations/:conversation/members/:person',
    { can: 'chat.use', sees: { conversation: conversationWith('removeMembers'), person: String } },
    ({ conversation, person }) => write(() => removeMember(conversation.id, person)),
  ),
];

/**
 * What addMembers may be told besides the ids. Without by, the join note has null in that place.
 */
type Adding = { by?: Member; history?: MemberHistory; isNew?: boolean };

/**
 * Part of a write. People who are added `from_now` do not see what was said before, unless everyone on the team can
 * read it anyway. `isNew`: the conversation begins with them, so that nobody needs to be told who came.
 */
export function addMembers(
  conversationId: string,
  membershipIds: readonly string[],
  { by, history = 'all', isNew = false }: Adding = {},
): void {
  // SQLite gives comparisons back as 0 or 1, hence the number types. isOpen holds for a channel
  // that is not private, and it is handed back to the insert below to decide what a newcomer may
  // see.
  const place = get<{ isChannel: number; isOpen: number; announceJoins: number; organizationId: string }>(
    sql`select kind = 'channel' as isChannel, kind = 'channel' and not private as isOpen, announceJoins, organizationId
        from conversations where id = ${conversationId}`,
  );
  if (!place) throw notFound();
  // The filter does the inserting as well: an id stays in added if run reports a written row, so
  // people who were already in fall out through the conflict clause. With lastSeq 40, everybody
  // starts with lastReadSeq 40 and has nothing unread. For from_now, hiddenSeq is 40 in a private
  // channel or for a guest, but 0 for other members of an open channel.
  const added = membershipIds.filter((membershipId) =>
    run(
      sql`insert into conversationMembers
            (conversationId, membershipId, organizationId, lastReadSeq, hiddenSeq, notify, joinedAt)
          select conversations.id, members.id, conversations.organizationId, lastSeq,
            iif(${history === 'from_now'} and (guest or not ${place.isOpen}), lastSeq, 0),
            coalesce(notifyLevel, 'all'), ${now()}
          from conversations join members using (organizationId)
          where conversations.id = ${conversationId} and members.id = ${membershipId}
          on conflict do nothing`,
    ),
  );
  // An empty list, or one of people who are all in already, ends here without a note or news.
  if (added.length === 0) return;
  if (place.isChannel && place.announceJoins && !isNew) {
    // Names the people who really came in, not all who were asked for.
    const people = namedMembers(place.organizationId, added);
    announceJoin(conversationId, {
      kind: 'channel',
      people,
      by: (by && namedMembers(by.organizationId, [by.membershipId])[0]) ?? null,
    });
  }
  // Comes after the inserts, so that whoever reads the conversation on this news finds the new
  // rows.
  tellOfConversation(conversationId);
}

/**
 * Deleting the row also drops the person's read position, hidden range and notify setting. If they
 * come back, addMembers builds a new row from the lastSeq of that moment.
 */
function removeMember(conversationId: string, membershipId: string): void {
  const isGone = run(
    sql`delete from conversationMembers where conversationId = ${conversationId} and membershipId = ${membershipId}`,
  );
  if (!isGone) return;
  // The row is gone by now, so the person who was taken out is named explicitly beside the
  // conversation.
  tellOfConversation(conversationId, [membershipId]);
  tellOfEnd('conversationAccess', { conversationId });
}

/** Part of a write: somebody has left the organization. Those who talked with them see that they are gone. */
export function tellOfLeaving(membershipId: string): void {
  // The conversations are found through the person's rows in conversationMembers, so this has to
  // run while those rows still exist. It does not delete them itself.
  const theirs = all<{ id: string }>(
    sql`select conversationId as id from conversationMembers where membershipId = ${membershipId}`,
  );
  for (const { id } of theirs) tellOfConversation(id);
}
