/** Tickets of people who leave the team, or may only read: they stand with nobody, where everyone sees them, until somebody takes them. */
import { now } from '#server/core/clock.ts';
import { all, anyOf, sql } from '#server/core/database.ts';
import type { HandOver, LeftWork } from '#server/core/domain.ts';
import { dueJob, schedule } from '#server/core/jobs.ts';
import { takersAmong } from '#server/domains/mail/public/assignment.ts';
import { membersWho } from '#server/domains/people/public/members.ts';
import { assignTicket, setStatus } from './edits.ts';

/** So many at once. What is left of thousands follows right after, so that nobody else waits for it. */
const AT_ONCE = 200;
/** Whoever gets two hundred hears of the first few. */
const MOST_TOLD = 5;

const isOpen = sql`tickets.status in ('needs_reply', 'waiting')`;

export const leftTickets: LeftWork = {
  leave: (membershipId) => {
    const theirs = openTicketsOf(membershipId);
    freeTickets(membershipId, theirs);
    return theirs;
  },
  waits: sql`exists (select 1 from tickets
      where tickets.id = recordId and ${isOpen} and deletedAt is null
        and (assigneeId is null or assigneeId = leftWork.membershipId))`,
  handOver: (ticketIds, over) => {
    const free = freeAmong(ticketIds, over);
    for (const [place, id] of free.slice(0, AT_ONCE).entries()) give(id, over, place >= MOST_TOLD);
    const { leaverId, successorId, by } = over;
    for (let place = AT_ONCE; place < free.length; place += AT_ONCE) {
      const some = { ticketIds: free.slice(place, place + AT_ONCE), leaverId, successorId };
      schedule(giveMore, now(), { ...some, byId: by.membershipId });
    }
    return free;
  },
};

function openTicketsOf(membershipId: string): string[] {
  // The views that hold open tickets: they lead past all that are done.
  const rows = all<{ id: string }>(
    sql`select id from tickets
        where organizationId = (select organizationId from memberships where id = ${membershipId})
          and not exists (select 1 from members where id = ${membershipId} and ${membersWho('ticket.work')})
          and inboxView in ('needs_reply', 'waiting', 'snoozed', 'automatic', 'deleted')
          and assigneeId = ${membershipId} and ${isOpen}`,
  );
  return rows.map(({ id }) => id);
}

function freeTickets(membershipId: string, theirs: readonly string[]): void {
  for (const id of theirs.slice(0, AT_ONCE)) assignTicket(id, null, {});
  if (theirs.length > AT_ONCE) schedule(freeMore, now(), { membershipId });
}

/** Part of the write in which somebody may not work with tickets any more. */
export const freeTicketsOf = (membershipId: string): void =>
  freeTickets(membershipId, openTicketsOf(membershipId));

/** Part of a write: nobody is left to do what these tickets waited for. */
export function stopWaitingOn(membershipId: string): void {
  const waiting = all<{ id: string }>(
    sql`select id from tickets
        where organizationId = (select organizationId from memberships where id = ${membershipId})
          and waitingOn = 'member' and waitingOnId = ${membershipId} and status = 'waiting'`,
  );
  for (const { id } of waiting) setStatus(id, 'needs_reply', {});
}

/** Nothing for somebody who has come back meanwhile. */
const freeMore = dueJob('free-left-tickets', ({ membershipId }: { membershipId: string }) =>
  freeTicketsOf(membershipId),
);

type Seat = Pick<HandOver, 'leaverId' | 'successorId'>;

/** Those that nobody has taken, and that the successor can work with. */
function freeAmong(ticketIds: readonly string[], { leaverId, successorId }: Seat): string[] {
  const free = all<{ id: string; mailboxId: string | null }>(
    sql`select id, mailboxId from tickets
        where id in ${anyOf(ticketIds)} and ${isOpen} and deletedAt is null
          and (assigneeId is null or assigneeId = ${leaverId})
        order by lastMessageAt`,
  );
  const mailboxes = new Set(free.map(({ mailboxId }) => mailboxId));
  const open = new Set([...mailboxes].filter((id) => takersAmong(id, [successorId]).length > 0));
  return free.flatMap(({ id, mailboxId }) => (open.has(mailboxId) ? [id] : []));
}

type More = Seat & { ticketIds: readonly string[]; byId: string };

const giveMore = dueJob('give-left-tickets', ({ ticketIds, byId, ...seat }: More) => {
  for (const id of freeAmong(ticketIds, seat)) give(id, { ...seat, by: { membershipId: byId } }, true);
});

const give = (
  id: string,
  { successorId, by }: Seat & { by: Pick<HandOver['by'], 'membershipId'> },
  untold: boolean,
) => assignTicket(id, successorId, { actorId: by.membershipId }, undefined, { untold });
