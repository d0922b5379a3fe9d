/** For whoever finds somebody for the tickets that no rule, mailbox or turn gave to anybody. */
import type { Member } from '#server/core/accounts.ts';
import { all, anyOf, get, type Sql, sql } from '#server/core/database.ts';
import { mailboxesWithoutTaker, takersAmong } from '#server/domains/mail/public/assignment.ts';
import { everyoneWho } from '#server/domains/people/public/members.ts';
import type { AssignReason } from '#shared/records/ticket-events.ts';
import { loadsOf, nextTaker } from '../sorting/sharing.ts';
import { assignTicket } from '../ticket/edits.ts';
import { visibleTickets } from './access.ts';

/**
 * A condition on the table `tickets`. Where people pick tickets up by hand, or took one off everybody, it is to stay with nobody.
 * Chats are for whoever is there now.
 */
export const waitingForSomebody = (organizationId: string): Sql =>
  sql`tickets.organizationId = ${organizationId} and inboxView = 'needs_reply' and assigneeId is null
      and not internal and not liveChat
      and (mailboxId is null or mailboxId not in ${anyOf(mailboxesWithoutTaker(organizationId))})
      and (select actorId from ticketEvents where ticketId = tickets.id and kind = 'assigned'
        order by ticketEvents.rowid desc limit 1) is null`;

type Waiting = { organizationId: string; mailboxId: string | null };

/** Everybody who can be given the ticket. */
export const possibleTakers = ({ organizationId, mailboxId }: Waiting): string[] =>
  takersAmong(mailboxId, everyoneWho('ticket.work', organizationId));

/** The same for many tickets. Those that the same people can have stand together. */
export function takersOf(ticketIds: readonly string[]): { ticketIds: string[]; personIds: string[] }[] {
  const tickets = all<Waiting & { id: string }>(
    sql`select id, organizationId, mailboxId from tickets where id in ${anyOf(ticketIds)}`,
  );
  return [...Map.groupBy(tickets, ({ mailboxId }) => mailboxId).values()].map((alike) => ({
    ticketIds: alike.map(({ id }) => id),
    personIds: alike[0] ? possibleTakers(alike[0]) : [],
  }));
}

/** Far enough back: whoever writes each day gets answers. */
const EARLIER_TICKETS = 20;

/** Who wrote the team's last answer to the sender of each, as far as the member sees it. */
export function answeredBefore(
  member: Member,
  ticketIds: readonly string[],
): { ticketId: string; personId: string }[] {
  const senders = all<{ id: string; email: string }>(
    sql`select id, lower(customerEmail) as email from tickets
        where id in ${anyOf(ticketIds)} and customerEmail is not null`,
  );
  const answerers = new Map(
    [...new Set(senders.map(({ email }) => email))].map((email) => {
      const earlier = sql`select id from tickets
          where organizationId = ${member.organizationId} and lower(customerEmail) = ${email} and ${visibleTickets(member)}
          order by number desc limit ${EARLIER_TICKETS}`;
      const last = get<{ authorId: string }>(
        sql`select authorId from ticketMessages
            where ticketId in (${earlier}) and kind = 'out' and authorId is not null order by at desc limit 1`,
      );
      return [email, last?.authorId];
    }),
  );
  return senders.flatMap(({ id, email }) => {
    const personId = answerers.get(email);
    return personId ? { ticketId: id, personId } : [];
  });
}

/** Of the people, whoever has the fewest open tickets. */
export const leastBusy = (organizationId: string, people: readonly string[]): string | undefined =>
  nextTaker(people, loadsOf(organizationId, people));

/**
 * Part of a write: somebody has it from now on, unless it does not wait any more or they cannot have it. Answers whether they do.
 * `untold`: they know that they were given many.
 */
export function giveTicket(
  ticketId: string,
  membershipId: string,
  why: AssignReason,
  { untold = false } = {},
): boolean {
  const ticket = get<Waiting>(sql`select organizationId, mailboxId from tickets where id = ${ticketId}`);
  if (!ticket || !possibleTakers(ticket).includes(membershipId)) return false;
  const waits = sql`select 1 from tickets where id = ${ticketId} and ${waitingForSomebody(ticket.organizationId)}`;
  return (
    get(waits) !== undefined &&
    assignTicket(ticketId, membershipId, {}, { how: 'halvo_qimo', why }, { untold })
  );
}
