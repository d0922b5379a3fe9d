/*
 * Tells by toast what became of a sent reply, and takes back one that still waits. Without a hold
 * the reply has left, and the ticket's last message decides the words; with one it is either
 * scheduled or counting down. Undoing asks first, then applies the returned ticket, and only then
 * restores the words. When asking fails, the ticket is refreshed, and another try is offered
 * unless it is too late.
 */
import { createElement } from 'react';
import type { TicketHold } from '#shared/records/messages.ts';
import type { Ticket } from '#shared/records/tickets.ts';
import { reportProducts } from '#shared/vocabulary/products.ts';
import { SendingIn } from '#web/foundation/countdown.tsx';
import { dueTime } from '#web/foundation/format.ts';
import { notePlace } from '#web/foundation/note-place.ts';
import { momentHere } from '#web/foundation/server-clock.ts';
import { errorText } from '#web/foundation/ui/errors.ts';
import { useToast } from '#web/foundation/ui/toasts.tsx';
import { translate } from '#web/foundation/words.ts';
import { useRestoreFromElsewhere } from '../public/restore-reply.ts';
import { applyTicket, refreshTicket } from '../queries.ts';
import { askUndo, isTooLate, useUndoingStore } from './undoing.ts';
import type { Sent } from './use-sending.ts';

/** Tells what became of a reply that was sent. `onUndo`: what the toast itself offers while the reply waits. */
export function useSentToast(onUndo?: (hold: TicketHold) => void) {
  const toast = useToast();
  return (sent: Sent, hold: TicketHold | undefined) => {
    if (!hold) {
      const { words, hasFailed } = outcomeOf(sent);
      // No words, as for a chat reply sent with `waiting`, means no toast.
      if (words) toast(words, hasFailed ? 'error' : 'ok');
    } else if (hold.scheduled) {
      toast(translate('Scheduled for {when}', { when: dueTime(hold.sendAt) }));
    } else {
      const until = momentHere(hold.sendAt);
      if (onUndo) {
        const undo = { label: translate('Undo'), onClick: () => onUndo(hold) };
        // The failure toast in `useUndoSend` carries the same id, so both belong to one hold.
        toast(createElement(SendingIn, { email: hold.to, until }), 'ok', undo, hold.id);
      } else {
        toast(createElement(SendingIn, { email: hold.to, until, undoOnTicket: true }));
      }
    }
  };
}

/** Of a reply that has left already. */
function outcomeOf({ answer, then, recipients }: Sent): { words?: string; hasFailed?: boolean } {
  const { liveChat, product, messages } = answer;
  const last = messages.at(-1);
  // Comes before the chat check, so a failed delivery is told even where a reply would otherwise
  // pass in silence.
  if (last?.delivery === 'failed') return { words: translate('The email was not sent'), hasFailed: true };
  // In a chat one sees the message itself.
  if ((liveChat || product) && then === 'waiting') return {};
  // Asked before `liveChat`: a ticket that has both is told as sent to the app.
  if (product) return { words: translate('Sent to the {product} app', { product: reportProducts[product] }) };
  if (liveChat) return { words: translate('Sent in live chat') };
  if (last?.delivery === 'dev_outbox') return { words: translate('Reply saved (development: not sent)') };
  // The address on the message itself goes before the one chosen in the form.
  return { words: translate('Email sent to {email}', { email: last?.to[0] ?? recipients?.to ?? '' }) };
}

/** Takes a reply back that still waits. The words return to its ticket, wherever the person is by then. */
export function useUndoSend(ticketId: string): (hold: TicketHold) => void {
  const toast = useToast();
  const undoing = useUndoingStore(ticketId);
  const restore = useRestoreFromElsewhere();
  const giveBack = async (ticket: Ticket, hold: TicketHold, isStillHere: () => boolean) => {
    await applyTicket(ticket);
    await restore(ticket, hold, isStillHere);
  };
  return function undo(hold) {
    // Noted before asking, because the person may have moved on when the answer comes; `restore`
    // gets the check.
    const isStillHere = notePlace();
    // The failure handler is the second argument of `then`, so it hears of a failed `askUndo` and
    // not of an error in `giveBack`, when the reply has been taken back already.
    askUndo(undoing, ticketId, hold).then(
      (ticket) => giveBack(ticket, hold, isStillHere),
      (error: unknown) => {
        // Whether it still waits is seen on the ticket.
        refreshTicket(ticketId);
        if (isTooLate(error)) toast(translate('Too late: it was already sent'), 'error');
        else {
          const again = { label: translate('Undo'), onClick: () => undo(hold) };
          // Pressing it runs `undo` again with the same hold and notes the place afresh.
          toast(errorText(error), 'error', again, hold.id);
        }
      },
    );
  };
}
