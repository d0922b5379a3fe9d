/** What of the tickets belongs into somebody's day, besides those that wait for them. */
import type { Member } from '#server/core/accounts.ts';
import { all, anyOf, get, type Sql, sql } from '#server/core/database.ts';
import type { TicketLine } from '#shared/records/tickets.ts';
import { visibleTickets } from './access.ts';
import { hasDraft } from './found-tickets.ts';
import { ticketLines } from './ticket-lines.ts';

/** Open tickets of which the person wanted to be reminded by then, the earliest first. */
export const remindedTickets = (member: Member, until: string, most: number): TicketLine[] =>
  ticketLines(
    member,
    sql`inboxView in ('needs_reply', 'waiting', 'automatic') and tickets.id in
          (select ticketId from ticketReminders where membershipId = ${member.membershipId} and at <= ${until})
        order by (select min(at) from ticketReminders
          where ticketId = tickets.id and membershipId = ${member.membershipId}) limit ${most}`,
  );

/** What each is about, and how its latest message begins. */
export const aboutTickets = (
  ticketIds: readonly string[],
): ReadonlyMap<string, { category: string | null; preview: string }> =>
  new Map(
    all<{ id: string; category: string | null; preview: string }>(
      sql`select tickets.id, categories.name as category, preview
          from tickets left join categories on categories.id = categoryId where tickets.id in ${anyOf(ticketIds)}`,
    ).map(({ id, ...about }) => [id, about]),
  );

/** How many need a reply and are with nobody. */
export const newTicketCount = (member: Member): number => countToAnswer(member, sql`assigneeId is null`);

/** How many the person could answer: theirs, and those that are with nobody. */
export const answerableCount = (member: Member): number =>
  countToAnswer(member, sql`(assigneeId is null or assigneeId = ${member.membershipId})`);

function countToAnswer(member: Member, whose: Sql): number {
  const row = get<{ count: number }>(
    sql`select count(*) as count from tickets
        where ${visibleTickets(member)} and inboxView = 'needs_reply' and ${whose}`,
  );
  return row?.count ?? 0;
}

/** Those of them that have a reply draft, which somebody only has to check. */
export function draftedAmong(member: Member, ticketIds: readonly string[]): ReadonlySet<string> {
  const drafted = sql`tickets.id in ${anyOf(ticketIds)} and ${hasDraft(member.organizationId)}`;
  return new Set(ticketLines(member, drafted).map(({ id }) => id));
}
