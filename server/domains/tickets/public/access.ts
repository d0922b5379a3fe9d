/**
 * Who sees a ticket: whoever sees its mailbox, everyone on the team where it has none, and those who were let in to
 * this one ticket. One condition stands behind lists, counts, search, history, cards and files.
 */
import type { Member } from '#server/core/accounts.ts';
import { all, anyOf, type Sql, sql } from '#server/core/database.ts';
import type { Audience } from '#server/core/live-events.ts';
import { recordOf } from '#server/core/records.ts';
import { chosenPeople, hiddenMailboxes } from '#server/domains/mail/public/access.ts';
import type { TicketStatus } from '#shared/vocabulary/tickets.ts';

/** A condition on the table `tickets`. */
export function visibleTickets(member: Member): Sql {
  if (!member.permissions.includes('ticket.view')) return sql`false`;
  const ours = sql`tickets.organizationId = ${member.organizationId}`;
  const hidden = hiddenMailboxes(member);
  if (hidden.length === 0) return ours;
  const letIn = sql`select rowKey from ticketGuests join tickets as theirs on theirs.id = ticketId
      where membershipId = ${member.membershipId}`;
  return sql`${ours} and (tickets.mailboxId is null or tickets.mailboxId not in ${anyOf(hidden)}
      or tickets.rowKey in (${letIn}))`;
}

type TicketRow = { organizationId: string; number: number; subject: string; status: TicketStatus };

/** For everyone who does not see the ticket, it does not exist. */
export const visibleTicket = recordOf<TicketRow>(
  sql`tickets`,
  visibleTickets,
  'This ticket is not here any more.',
);

/** Whose pages hear of a ticket. */
export function audienceOf(ticket: {
  id: string;
  organizationId: string;
  mailboxId: string | null;
}): Audience {
  const people = chosenPeople(ticket.mailboxId);
  if (!people) return { organizationId: ticket.organizationId };
  const guests = all<{ membershipId: string }>(
    sql`select membershipId from ticketGuests join members on members.id = membershipId where ticketId = ${ticket.id}`,
  );
  return { membershipIds: [...people, ...guests.map(({ membershipId }) => membershipId)] };
}
