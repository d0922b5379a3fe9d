/** Deleted tickets lie in Deleted for a while, where anyone on the team can restore them. */
import { tellOfEnd } from '#server/core/areas.ts';
import { now } from '#server/core/clock.ts';
import { get, run, sql } from '#server/core/database.ts';
import { dueJob, schedule } from '#server/core/jobs.ts';
import { dropCarriersIn } from '#server/domains/files/public/carriers.ts';
import { DELETED_DAYS } from '#shared/vocabulary/tickets.ts';
import { changeTicket } from './changes.ts';
import { type Doer, recordTicketEvent } from './events.ts';

/** Part of a write. Answers whether it did anything. */
export function deleteTicket(id: string, by: Doer): boolean {
  if (isDeleted(id)) return false;
  const deletedAt = now();
  changeTicket(id, { deletedAt, deletedById: by.actorId ?? null });
  recordTicketEvent(id, { kind: 'deleted', detail: {} }, by);
  planErasure(id, deletedAt);
  return true;
}

/** Part of a write: what is deleted is gone for good later. */
export function planErasure(id: string, deletedAt: string): void {
  const erasedAt = new Date(Date.parse(deletedAt) + DELETED_DAYS * 86_400_000).toISOString();
  schedule(eraseTicket, erasedAt, { id, deletedAt });
}

/** Part of a write. Answers whether it did anything. */
export function restoreTicket(id: string, by: Doer): boolean {
  if (!isDeleted(id)) return false;
  changeTicket(id, { deletedAt: null, deletedById: null });
  recordTicketEvent(id, { kind: 'restored', detail: {} }, by);
  return true;
}

function isDeleted(id: string): boolean {
  return get(sql`select 1 from tickets where id = ${id} and deletedAt is not null`) !== undefined;
}

/** Unless it was restored since, perhaps to be deleted again later. */
const eraseTicket = dueJob('erase-ticket', ({ id, deletedAt }: { id: string; deletedAt: string }) => {
  if (!get(sql`select 1 from tickets where id = ${id} and deletedAt = ${deletedAt}`)) return;
  tellOfEnd('ticket', { ticketId: id });
  dropCarriersIn(id);
  run(sql`delete from tickets where id = ${id}`);
});
