import { useQuery } from '@tanstack/react-query';
import type { TicketHead } from '#shared/records/tickets.ts';
import { ticketQuery } from '../queries.ts';

/** The client of the CRM whose ticket it is; nobody without a ticket. */
export function useTicketClient(ticketId: string | undefined): TicketHead['client'] {
  const { data } = useQuery({
    ...ticketQuery(ticketId ?? ''),
    refetchInterval: false,
    enabled: ticketId !== undefined,
  });
  return data?.client ?? null;
}
