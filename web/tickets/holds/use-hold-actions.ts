import { useMutation } from '@tanstack/react-query';
import type { TicketHold } from '#shared/records/messages.ts';
import type { Ticket } from '#shared/records/tickets.ts';
import { ApiError } from '#web/foundation/api.ts';
import { dueTime } from '#web/foundation/format.ts';
import { useToast } from '#web/foundation/ui/toasts.tsx';
import { translate } from '#web/foundation/words.ts';
import { moveHold, refreshTicket, sendHold } from '../queries.ts';
import { askUndo, undoneText, useUndoingStore } from '../reply/undoing.ts';

export type HoldProps = {
  hold: TicketHold;
  ticketId: string;
  /** Takes in what became of the ticket. */
  onDone: (ticket: Ticket) => Promise<void>;
  /** Gives the words back to whoever stopped them. Those of a draft return by themselves, and its files with this. */
  onRestore: (hold: TicketHold) => void;
};

/** What people can do with a reply that waits. Its time goes on meanwhile, and colleagues can do the same. */
export function useHoldActions({ hold, ticketId, onDone, onRestore }: HoldProps) {
  const { id, to } = hold;
  const undoingStore = useUndoingStore(ticketId);
  const toast = useToast();
  /** Takes the place of the toast that offered to undo it. */
  const tell = (text: string, kind?: 'ok' | 'error') => toast(text, kind, undefined, id);
  const onError = (error: Error) => {
    refreshTicket(ticketId);
    if (hasGone(error)) tell(error.message, 'error');
  };
  return {
    undoing: useMutation({
      mutationFn: () => askUndo(undoingStore, ticketId, hold),
      onSuccess: async (ticket) => {
        await onDone(ticket);
        onRestore(hold);
        tell(undoneText(hold));
      },
      onError,
    }),
    sending: useMutation({
      mutationFn: () => sendHold(ticketId, id),
      onSuccess: async (ticket) => {
        await onDone(ticket);
        const delivery = ticket.messages.at(-1)?.delivery;
        if (delivery === 'failed') tell(translate('The email was not sent'), 'error');
        else if (delivery === 'dev_outbox') tell(translate('Reply saved (development: not sent)'));
        else tell(translate('Email sent to {email}', { email: to }));
      },
      onError,
    }),
    moving: useMutation({
      mutationFn: (sendAt: string) => moveHold(ticketId, id, sendAt),
      onSuccess: async (ticket, sendAt) => {
        await onDone(ticket);
        toast(translate('Scheduled for {when}', { when: dueTime(sendAt) }));
      },
    }),
  };
}

/** The card is about to go too, so it cannot tell. */
export const hasGone = (error: unknown): boolean => error instanceof ApiError && error.status === 409;
