/*
 * Proposes a reminder on a ticket, sets it when the card is carried out and takes it away on undo.
 * `propose` fixes the time on the card, and the two later steps read it from there, so the
 * reminder removed is exactly the one added.
 */
import { sibboAction, undoForADay } from '#server/core/assistant.ts';
import { now } from '#server/core/clock.ts';
import { Refusal } from '#server/core/refusal.ts';
import { visibleTicket } from '../public/access.ts';
import { addReminder, removeReminder } from '../ticket/reminders.ts';

export const reminding = sibboAction('ticket.reminder', {
  can: 'ticket.work',
  propose: (member, { ticketId, at: chosen }) => {
    const { number, subject } = visibleTicket(ticketId, member);
    // In UTC, because `needFuture` compares times as text: 10:00+02:00 becomes 08:00Z.
    const at = new Date(chosen).toISOString();
    needFuture(at);
    return { card: { ticket: { id: ticketId, number, subject }, at }, seen: null };
  },
  carryOut: (member, { payload: { ticketId }, card: { at } }) => {
    visibleTicket(ticketId, member);
    needFuture(at);
    const isNew = addReminder(ticketId, member.membershipId, at);
    // One that was there already is not Sibbo's to take away.
    return { result: {}, ...(isNew && { undo: undoForADay(null) }) };
  },
  undo: (member, { payload: { ticketId }, card: { at } }) => {
    removeReminder(ticketId, member.membershipId, at);
    return {};
  },
});

/** The card may have waited for days. */
function needFuture(at: string): void {
  if (at <= now()) throw new Refusal(409, 'changed', 'That time has passed.');
}
