/** Sibbo's changes of tickets. What somebody changed since it looked, or since it was done, stays as they left it. */
import type { Member } from '#server/core/accounts.ts';
import { sibboAction, undoForADay } from '#server/core/assistant.ts';
import { now } from '#server/core/clock.ts';
import { all, get, sql, update } from '#server/core/database.ts';
import { notFound, Refusal } from '#server/core/refusal.ts';
import { namedMembers } from '#server/domains/people/public/members.ts';
import type { ActionCards, SkippedByAction } from '#shared/records/sibbo.ts';
import type { ActionPayload } from '#shared/rules/sibbo-actions.ts';
import type { Priority, TicketStatus } from '#shared/vocabulary/tickets.ts';
import { visibleTickets } from '../public/access.ts';
import { changeTicket, type TicketColumns } from '../ticket/changes.ts';
import {
  assignTicket,
  bringBack,
  needPossible,
  setCategory,
  setPriority,
  setStatus,
  whyNotWith,
} from '../ticket/edits.ts';
import { snoozeTicket } from '../ticket/snooze.ts';

/**
 * Carries one change to several tickets through three steps: `propose` makes the card that
 * somebody sees, `carryOut` writes, `undo` puts back. Each step reads the tickets anew with
 * `rowsOf`, so one that was deleted or is no longer visible to the member drops out. `carryOut`
 * keeps the rows as they were, each with the time it was done, and `undo` compares that time with
 * `changedAt` to leave later changes alone. A ticket that cannot be changed is reported with a
 * reason and does not hold up the others.
 */
const CHANGED_SINCE = 'Somebody has changed it since.';

/**
 * Also what `undo` gets back, so it has to hold every column that `putBack` restores.
 */
type Row = {
  id: string;
  number: number;
  subject: string;
  status: TicketStatus;
  priority: Priority;
  categoryId: string | null;
  assigneeId: string | null;
  waitingOn: TicketColumns['waitingOn'];
  waitingOnId: string | null;
  automatic: number;
  snoozedUntil: string | null;
  statusChosenAt: string | null;
  changedAt: string;
};
type Change = ActionPayload<'ticket.update'>['set'];
/** As they were, each with the time of what was done to it. */
type Before = { ticket: Row; doneAt: string }[];

/**
 * Answers in the order of `ids`: `key` is the place in the JSON array. An id that is unknown,
 * deleted or not visible has no row, and one given twice has two.
 */
const rowsOf = (member: Member, ids: readonly string[]): Row[] =>
  all<Row>(
    sql`select tickets.id, number, subject, status, priority, categoryId, assigneeId, waitingOn, waitingOnId, automatic,
          snoozedUntil, statusChosenAt, changedAt
        from json_each(${JSON.stringify(ids)}) cross join tickets on tickets.id = value
        where ${visibleTickets(member)} and deletedAt is null order by key`,
  );

export const changingTickets = sibboAction('ticket.update', {
  can: 'ticket.work',
  propose: (member, { ticketIds, set }) => {
    // The set keeps the first of each id: a, b, a becomes a, b.
    const tickets = rowsOf(member, [...new Set(ticketIds)]).map(({ id, number, subject }) => ({
      id,
      number,
      subject,
    }));
    // Tickets that are missing are left off the card without a word. Only when none remains is it
    // refused.
    if (tickets.length === 0) throw notFound('This ticket is not here any more.');
    return { card: { tickets, set: shownChange(member, set) }, seen: null };
  },
  carryOut: (member, { card, payload, since }) => {
    const by = { actorId: member.membershipId };
    const skipped: SkippedByAction[] = [];
    const before: Before = [];
    const tickets = new Map(rowsOf(member, payload.ticketIds).map((ticket) => [ticket.id, ticket]));
    // Goes by the card and not by the rows just read: a ticket that has gone since still has its
    // number here for the report.
    for (const { id, number } of card.tickets) {
      const ticket = tickets.get(id);
      // A text is why it was refused, `true` that nothing had to change, `false` that it was
      // changed. `whyNot` comes first, so that a refused ticket is not written to. `before.length
      // > 0` silences the assignments after the first ticket that changed.
      const reason = ticket
        ? whyNot(ticket, since, payload.set) || !changeOne(ticket, payload.set, by, before.length > 0)
        : 'This ticket is not here any more.';
      // `doneAt` is taken after the change, so the change's own `changedAt` does not count as a
      // later one in `undo`.
      if (reason) skipped.push({ id, number, reason: reason === true ? 'It was so already.' : reason });
      else if (ticket) before.push({ ticket, doneAt: now() });
    }
    const changed = before.map(({ ticket: { id, number, subject } }) => ({ id, number, subject }));
    return {
      result: { changed: changed.length, tickets: changed, skipped },
      undo: undoForADay(before),
    };
  },
  undo: (member, { payload: { set } }, before: Before) => {
    const by = { actorId: member.membershipId };
    const seen = new Map(
      rowsOf(
        member,
        before.map(({ ticket }) => ticket.id),
      ).map((ticket) => [ticket.id, ticket]),
    );
    const leftAlone = before.flatMap(({ ticket, doneAt }): SkippedByAction[] => {
      const { id, number } = ticket;
      const current = seen.get(id);
      if (!current) return [{ id, number, reason: 'This ticket is not here any more.' }];
      // Equal times count as our own change: only a `changedAt` after `doneAt` leaves the ticket
      // alone.
      if (current.changedAt > doneAt) return [{ id, number, reason: CHANGED_SINCE }];
      putBack(ticket, set, by);
      return [];
    });
    // If only some are left alone, the rest is put back and the answer names those that were not.
    if (leftAlone.length === before.length) throw new Refusal(409, 'changed', CHANGED_SINCE);
    return { leftAlone };
  },
});

/** With the names of now. Refuses what cannot be chosen. */
function shownChange(
  { organizationId }: Member,
  { priority, status, assigneeId, categoryId }: Change,
): ActionCards['ticket.update']['set'] {
  // No assignee to choose and one that is not found both end as null here, so the check below
  // looks at `assigneeId` too. `category` tells them apart by itself: null for none, undefined for
  // not found.
  const [assignee = null] = assigneeId ? namedMembers(organizationId, [assigneeId]) : [];
  const category = categoryId
    ? get<{ name: string }>(
        sql`select name from categories where id = ${categoryId} and organizationId = ${organizationId}`,
      )
    : null;
  if ((assigneeId && !assignee) || category === undefined) throw notFound();
  // Null for category or assignee means to take it away and has to show on the card. Undefined
  // means that the change leaves it alone.
  return {
    ...(priority && { priority }),
    ...(categoryId !== undefined && { category }),
    ...(assigneeId !== undefined && { assignee }),
    ...(status && { status }),
  };
}

/** Before anything is written. */
function whyNot({ id, changedAt }: Row, since: string, { assigneeId }: Change): string | null {
  if (changedAt > since) return CHANGED_SINCE;
  try {
    // The refusal becomes the reason for this one ticket. Any other error ends the whole action.
    if (assigneeId) needPossible(id, assigneeId, 'assigneeId');
    return null;
  } catch (error) {
    if (error instanceof Refusal) return error.message;
    throw error;
  }
}

type By = { actorId: string };

/** Answers whether it did anything. `others`: whoever gets it has just got others. */
function changeOne({ id }: Row, set: Change, by: By, others: boolean): boolean {
  const { priority, categoryId, assigneeId, status } = set;
  // An array, so that each part is carried out: joined with `||`, the first that did something
  // would keep the others from running. A new priority with the category it had already gives
  // true, false, false, false, and so counts as changed.
  const done = [
    priority !== undefined && setPriority(id, priority, by),
    categoryId !== undefined && setCategory(id, categoryId, by),
    assigneeId !== undefined && assignTicket(id, assigneeId, by, undefined, { silent: others }),
    status !== undefined && (status === 'needs_reply' ? bringBack(id, by) : setStatus(id, status, by)),
  ];
  return done.includes(true);
}

/**
 * Touches only what `set` had named. The order is that of `changeOne`, with the status last.
 */
function putBack(ticket: Row, set: Change, by: By): void {
  const { id, status, waitingOn, waitingOnId, automatic, snoozedUntil, statusChosenAt } = ticket;
  if (set.priority !== undefined) setPriority(id, ticket.priority, by);
  if (set.categoryId !== undefined) putInCategory(ticket, by);
  if (set.assigneeId !== undefined) {
    // By now they may have left, or lost its mailbox.
    const isPossible = ticket.assigneeId !== null && whyNotWith(id, ticket.assigneeId) === null;
    assignTicket(id, isPossible ? ticket.assigneeId : null, by, undefined, { silent: true });
  }
  if (set.status === undefined) return;
  // `member` with m1 gives `{ kind: 'member', membershipId: 'm1' }`, another kind stands alone.
  // With nothing to wait for, or a member without an id, `setStatus` gets undefined.
  const waits =
    waitingOn === 'member'
      ? waitingOnId && { kind: waitingOn, membershipId: waitingOnId }
      : waitingOn && { kind: waitingOn };
  // Before the update below, which has the last word on `statusChosenAt`.
  setStatus(id, status, by, waits || undefined);
  // What a colleague wants with a reply that waits counts as before.
  update('tickets', { statusChosenAt }, sql`id = ${id}`);
  // Only a change to `needs_reply` has its automatic mark and snooze restored. A snooze until 9:00
  // that is undone at 9:30 is over and stays off.
  if (set.status !== 'needs_reply') return;
  if (automatic) changeTicket(id, { automatic: true });
  if (snoozedUntil && snoozedUntil > now()) snoozeTicket(id, snoozedUntil, by);
}

/** It may be gone by now. */
function putInCategory({ id, categoryId }: Row, by: By): void {
  // A ticket that had no category finds nothing here either, as nothing equals null in SQL, and
  // gets null again.
  const isThere = get(sql`select 1 from categories where id = ${categoryId}`);
  setCategory(id, isThere ? categoryId : null, by);
}
