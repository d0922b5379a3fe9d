import type { Ticket } from '#shared/records/tickets.ts';
import { applyTicket } from '../queries.ts';
import { useRestoreReply } from '../reply/reply-area.tsx';
import { HoldCard } from './hold-card.tsx';

/** The ticket's replies that wait to be sent, the first to go first. */
export function SendHolds({ ticket }: { ticket: Ticket }) {
  const restore = useRestoreReply(ticket);
  return ticket.holds.map((hold) => (
    <HoldCard key={hold.id} hold={hold} ticketId={ticket.id} onDone={applyTicket} onRestore={restore} />
  ));
}
