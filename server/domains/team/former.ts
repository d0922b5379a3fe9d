/** People who have left, and whoever takes their seat. */
import type { Member } from '#server/core/accounts.ts';
import { now } from '#server/core/clock.ts';
import { all, get, insert, run, sql, write } from '#server/core/database.ts';
import { emit } from '#server/core/live-events.ts';
import { recordOf } from '#server/core/records.ts';
import { Refusal } from '#server/core/refusal.ts';
import { route } from '#server/core/routes.ts';
import { handOverWork, leftWorkIn } from '#server/domains/people/public/left-work.ts';
import { needMembers, thoseWho } from '#server/domains/people/public/members.ts';
import type { FormerMember, HandoverResult, WorkCounts } from '#shared/records/team.ts';
import { handOverRule } from '#shared/rules/small-requests.ts';

/** Guests are not among them: they had no seat. */
const former = recordOf(
  sql`memberships`,
  ({ organizationId }) => sql`organizationId = ${organizationId} and leftAt is not null and not guest`,
  'This person is on the team again.',
);

/**
 * Both need the right varno.manage. The handover runs inside write, because it moves the work and
 * then replaces the row that remembers what was moved.
 */
export const formerRoutes = [
  route('GET', '/team/former', { can: 'varno.manage' }, ({ member }) => ({ data: formerMembers(member) })),
  route(
    'POST',
    '/team/former/:former/handover',
    { can: 'varno.manage', sees: { former }, body: handOverRule },
    ({ member, former: { id }, body }) => write(() => handOver(member, id, body.toMembershipId)),
  ),
];

/**
 * Stands in for whoever has no entry in the map of left work, so that each count reaches the page
 * as 0 instead of being absent.
 */
const NOTHING: WorkCounts = { tickets: 0, mailboxes: 0, channels: 0, conversations: 0 };

/** Who left last stands first. */
function formerMembers({ organizationId }: Member): FormerMember[] {
  const work = leftWorkIn(organizationId);
  // The left joins keep people whose work nobody has taken over: their toName is null. A person
  // appears once because handOver deletes the earlier handOvers row before it inserts another.
  const rows = all<{ membershipId: string; name: string; leftAt: string; toName: string | null; at: string }>(
    sql`select memberships.id as membershipId, users.displayName as name, memberships.leftAt,
          successors.displayName as toName, handOvers.at
        from memberships join users on users.id = memberships.userId
          left join handOvers on handOvers.membershipId = memberships.id
          left join memberships as seats on seats.id = toId left join users as successors on successors.id = seats.userId
        where memberships.organizationId = ${organizationId} and memberships.leftAt is not null and not memberships.guest
        order by memberships.leftAt desc`,
  );
  return rows.map(({ toName, at, ...person }) => {
    // Only the ticket count changes its name: { tickets: 3, mailboxes: 1 } goes out as
    // openTickets: 3, mailboxes: 1.
    const { tickets: openTickets, ...others } = work.get(person.membershipId) ?? NOTHING;
    const handedOver = toName === null ? null : { to: { name: toName }, at };
    return { ...person, openTickets, ...others, handedOver };
  });
}

/** Part of a write. Whoever never got the answer asks again, and is told what the successor has got. */
function handOver(member: Member, leaverId: string, successorId: string): HandoverResult {
  const { organizationId } = member;
  needMembers(organizationId, [successorId], 'toMembershipId');
  // An empty answer means that the successor lacks the right ticket.work. This is asked before
  // handOverWork, so a refusal leaves the work where it was.
  if (thoseWho('ticket.work', [successorId]).length === 0) {
    throw new Refusal(422, 'invalid', 'Choose somebody who answers customers.', ['toMembershipId']);
  }
  const counts = handOverWork({ leaverId, successorId, by: member });
  // Nothing moved this time, so this may be a repeated request. If the first one moved 3 tickets
  // to the same successor, the stored counts still answer 3. For another successor the answer is
  // zeros, and the row goes on naming the first. Without an earlier row, a handover of zeros is
  // recorded below.
  if (Object.values(counts).every((count) => count === 0)) {
    const earlier = get<{ toId: string; counts: string }>(
      sql`select toId, counts from handOvers where membershipId = ${leaverId}`,
    );
    if (earlier)
      return earlier.toId === successorId ? (JSON.parse(earlier.counts) as HandoverResult) : counts;
  }
  // When more work turned up after an earlier handover, the new successor, time and counts take
  // the place of the old ones.
  run(sql`delete from handOvers where membershipId = ${leaverId}`);
  const over = { membershipId: leaverId, organizationId, toId: successorId, at: now() };
  insert('handOvers', { ...over, counts: JSON.stringify(counts) });
  emit({ organizationId }, { type: 'people' });
  return counts;
}
