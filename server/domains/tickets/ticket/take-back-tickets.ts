import { now } from '#server/core/clock.ts';
import { all, type Sql, sql } from '#server/core/database.ts';
import { dueJob, schedule } from '#server/core/jobs.ts';
import { assignTicket, setStatus } from './edits.ts';

/** In one go, so that nobody waits for it. */
const AT_ONCE = 50;

/**
 * Tickets that are still open go back to nobody when whoever has them does not see their mailbox any more. Those that waited on
 * such a person need a reply again.
 */
export const takeBackTickets = dueJob('take-back-tickets', ({ mailboxId }: { mailboxId: string }) => {
  const hasLost = (person: Sql) => sql`${person} is not null
      and not exists (select 1 from mailboxPeople
        where mailboxPeople.mailboxId = ${mailboxId} and membershipId = ${person})`;
  const lost = all<{ id: string; isWithThem: number; waitsOnThem: number }>(
    sql`select tickets.id, ${hasLost(sql`assigneeId`)} as isWithThem,
          tickets.status = 'waiting' and ${hasLost(sql`waitingOnId`)} as waitsOnThem
        from tickets join mailboxes on mailboxes.id = mailboxId
        where mailboxId = ${mailboxId} and access = 'chosen' and tickets.status in ('needs_reply', 'waiting')
          and (isWithThem or waitsOnThem)
        limit ${AT_ONCE}`,
  );
  for (const { id, isWithThem, waitsOnThem } of lost) {
    if (isWithThem) assignTicket(id, null, { actorId: null });
    if (waitsOnThem) setStatus(id, 'needs_reply', {});
  }
  if (lost.length === AT_ONCE) schedule(takeBackTickets, now(), { mailboxId });
});
