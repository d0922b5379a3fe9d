/** What the CRM's clients have to do with tickets. */
import type { Member } from '#server/core/accounts.ts';
import { all, get, sql } from '#server/core/database.ts';
import type { CustomerHistory } from '#shared/records/crm.ts';
import type { TicketStatus } from '#shared/vocabulary/tickets.ts';
import { customerWrote } from '../messages/customer-wrote.ts';
import { addMessage, type NewMessage, previewOf } from '../messages/messages.ts';
import { sortNewTicket } from '../sorting/sorting.ts';
import { setClient } from '../ticket/edits.ts';
import { tellOfNewTicket } from '../ticket/new-ticket-news.ts';
import { openTicket } from '../ticket/open-ticket.ts';
import { visibleTickets } from './access.ts';

export { tellOfTicket } from '../ticket/changes.ts';
export { setClient } from '../ticket/edits.ts';
export { ticketFor } from '../ticket/ticket.ts';

/** Whether a person has chosen the ticket's client, or that there is none. */
export const wasClientChosen = (ticketId: string): boolean =>
  get(
    sql`select 1 from ticketEvents where ticketId = ${ticketId} and kind = 'client' and actorId is not null`,
  ) !== undefined;

type Answered = {
  organizationId: string;
  /** The ticket that it answers, if that is still there. */
  ticketId: string | null;
  mailboxId: string;
  subject: string;
  text: string;
  from: { name: string | null; email: string | null };
  client: { id: string; name: string; url: string | null } | null;
};

/** Part of a write: a client has answered on a page of the CRM. Answers the ticket's id. */
export function clientAnswered(answer: Answered): string {
  const { organizationId, mailboxId, subject, text, from, client } = answer;
  const message: NewMessage = { kind: 'in', via: 'crm', subject, text, from };
  // An id of null equals nothing in SQL, so an answer without a ticket finds no row and goes on to
  // open a new one. An id from another organization finds none either.
  const known = get<{ id: string }>(
    sql`select id from tickets where id = ${answer.ticketId} and organizationId = ${organizationId}`,
  );
  if (known) {
    // On a ticket that is there only the message is handed on: the answer's own mailbox and client
    // are left aside, and nothing is sorted or told as new.
    customerWrote(known.id, message);
    return known.id;
  }
  const ticketId = openTicket(
    { organizationId, mailboxId, subject, customerName: from.name, customerEmail: from.email },
    { from: 'crm_answer' },
  );
  // Client and first message are in place before the ticket is sorted and told of, so both steps
  // can find them. The empty object names no person as the one who set the client.
  if (client) setClient(ticketId, client, {}, 'matched');
  addMessage(ticketId, message);
  sortNewTicket(ticketId);
  tellOfNewTicket(ticketId);
  return ticketId;
}

/**
 * Bounds the list, and with it where the last message is looked for; the count and the first date
 * still cover all earlier tickets.
 */
const MOST_LISTED = 5;

type Earlier = { id: string; number: number; subject: string; status: TicketStatus; at: string };

/** What came from the ticket's customer before it, as far as the reader sees that. */
export function customerHistory(member: Member, ticketId: string): CustomerHistory {
  const ticket = get<{ number: number; email: string | null }>(
    sql`select number, lower(customerEmail) as email from tickets where id = ${ticketId}`,
  );
  if (!ticket?.email) return { ticketCount: 0, firstAt: null, lastMessage: null, tickets: [] };
  // Shared by the count and the list, so both speak of the same tickets. Earlier means a lower
  // number: for ticket 40 with 12, 25 and 31 before it, the count is 3 and the list runs 31, 25,
  // 12.
  const earlier = sql`tickets.organizationId = ${member.organizationId} and customerEmail is not null
      and lower(customerEmail) = ${ticket.email} and number < ${ticket.number}
      and status <> 'spam' and deletedAt is null and ${visibleTickets(member)}`;
  const counted = get<{ ticketCount: number; firstAt: string | null }>(
    sql`select count(*) as ticketCount, min(createdAt) as firstAt from tickets where ${earlier}`,
  );
  const tickets = all<Earlier>(
    sql`select id, number, subject, status, lastMessageAt as at from tickets where ${earlier}
        order by number desc limit ${MOST_LISTED}`,
  );
  return {
    ticketCount: counted?.ticketCount ?? 0,
    firstAt: counted?.firstAt ?? null,
    lastMessage: lastWords(tickets),
    tickets,
  };
}

/** The newest that they wrote themselves on one of these. */
function lastWords(tickets: readonly Earlier[]): CustomerHistory['lastMessage'] {
  const messages = tickets.flatMap(({ id: ticketId, number }) => {
    const message = get<{ at: string; text: string }>(
      sql`select at, text from ticketMessages where ticketId = ${ticketId} and kind = 'in' and not automaticAnswer
          order by at desc limit 1`,
    );
    return message ? [{ at: message.at, ticketId, number, excerpt: previewOf(message.text) }] : [];
  });
  // The tickets come by number, yet an older one may hold the newer message, so the times decide.
  // They are compared as text, which needs them all written in one sortable form. Without messages
  // the answer is null.
  return messages.toSorted((one, other) => other.at.localeCompare(one.at))[0] ?? null;
}
