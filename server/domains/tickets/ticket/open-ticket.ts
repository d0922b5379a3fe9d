/*
 * Stores a new ticket under the next number of its organization and records the 'created' event
 * that its history starts with. The counter, the row and the event depend on each other, so the
 * caller has to hold one write around them all.
 */
import { randomUUID } from 'node:crypto';
import { now } from '#server/core/clock.ts';
import { get, insert, sql } from '#server/core/database.ts';
import type { TicketHappening } from '#shared/records/ticket-events.ts';
import type { ProductTicketInfo, Ticket } from '#shared/records/tickets.ts';
import type { ReportProduct } from '#shared/vocabulary/products.ts';
import type { TicketColumns } from './changes.ts';
import { type Doer, recordTicketEvent } from './events.ts';

export type NewTicket = Partial<TicketColumns> & {
  organizationId: string;
  subject: string;
  internal?: boolean;
  liveChat?: boolean;
  answers?: Ticket['answers'];
  product?: ReportProduct;
  productTicket?: ProductTicketInfo;
  statusChosenAt?: string | undefined;
  /** Tells a request that comes twice from another one. */
  madeBy?: string;
};

type Opening = Extract<TicketHappening, { kind: 'created' }>['detail'];

/** Part of a write: gives the ticket its number and begins its history. Answers its id. */
export function openTicket(
  { answers = [], productTicket, ...ticket }: NewTicket,
  opening: Opening,
  by: Doer = {},
  at = now(),
): string {
  const id = randomUUID();
  // `answers` and `productTicket` are kept out of the spread because they are stored as JSON text.
  // The three times come after it, so the caller's columns cannot replace them, and they equal the
  // time of the event.
  insert('tickets', {
    id,
    number: nextNumber(ticket.organizationId),
    ...ticket,
    answers: JSON.stringify(answers),
    productTicket: productTicket && JSON.stringify(productTicket),
    createdAt: at,
    changedAt: at,
    lastMessageAt: at,
  });
  recordTicketEvent(id, { kind: 'created', detail: opening }, by, at);
  return id;
}

/**
 * The first ticket inserts 1 and gets 1; the next meets the conflict, adds one and gets 2.
 * Counting and reading are one statement, so no number is read twice.
 */
function nextNumber(organizationId: string): number {
  const row = get<{ last: number }>(
    sql`insert into ticketNumbers values (${organizationId}, 1)
        on conflict do update set last = last + 1 returning last`,
  );
  if (!row) throw new Error('Counting always answers a row.');
  return row.last;
}
