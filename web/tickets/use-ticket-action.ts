import type { Ticket } from '#shared/records/tickets.ts';
import { useAction } from '#web/foundation/ui/use-action.ts';
import { applyTicket } from './queries.ts';

/** For buttons that change a ticket: the page shows what came of it, and a toast tells why it failed. */
export const useTicketAction = <Input = void>(
  send: (input: Input) => Promise<Ticket>,
  then?: (ticket: Ticket, input: Input) => void,
) =>
  useAction(send, async (ticket, input: Input) => {
    await applyTicket(ticket);
    then?.(ticket, input);
  });
