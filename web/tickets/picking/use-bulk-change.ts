/*
 * Sends one bulk change for the given tickets and reports the outcome in a toast. The server's
 * answer separates changed from skipped tickets, and both the wording and the way back are built
 * from that. Undoing posts the requests from `change.undo` outside the mutation, so it does not
 * set its pending state.
 */
import { useMutation } from '@tanstack/react-query';
import type { TicketListItem } from '#shared/records/tickets.ts';
import { useToast } from '#web/foundation/ui/toasts.tsx';
import { useFailureToast } from '#web/foundation/ui/use-action.ts';
import { translate, translateSaid } from '#web/foundation/words.ts';
import { postTicketBulk } from '../public/bulk.ts';
import { type BulkChange, ticketCountPhrase } from './bulk-actions.ts';
import { refreshTickets } from './queries.ts';

type Run = { change: BulkChange; tickets: readonly TicketListItem[] };

/** Changes the tickets together. The toast that tells of it also takes it back. */
export function useBulkChange(onDone: () => void) {
  const toast = useToast();
  const tellFailure = useFailureToast();
  // Shared by the change and its undo, so either failure is told and the tickets are fetched
  // afresh.
  const onError = (error: unknown) => {
    tellFailure(error);
    refreshTickets();
  };
  return useMutation({
    mutationFn: ({ change, tickets }: Run) =>
      postTicketBulk([{ ids: tickets.map(({ id }) => id), action: change.action }]),
    onError,
    onSuccess: ({ changed, skipped }, { change, tickets }) => {
      onDone();
      // The count covers all skipped tickets, but only the first one's reason is told.
      const [first] = skipped;
      const left =
        first &&
        translate('{tickets} left as they were: {reason}', {
          tickets: ticketCountPhrase(skipped.length),
          reason: translateSaid(first.reason),
        });
      const told = [change.told(ticketCountPhrase(changed)), left].filter(Boolean).join(' ');
      // What a colleague did to the others meanwhile stays.
      const back = change.undo(tickets.filter(({ id }) => !skipped.some((one) => one.id === id)));
      // No undo is offered when nothing changed, or when there is nothing to go back to, as with
      // tickets that were all done before being marked done. Of three picked with one skipped, two
      // are changed and the undo covers those two.
      if (changed === 0 || back.length === 0) {
        toast(told, changed > 0 ? 'ok' : 'error');
        return;
      }
      const undo = () =>
        void postTicketBulk(back).then(
          () => toast(translate('{tickets} put back', { tickets: ticketCountPhrase(changed) })),
          onError,
        );
      toast(told, 'ok', { label: translate('Undo'), onClick: undo });
    },
  });
}
