/** Changes many tickets in one step, each as its own page would. Those that cannot be changed stay as they were. */

import type { Member } from '#server/core/accounts.ts';
import { fromNow, now } from '#server/core/clock.ts';
import { get, insert, run, sql, write } from '#server/core/database.ts';
import { Refusal } from '#server/core/refusal.ts';
import type { TicketBulkResult } from '#shared/records/tickets.ts';
import type { TicketBulkRequest } from '#shared/rules/tickets.ts';
import { DAY_MS } from '#shared/vocabulary/durations.ts';
import { type BulkAction, TICKET_STATUSES, type TicketStatus } from '#shared/vocabulary/tickets.ts';
import { visibleTickets } from '../public/access.ts';
import { changeTicket } from '../ticket/changes.ts';
import { deleteTicket, restoreTicket } from '../ticket/deleted.ts';
import {
  assignTicket,
  bringBack,
  needPossible,
  setCategory,
  setPriority,
  setStatus,
} from '../ticket/edits.ts';
import type { Doer } from '../ticket/events.ts';
import { addReminder, removeReminder } from '../ticket/reminders.ts';
import { needSnoozable, snoozeTicket, wakeTicket } from '../ticket/snooze.ts';

type Ticket = {
  id: string;
  number: number;
  status: TicketStatus;
  inboxView: string;
  snoozedUntil: string | null;
  changedAt: string;
};

/** Each answers whether it did anything. The request's rule has seen to it that what an action needs is there. */
const ACTIONS: Record<BulkAction, (ticket: Ticket, request: TicketBulkRequest, by: Doer) => boolean> = {
  done: ({ id }, _, by) => setStatus(id, 'done', by),
  waiting: ({ id }, _, by) => setStatus(id, 'waiting', by),
  needs_reply: ({ id }, _, by) => bringBack(id, by),
  spam: ({ id }, _, by) => setStatus(id, 'spam', by),
  assign: ({ id }, { assigneeMembershipId = '' }, by) => {
    needPossible(id, assigneeMembershipId, 'assigneeMembershipId');
    return assignTicket(id, assigneeMembershipId, by);
  },
  unassign: ({ id }, _, by) => assignTicket(id, null, by),
  category: ({ id }, { categoryId = null }, by) => setCategory(id, categoryId, by),
  priority: ({ id }, { priority = 'normal' }, by) => setPriority(id, priority, by),
  delete: ({ id }, _, by) => deleteTicket(id, by),
  restore: ({ id }, _, by) => restoreTicket(id, by),
  // Snoozing without a time wakes the ticket. Whether that did anything is told by the row read
  // beforehand: with snoozedUntil null the answer is false, and the ticket ends up among the
  // skipped.
  snooze: ({ id, snoozedUntil }, { until = null }, by) => {
    if (until === null) {
      wakeTicket(id, undefined, by);
      return snoozedUntil !== null;
    }
    needSnoozable(id);
    snoozeTicket(id, until, by);
    return true;
  },
  // Only the person's own.
  remind: ({ id }, { at = '' }, { actorId }) => addReminder(id, actorId ?? '', at),
  unremind: ({ id }, { at = '' }, { actorId }) => removeReminder(id, actorId ?? '', at),
};

const CHANGED_SINCE = 'Somebody has changed it since.';

/** Takes another status back: everything else about the ticket is as it was. */
function putBack({ id, status }: Ticket, request: TicketBulkRequest, by: Doer): boolean {
  const { action, putBack: waited, automatic = false, versions } = request;
  // A ticket that is not done is put back only if the request names a version for it, which
  // whyLeftAlone has by then compared with changedAt. One that is waiting and has no version is
  // refused, and the refusal's text becomes its reason.
  if (status !== 'done' && !versions?.[id]) throw new Refusal(422, 'left_alone', CHANGED_SINCE);
  const to = TICKET_STATUSES.find((one) => one === action);
  if (automatic) changeTicket(id, { automatic });
  // setStatus has to stand first: with automatic in front of it, the status would stay unset. When
  // automatic is true the answer is true even if the status was right already.
  return (to !== undefined && setStatus(id, to, by, waited?.[id] ?? undefined)) || automatic;
}

/** Pages ask again within minutes. */
const ANSWERS_KEPT_MS = DAY_MS;

/**
 * With a clientKey, the first answer is kept for the membership, and the same request sent again
 * gets it without changing anything more. With settle, a key that has no answer yet is closed as
 * not done: should the request itself arrive afterwards, it finds that answer and leaves the
 * tickets alone.
 */
export function changeMany(member: Member, request: TicketBulkRequest): TicketBulkResult {
  const { clientKey, ids, settle } = request;
  const { membershipId } = member;
  if (!clientKey) return changeEach(member, request);
  return write(() => {
    const known = get<{ answer: string }>(
      sql`select answer from bulkAnswers where membershipId = ${membershipId} and clientKey = ${clientKey}`,
    );
    if (known) return JSON.parse(known.answer) as TicketBulkResult;
    const notDone = () => ({
      changed: 0,
      skipped: ids.map((id) => ({ id, number: 0, reason: 'This was not done.' })),
      at: now(),
    });
    const answer = settle ? notDone() : changeEach(member, request);
    // Clears the old answers of everybody, not of this person alone. Once a key's answer is gone,
    // a request that repeats the key runs anew.
    run(sql`delete from bulkAnswers where at < ${fromNow(-ANSWERS_KEPT_MS)}`);
    insert('bulkAnswers', { membershipId, clientKey, at: now(), answer: JSON.stringify(answer) });
    return answer;
  });
}

function changeEach(member: Member, request: TicketBulkRequest): TicketBulkResult {
  return write(() => {
    const skipped: TicketBulkResult['skipped'] = [];
    // An id given twice has to count once, or its second turn could be skipped as unchanged and
    // upset the sum below. For the ids a, a and b with b refused, the size is 2 and changed is 2 -
    // 1 = 1.
    const ids = new Set(request.ids);
    for (const id of ids) {
      const ticket = get<Ticket>(
        sql`select id, number, status, inboxView, snoozedUntil, changedAt from tickets
            where id = ${id} and ${visibleTickets(member)}`,
      );
      // A ticket that does not exist and one that the person may not see get the same reason.
      const reason = ticket ? whyLeftAlone(ticket, member, request) : 'This ticket is not here any more.';
      if (reason) skipped.push({ id, number: ticket?.number ?? 0, reason });
    }
    return { changed: ids.size - skipped.length, skipped, at: now() };
  });
}

/** Changes the ticket, or tells why not. */
function whyLeftAlone(ticket: Ticket, member: Member, request: TicketBulkRequest): string | null {
  const seen = request.versions?.[ticket.id];
  // Without a version nothing is compared. An equal time passes; a ticket changed at 10:05 and
  // seen as of 10:00 is left alone.
  if (seen && Date.parse(ticket.changedAt) > Date.parse(seen)) return CHANGED_SINCE;
  try {
    const change = request.putBack ? putBack : ACTIONS[request.action];
    const isChanged = change(ticket, request, { actorId: member.membershipId });
    return isChanged ? null : 'It was so already.';
  } catch (error) {
    // Refusals come before anything is written.
    if (error instanceof Refusal) return error.message;
    // Anything but a refusal ends the whole run, and the tickets after this one are not tried.
    throw error;
  }
}
