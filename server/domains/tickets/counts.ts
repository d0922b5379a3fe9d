/** The numbers beside the inbox and its views. */
import type { Member } from '#server/core/accounts.ts';
import { now } from '#server/core/clock.ts';
import { anyOf, get, type Sql, sql } from '#server/core/database.ts';
import type { TicketCounts } from '#shared/records/tickets.ts';
import { savedWhose } from './inbox-whose.ts';

export function ticketCounts(member: Member): TicketCounts {
  const { organizationId, membershipId } = member;
  // Without coalesce, a ticket that was never snoozed would compare as null, and so would `not
  // snoozed`, which would drop it from every count of open tickets.
  const snoozed = sql`coalesce(snoozedUntil, '') > ${now()}`;
  const open = sql`deletedAt is null and not automatic and not ${snoozed}`;
  const needsReply = sql`${open} and status = 'needs_reply'`;
  // One pass over the tickets of the organization fills all the numbers. They overlap: a ticket of
  // one's own that needs a reply counts in both mine and needs_reply, while a snoozed one is in
  // neither.
  const counts = get<TicketCounts>(
    sql`select
          count(*) filter (where ${needsReply} and assigneeId = ${membershipId}) as mine,
          count(*) filter (where ${needsReply} and assigneeId is null) as unassigned,
          count(*) filter (where ${needsReply}) as needs_reply,
          count(*) filter (where ${needsReply} and ${chosenBy(member)}) as chosen,
          count(*) filter (where deletedAt is null and draftBy is not null) as drafts,
          count(*) filter (where ${open} and status = 'waiting') as waiting,
          count(*) filter (where deletedAt is null and automatic and status <> 'spam') as automatic,
          count(*) filter (where deletedAt is null and status = 'spam') as spam,
          count(*) filter (where deletedAt is null and ${snoozed}) as snoozed,
          count(*) filter (where deletedAt is not null) as deleted
        from tickets where organizationId = ${organizationId}`,
  );
  if (!counts) throw new Error('Counting always answers a row.');
  // Null tells that no choice was saved, which is different from a choice that matches 0 tickets.
  return savedWhose(member) ? counts : { ...counts, chosen: null };
}

/** Whose tickets the person's inbox shows. */
function chosenBy(member: Member): Sql {
  // Without a saved choice this falls back to the person's own tickets, so the query still gets a
  // valid condition.
  const { whose = 'me', people = [], unassigned = false } = savedWhose(member) ?? {};
  const nobody = sql`assigneeId is null`;
  if (whose === 'all') return sql`true`;
  if (whose === 'none') return nobody;
  if (whose === 'me') return sql`assigneeId = ${member.membershipId}`;
  const theirs = sql`assigneeId in ${anyOf(people.map(({ membershipId }) => membershipId))}`;
  // The brackets keep the `or` together: this is joined to needsReply by `and`, and without them
  // unassigned tickets would count whether they need a reply or not.
  return unassigned ? sql`(${theirs} or ${nobody})` : theirs;
}
