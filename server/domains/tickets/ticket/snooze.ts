/** Tickets that are put away until later. They come back by themselves, or sooner when the customer writes. */
import { now } from '#server/core/clock.ts';
import { get, sql } from '#server/core/database.ts';
import { dueJob, schedule } from '#server/core/jobs.ts';
import { Refusal } from '#server/core/refusal.ts';
import type { TicketStatus } from '#shared/vocabulary/tickets.ts';
import { changeTicket } from './changes.ts';
import { type Doer, recordTicketEvent } from './events.ts';

/** What is done or deleted does not come back to anybody. */
export function needSnoozable(id: string): void {
  if (get(sql`select 1 from tickets where id = ${id} and inboxView not in ('done', 'spam', 'deleted')`))
    return;
  throw new Refusal(422, 'left_alone', 'Only open tickets can be snoozed.');
}

/** Part of a write; the same once more, as after an answer that got lost, changes nothing. */
export function snoozeTicket(id: string, until: string, by: Doer): void {
  const snoozedUntil = new Date(until).toISOString();
  if (get(sql`select 1 from tickets where id = ${id} and snoozedUntil = ${snoozedUntil}`)) return;
  changeTicket(id, { snoozedUntil });
  recordTicketEvent(id, { kind: 'snooze', detail: { action: 'snoozed', until: snoozedUntil } }, by);
  schedule(snoozeIsOver, snoozedUntil, { id });
}

/** Part of a write; does nothing to a ticket that is not snoozed. `how` is missing when a person brings it back. */
export function wakeTicket(id: string, how?: 'customer' | 'time', by?: Doer): void {
  const ticket = get<{ inboxView: string }>(
    sql`select inboxView from tickets where id = ${id} and snoozedUntil is not null`,
  );
  if (!ticket) return;
  changeTicket(id, { snoozedUntil: null });
  // A ticket that was done meanwhile does not come back for anybody.
  if (ticket.inboxView !== 'snoozed') return;
  recordTicketEvent(id, { kind: 'snooze', detail: { action: 'woken', ...(how && { how }) } }, by);
}

const snoozeIsOver = dueJob('snooze-is-over', ({ id }: { id: string }) => {
  const ticket = get<{ status: TicketStatus }>(
    sql`select status from tickets where id = ${id} and snoozedUntil <= ${now()}`,
  );
  if (!ticket) return;
  // Somebody wanted to look at it now, and nobody looks among those that wait.
  if (ticket.status === 'waiting') {
    changeTicket(id, { status: 'needs_reply', waitingOn: null, waitingOnId: null });
    recordTicketEvent(id, { kind: 'status', detail: { to: 'needs_reply' } });
  }
  wakeTicket(id, 'time');
});
