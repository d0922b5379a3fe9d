import { now } from '#server/core/clock.ts';
import { all, sql } from '#server/core/database.ts';
import { dueJob, schedule } from '#server/core/jobs.ts';
import { assignTicket } from './edits.ts';

/** In one go, so that nobody waits for it. */
const AT_ONCE = 50;

/** Tickets that are still open go back to nobody when whoever has them does not see their mailbox any more. */
export const takeBackTickets = dueJob('take-back-tickets', ({ mailboxId }: { mailboxId: string }) => {
  const lost = all<{ id: string }>(
    sql`select tickets.id from tickets join mailboxes on mailboxes.id = mailboxId
        where mailboxId = ${mailboxId} and access = 'chosen' and assigneeId is not null
          and tickets.status in ('needs_reply', 'waiting')
          and not exists (select 1 from mailboxPeople
            where mailboxPeople.mailboxId = ${mailboxId} and membershipId = assigneeId)
        limit ${AT_ONCE}`,
  );
  for (const { id } of lost) assignTicket(id, null, { actorId: null });
  if (lost.length === AT_ONCE) schedule(takeBackTickets, now(), { mailboxId });
});
