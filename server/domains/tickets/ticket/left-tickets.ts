/** Tickets of people who leave the team: they stand with nobody, where everyone sees them, until somebody takes them. */
import { all, anyOf, sql } from '#server/core/database.ts';
import type { LeftWork } from '#server/core/domain.ts';
import { takersAmong } from '#server/domains/mail/public/assignment.ts';
import { assignTicket } from './edits.ts';

/** Whoever gets two hundred hears of the first few. */
const MOST_TOLD = 5;

const isOpen = sql`tickets.status in ('needs_reply', 'waiting')`;

export const leftTickets: LeftWork = {
  leave: (membershipId) => {
    // The views that hold open tickets: they lead past all that are done.
    const theirs = all<{ id: string }>(
      sql`select id from tickets
          where organizationId = (select organizationId from memberships where memberships.id = ${membershipId})
            and inboxView in ('needs_reply', 'waiting', 'snoozed', 'automatic', 'deleted')
            and assigneeId = ${membershipId} and ${isOpen}`,
    ).map(({ id }) => id);
    for (const id of theirs) assignTicket(id, null, {});
    return theirs;
  },
  waits: sql`exists (select 1 from tickets
      where tickets.id = recordId and ${isOpen} and assigneeId is null and deletedAt is null)`,
  handOver: (ticketIds, { successorId, by }) => {
    const free = all<{ id: string; mailboxId: string | null }>(
      sql`select id, mailboxId from tickets where id in ${anyOf(ticketIds)} and ${isOpen} and assigneeId is null and deletedAt is null
          order by lastMessageAt`,
    );
    const closed = new Set(
      [...new Set(free.map(({ mailboxId }) => mailboxId))].filter(
        (mailboxId) => takersAmong(mailboxId, [successorId]).length === 0,
      ),
    );
    const possible = free.filter(({ mailboxId }) => !closed.has(mailboxId));
    for (const [place, { id }] of possible.entries()) {
      assignTicket(id, successorId, { actorId: by.membershipId }, undefined, { untold: place >= MOST_TOLD });
    }
    return possible.map(({ id }) => id);
  },
};
