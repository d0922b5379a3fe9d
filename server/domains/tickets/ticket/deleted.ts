/** Deleted tickets lie in Deleted for a while, where anyone on the team can restore them. */

import { tellOfEnd } from '#server/core/areas.ts';
import { now } from '#server/core/clock.ts';
import { get, run, sql } from '#server/core/database.ts';
import { dueJob, schedule } from '#server/core/jobs.ts';
import { emit } from '#server/core/live-events.ts';
import { dropCarriers, dropCarriersIn } from '#server/domains/files/public/carriers.ts';
import { keepEmailsOf, trashEmailsOf } from '#server/domains/mail/public/deleted-tickets.ts';
import { DAY_MS } from '#shared/vocabulary/durations.ts';
import { DELETED_DAYS } from '#shared/vocabulary/tickets.ts';
import { summarizeMessages } from '../messages/messages.ts';
import { audienceOf } from '../public/access.ts';
import { changeTicket } from './changes.ts';
import { type Doer, recordTicketEvent } from './events.ts';

/** Part of a write. Answers whether it did anything. */
export function deleteTicket(id: string, by: Doer): boolean {
  if (isDeleted(id)) return false;
  const deletedAt = now();
  changeTicket(id, { deletedAt, deletedById: by.actorId ?? null });
  recordTicketEvent(id, { kind: 'deleted', detail: {} }, by);
  planErasure(id, deletedAt);
  trashEmailsOf(id, deletedAt);
  return true;
}

/** Part of a write: what is deleted is gone for good later. */
export function planErasure(id: string, deletedAt: string): void {
  const erasedAt = new Date(Date.parse(deletedAt) + DELETED_DAYS * DAY_MS).toISOString();
  schedule(eraseTicket, erasedAt, { id, deletedAt });
}

/** Part of a write. Answers whether it did anything. */
export function restoreTicket(id: string, by: Doer): boolean {
  if (!isDeleted(id)) return false;
  changeTicket(id, { deletedAt: null, deletedById: null });
  recordTicketEvent(id, { kind: 'restored', detail: {} }, by);
  keepEmailsOf(id);
  return true;
}

function isDeleted(id: string): boolean {
  return get(sql`select 1 from tickets where id = ${id} and deletedAt is not null`) !== undefined;
}

/** Unless it was restored since, perhaps to be deleted again later. */
const eraseTicket = dueJob('erase-ticket', ({ id, deletedAt }: { id: string; deletedAt: string }) => {
  if (get(sql`select 1 from tickets where id = ${id} and deletedAt = ${deletedAt}`)) eraseForGood(id);
});

function eraseForGood(id: string): void {
  const ticket = get<{ id: string; organizationId: string; mailboxId: string | null }>(
    sql`select id, organizationId, mailboxId from tickets where id = ${id}`,
  );
  if (!ticket) return;
  // Afterwards nobody knows any more who saw it.
  emit(audienceOf(ticket), { type: 'ticket', ticketId: id });
  tellOfEnd('ticket', { ticketId: id });
  dropCarriersIn(id);
  run(sql`delete from tickets where id = ${id}`);
}

/** Part of a write: erases one e-mail for good, and its ticket where there is nothing else on it. */
export function eraseEmail(messageId: string): void {
  const message = get<{ ticketId: string }>(sql`select ticketId from ticketMessages where id = ${messageId}`);
  if (!message) return;
  const { ticketId } = message;
  const others = sql`select 1 from ticketMessages where ticketId = ${ticketId} and id <> ${messageId}
      union all select 1 from ticketHolds where ticketId = ${ticketId}
      union all select 1 from ticketDrafts where ticketId = ${ticketId}
      union all select 1 from conversations where ticketId = ${ticketId} and lastSeq > 0`;
  if (!get(others)) {
    eraseForGood(ticketId);
    return;
  }
  dropCarriers([messageId]);
  run(sql`delete from ticketMessages where id = ${messageId}`);
  summarizeMessages(ticketId);
}
