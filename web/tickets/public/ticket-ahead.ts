/** For lists outside of the inbox whose rows open tickets, too: a ticket is there by the time it opens. */
import { prefetchTicket } from '../queries.ts';

const REST_MS = 80;
let resting: ReturnType<typeof setTimeout> | undefined;

/** Whoever stays on a row is about to open it; whoever moves across many is not. */
export function prefetchOnRest(ticketId: string): void {
  clearTimeout(resting);
  resting = setTimeout(() => prefetchTicket(ticketId), REST_MS);
}

/** The page itself. */
export const loadTicketPage = (): Promise<unknown> => import('../ticket/ticket-page.tsx');
