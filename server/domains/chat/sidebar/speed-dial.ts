/** The people whom somebody has at hand: those they pinned, and suggestions in the places that are left. */
import type { Member } from '#server/core/accounts.ts';
import { all, get, run, sql, write } from '#server/core/database.ts';
import { recordOf } from '#server/core/records.ts';
import { Refusal } from '#server/core/refusal.ts';
import { route } from '#server/core/routes.ts';
import type { SpeedDialPerson } from '#shared/records/chat.ts';
import { MOST_PINNED_PEOPLE } from '#shared/vocabulary/chat.ts';

/**
 * Excludes the member too, so nobody can pin themselves: they get the same answer as for a person
 * who is not there.
 */
const colleague = recordOf(
  sql`members`,
  ({ organizationId, membershipId }) => sql`organizationId = ${organizationId} and id <> ${membershipId}`,
  'This person is not on the team any more.',
);

/**
 * All three answer with the whole list, because one pin more or less also changes which
 * suggestions still have room.
 */
export const speedDialRoutes = [
  route('GET', '/chat/speed-dial', { side: 'share' }, ({ member }) => ({ data: speedDialOf(member) })),
  route(
    'PUT',
    '/chat/speed-dial/:person',
    { can: 'everyone', sees: { person: colleague } },
    ({ member, person }) => write(() => pin(member, person.id)),
  ),
  route(
    'DELETE',
    '/chat/speed-dial/:person',
    { can: 'everyone', sees: { person: colleague } },
    ({ member, person }) =>
      write(() => {
        // If the person was not pinned, this deletes nothing, and the list is answered as usual.
        run(
          sql`delete from pinnedPeople where membershipId = ${member.membershipId} and personId = ${person.id}`,
        );
        return { data: speedDialOf(member) };
      }),
  ),
];

/**
 * Has to run within a write, as the route does it. If the counting and the insert were apart, two
 * requests could both take the last place.
 */
function pin(member: Member, personId: string): { data: SpeedDialPerson[] } {
  const { membershipId, organizationId } = member;
  // Leaves out the person to be pinned, so that pinning somebody again succeeds even when all
  // places are taken. Through the join, a pin whose person is not among the members takes up no
  // place.
  const others = get<{ count: number }>(
    sql`select count(*) as count from pinnedPeople join members on members.id = personId
        where pinnedPeople.membershipId = ${membershipId} and personId <> ${personId}`,
  );
  if (others && others.count >= MOST_PINNED_PEOPLE) {
    throw new Refusal(409, 'full', `Up to ${MOST_PINNED_PEOPLE} people can be pinned. Unpin someone first.`);
  }
  // Somebody who is pinned already keeps their old row and with it their place in the order, which
  // follows the rowKey.
  run(
    sql`insert into pinnedPeople (membershipId, personId, organizationId)
        values (${membershipId}, ${personId}, ${organizationId})
        on conflict do nothing`,
  );
  return { data: speedDialOf(member) };
}

/** Suggested are those with whom the person talked last, then the rest of the team by name. */
function speedDialOf({ membershipId, organizationId }: Member): SpeedDialPerson[] {
  // In talks stands the other person of each direct conversation, unless it was only handed over
  // to one of the two. Guests appear only if they are pinned or there is such a conversation. Pins
  // come first in the order they were made, as their rowKey is not null. Then the latest talk
  // counts, and SQLite puts those without one last when sorting downwards. The limit is the same
  // as for pins, so suggestions get just the places that pins leave.
  const people = all<Omit<SpeedDialPerson, 'pinned'> & { pinned: number }>(
    sql`with talks as (
          select theirs.membershipId as personId, id as conversationId, lastMessageAt
          from conversationMembers as mine join conversations on id = mine.conversationId
            join conversationMembers as theirs on theirs.conversationId = id
          where mine.membershipId = ${membershipId} and theirs.membershipId <> ${membershipId} and kind = 'direct'
            and not mine.handedOver and not theirs.handedOver)
        select members.id as membershipId, displayName as name, pinnedPeople.rowKey is not null as pinned, conversationId
        from members join users on users.id = userId
          left join talks on talks.personId = members.id
          left join pinnedPeople on pinnedPeople.personId = members.id and pinnedPeople.membershipId = ${membershipId}
        where members.organizationId = ${organizationId} and members.id <> ${membershipId}
          and (pinnedPeople.rowKey is not null or conversationId is not null or not guest)
        order by pinnedPeople.rowKey nulls last, lastMessageAt desc, displayName collate nocase
        limit ${MOST_PINNED_PEOPLE}`,
  );
  // SQLite gives the comparison as 1 or 0, which becomes a real boolean here.
  return people.map((person) => ({ ...person, pinned: person.pinned === 1 }));
}
