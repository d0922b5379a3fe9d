import type { TicketHold } from '#shared/records/messages.ts';
import type { Ticket } from '#shared/records/tickets.ts';
import { applyTicket } from '../queries.ts';
import { HoldCard } from './hold-card.tsx';

type SendHoldsProps = { ticket: Ticket; onRestore: (hold: TicketHold) => void };

/** The ticket's replies that wait to be sent, the first to go first. */
export function SendHolds({ ticket: { id, holds }, onRestore }: SendHoldsProps) {
  return holds.map((hold) => (
    <HoldCard key={hold.id} hold={hold} ticketId={id} onDone={applyTicket} onRestore={onRestore} />
  ));
}
