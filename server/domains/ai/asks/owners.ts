/** Who on the team answered the senders of some tickets before. */

import type { Member } from '#server/core/accounts.ts';
import { fromNow } from '#server/core/clock.ts';
import { all, anyOf, sql } from '#server/core/database.ts';
import { namedMembers, thoseWho } from '#server/domains/people/public/members.ts';
import { visibleTickets } from '#server/domains/tickets/public/access.ts';
import type { OwnerSuggestion } from '#shared/records/qimo-asks.ts';
import { DAY_MS } from '#shared/vocabulary/durations.ts';

/**
 * Suggests up to five team members for a set of tickets, judged by who answered the same senders
 * within the past year. The ids are first reduced to the senders of those tickets that the member
 * can see. `theirs` then gathers the newest tickets of these senders, and both the count of
 * answers and the count of open tickets read from that one subquery. The authors found go through
 * `thoseWho` and `namedMembers` before they are ranked.
 */
const A_YEAR_MS = 365 * DAY_MS;
/** Of a sender who writes all the time, such as a machine. */
const MOST_EARLIER = 2000;
const MOST_PEOPLE = 5;

export function ownersFor(member: Member, ids: readonly string[]): OwnerSuggestion[] {
  const { organizationId } = member;
  const asked = all<{ sender: string; tickets: number }>(
    sql`select customerEmail as sender, count(*) as tickets from tickets
        where id in ${anyOf(ids)} and ${visibleTickets(member)} and customerEmail is not null group by customerEmail`,
  );
  const senders = asked.map(({ sender }) => sender);
  // The cross join makes SQLite start from the senders and look up the tickets of each. The limit
  // holds for all senders together, newest first, so it also bounds what `handled` and
  // `openTickets` can count.
  const theirs = sql`select tickets.id, customerEmail, assigneeId, inboxView from json_each(${JSON.stringify(senders)})
      cross join tickets on tickets.organizationId = ${organizationId} and customerEmail = value
      where ${visibleTickets(member)} order by rowKey desc limit ${MOST_EARLIER}`;
  const answered = all<{ person: string; sender: string; handled: number }>(
    sql`select authorId as person, customerEmail as sender, count(*) as handled
        from (${theirs}) as theirs cross join ticketMessages on ticketId = theirs.id
        where kind = 'out' and authorId is not null and at > ${fromNow(-A_YEAR_MS)} group by authorId, customerEmail`,
  );
  const open = new Map(
    all<{ person: string; tickets: number }>(
      sql`select assigneeId as person, count(*) as tickets from (${theirs})
          where inboxView = 'needs_reply' and assigneeId is not null group by assigneeId`,
    ).map(({ person, tickets }) => [person, tickets]),
  );
  const ticketsOf = new Map(asked.map(({ sender, tickets }) => [sender, tickets]));
  const byPerson = Map.groupBy(answered, ({ person }) => person);
  const people = namedMembers(organizationId, thoseWho('ticket.work', [...byPerson.keys()]));
  return people
    .map((person) => {
      // Say three of the tickets come from A and one from B. Whoever answered A twice and B five
      // times gets `tickets` 4 and `handled` 7, and goes before somebody with 20 answers to A
      // alone, who gets 3 and 20.
      const rows = byPerson.get(person.membershipId) ?? [];
      return {
        person,
        handled: rows.reduce((sum, { handled }) => sum + handled, 0),
        tickets: rows.reduce((sum, { sender }) => sum + (ticketsOf.get(sender) ?? 0), 0),
        openTickets: open.get(person.membershipId) ?? 0,
      };
    })
    .toSorted((a, b) => b.tickets - a.tickets || b.handled - a.handled)
    .slice(0, MOST_PEOPLE);
}
