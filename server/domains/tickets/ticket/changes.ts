/** Every change of a ticket goes through here, so that the pages that show it hear of it. */
import { fromAreas } from '#server/core/areas.ts';
import { now } from '#server/core/clock.ts';
import { all, anyOf, sql, update, whenWritten } from '#server/core/database.ts';
import { type Audience, emit } from '#server/core/live-events.ts';
import type { Priority, TicketStatus } from '#shared/vocabulary/tickets.ts';
import { audienceOf } from '../public/access.ts';

export type TicketColumns = {
  subject: string;
  status: TicketStatus;
  automatic: boolean;
  priority: Priority;
  categoryId: string | null;
  mailboxId: string | null;
  customerName: string | null;
  customerEmail: string | null;
  clientId: string | null;
  clientName: string | null;
  clientUrl: string | null;
  assigneeId: string | null;
  waitingOn: 'customer' | 'client' | 'member' | null;
  waitingOnId: string | null;
  snoozedUntil: string | null;
  deletedAt: string | null;
  deletedById: string | null;
  hotLead: boolean;
  visitorSeenAt: string | null;
  leadReason: string | null;
  leadAt: string | null;
};

/** Part of a write. */
export function changeTicket(id: string, columns: Partial<TicketColumns>): void {
  update('tickets', { ...columns, changedAt: now() }, sql`id = ${id}`);
  tellOfTicket(id);
}

/** Since pages were told last. */
const changed = new Set<string>();
let silenced = false;

/** Whether what is written now happened long ago, and is news to nobody. */
export const isQuiet = (): boolean => silenced;

/** Part of a write that no open page has to hear of at once: lists ask by themselves now and then. */
export function quietly<Result>(work: () => Result): Result {
  silenced = true;
  try {
    return work();
  } finally {
    silenced = false;
  }
}

/**
 * Part of a write that changes what a ticket's page or row shows. Tickets that change in one write, up to hundreds, are
 * told of in one event.
 */
export function tellOfTicket(id: string): void {
  if (silenced) return;
  changed.add(id);
  whenWritten(tellOfAll);
  for (const [, hear] of fromAreas('ticketChanged')) hear(id);
}

function tellOfAll(): void {
  const tickets = all<{ id: string; organizationId: string; mailboxId: string | null }>(
    sql`select id, organizationId, mailboxId from tickets where id in ${anyOf([...changed])} order by id`,
  );
  changed.clear();
  const told = new Map<string, { audience: Audience; ids: string[] }>();
  for (const ticket of tickets) {
    const audience = audienceOf(ticket);
    const key = JSON.stringify(audience);
    const others = told.get(key);
    if (others) others.ids.push(ticket.id);
    else told.set(key, { audience, ids: [ticket.id] });
  }
  for (const { audience, ids } of told.values()) {
    const [ticketId = '', ...more] = ids;
    emit(audience, { type: 'ticket', ticketId, ...(more.length > 0 && { more }) });
  }
}
