/** Reminders of a ticket: each tells only the person who set it. They stay until that person removes them. */
import { randomUUID } from 'node:crypto';
import { all, get, insert, run, sql } from '#server/core/database.ts';
import { dueJob, schedule } from '#server/core/jobs.ts';
import { notify } from '#server/core/notify.ts';
import { recordOf } from '#server/core/records.ts';
import type { TicketReminder } from '#shared/records/tickets.ts';
import { audienceOf } from '../public/access.ts';
import { tellOfTicket } from './changes.ts';

export const ownReminder = recordOf(
  sql`ticketReminders`,
  ({ membershipId }, { ticket }) => sql`ticketId = ${ticket} and membershipId = ${membershipId}`,
  'This reminder is not here any more.',
);

export const remindersOf = (ticketId: string, membershipId: string): TicketReminder[] =>
  all(
    sql`select id, at from ticketReminders where ticketId = ${ticketId} and membershipId = ${membershipId} order by at`,
  );

/** Part of a write. Answers false where there is one for that time already. */
export function addReminder(ticketId: string, membershipId: string, time: string): boolean {
  const at = new Date(time).toISOString();
  const ticket = get<{ organizationId: string }>(
    sql`select organizationId from tickets where id = ${ticketId}`,
  );
  if (!ticket || remindersOf(ticketId, membershipId).some((known) => known.at === at)) return false;
  const id = randomUUID();
  insert('ticketReminders', { id, ticketId, membershipId, ...ticket, at });
  schedule(reminderIsDue, at, { id });
  tellOfTicket(ticketId);
  return true;
}

/** Part of a write: the person's reminder of that time. Answers whether there was one. */
export function removeReminder(ticketId: string, membershipId: string, time: string): boolean {
  const at = new Date(time).toISOString();
  const removed = run(
    sql`delete from ticketReminders where ticketId = ${ticketId} and membershipId = ${membershipId} and at = ${at}`,
  );
  if (removed) tellOfTicket(ticketId);
  return removed > 0;
}

type Due = { ticketId: string; membershipId: string; organizationId: string; mailboxId: string | null };

const reminderIsDue = dueJob('ticket-reminder', ({ id }: { id: string }) => {
  const due = get<Due>(
    sql`select ticketId, membershipId, tickets.organizationId, mailboxId
        from ticketReminders join tickets on tickets.id = ticketId
        where ticketReminders.id = ${id} and deletedAt is null`,
  );
  if (!due) return;
  const { ticketId, membershipId, organizationId } = due;
  // Since then they may have lost the mailbox.
  const audience = audienceOf({ ...due, id: ticketId });
  if ('membershipIds' in audience && !audience.membershipIds.includes(membershipId)) return;
  notify({ organizationId, ticketId, to: { reminder: [membershipId] } });
});
