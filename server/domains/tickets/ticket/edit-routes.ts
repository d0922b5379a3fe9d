/** What people change on a ticket's own page. Every change answers the whole ticket. */
import type { Member } from '#server/core/accounts.ts';
import { write } from '#server/core/database.ts';
import { Refusal } from '#server/core/refusal.ts';
import { route } from '#server/core/routes.ts';
import { type TicketChange, ticketChangeRule } from '#shared/rules/tickets.ts';
import { hasWrittenAfter, seenRow } from '../messages/messages.ts';
import { visibleTicket } from '../public/access.ts';
import { changeTicket } from './changes.ts';
import { deleteTicket, restoreTicket } from './deleted.ts';
import {
  assignTicket,
  bringBack,
  needPossible,
  needUnassigned,
  setCategory,
  setPriority,
  setStatus,
} from './edits.ts';
import type { Doer } from './events.ts';
import { ticketFor } from './ticket.ts';

/**
 * The role and the sight of the ticket are separate conditions: a reader without the right gets
 * 403, a colleague who does not see the ticket 404.
 */
const onTicket = { can: 'ticket.work', sees: { ticket: visibleTicket } } as const;

export const editRoutes = [
  route(
    'PATCH',
    '/tickets/:ticket',
    { ...onTicket, key: 'write', body: ticketChangeRule },
    ({ member, ticket, body }) => changed(member, ticket.id, (by) => change(ticket.id, body, by)),
  ),
  route('DELETE', '/tickets/:ticket', onTicket, ({ member, ticket }) =>
    changed(member, ticket.id, (by) => deleteTicket(ticket.id, by)),
  ),
  route('POST', '/tickets/:ticket/restore', onTicket, ({ member, ticket }) =>
    changed(member, ticket.id, (by) => restoreTicket(ticket.id, by)),
  ),
];

/** Does the work, and answers what became of the ticket. */
export function changed(member: Member, id: string, work: (by: Doer) => void) {
  // The ticket is read inside the same write, after the work, so the answer holds the change. Work
  // that changed nothing is answered the same way.
  return write(() => {
    work({ actorId: member.membershipId });
    return ticketFor(member, id);
  });
}

/**
 * The people named and the customer's latest message are checked before the first edit.
 */
function change(id: string, body: TicketChange, by: Doer): void {
  const { status, waitingOn, ifUnassigned, newestMessageId, ...fields } = body;
  const { assigneeMembershipId: assigneeId, categoryId, priority, subject, ...others } = fields;
  // A field that people may send, and that nothing below changes, does not compile.
  others satisfies Record<string, never>;
  if (waitingOn?.kind === 'member') needPossible(id, waitingOn.membershipId, 'waitingOn');
  if (assigneeId) needPossible(id, assigneeId, 'assigneeMembershipId');
  // `waitingOn` alone counts as putting away, since it makes the ticket `waiting` below. A change
  // of priority alone is not held back by a new message.
  const isPutAway = status === 'done' || status === 'waiting' || (!status && waitingOn);
  if (isPutAway && hasWrittenAfter(id, seenRow(id, newestMessageId))) {
    throw new Refusal(409, 'changed', 'The customer has just written again. Read it first.');
  }
  if (ifUnassigned) needUnassigned(id, assigneeId);
  // `setStatus` would not do here: `bringBack` also ends a snooze and clears `automatic`, even if
  // the status is right already.
  if (status === 'needs_reply') bringBack(id, by);
  else if (status ?? waitingOn) setStatus(id, status ?? 'waiting', by, waitingOn);
  // Null takes the assignee off, undefined leaves them. This follows the status because reopening
  // may itself take the ticket from somebody.
  if (assigneeId !== undefined) assignTicket(id, assigneeId, by);
  if (categoryId !== undefined) setCategory(id, categoryId, by);
  if (priority) setPriority(id, priority, by);
  // A new subject leaves no line in the history.
  if (subject) changeTicket(id, { subject });
}
