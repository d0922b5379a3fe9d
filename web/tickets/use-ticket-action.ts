import { useMutation } from '@tanstack/react-query';
import type { Ticket } from '#shared/records/tickets.ts';
import { ApiError } from '#web/foundation/api.ts';
import { useToast } from '#web/foundation/ui/toasts.tsx';
import { translate } from '#web/foundation/words.ts';
import { applyTicket } from './queries.ts';

/** For buttons that change a ticket: the page shows what came of it, and a toast tells why it failed. */
export function useTicketAction<Input = void>(
  send: (input: Input) => Promise<Ticket>,
  then?: (ticket: Ticket, input: Input) => void,
) {
  const toast = useToast();
  return useMutation({
    mutationFn: send,
    onSuccess: async (ticket, input) => {
      await applyTicket(ticket);
      then?.(ticket, input);
    },
    onError: (error) =>
      toast(error instanceof ApiError ? error.message : translate('That did not work. Try again.'), 'error'),
  });
}
