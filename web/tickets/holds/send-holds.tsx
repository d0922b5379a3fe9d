import { useEffect, useState } from 'react';
import type { Ticket } from '#shared/records/tickets.ts';
import { HoldCard, holdElementId } from '../public/hold-card.tsx';
import { useRestoreReply } from '../public/restore-reply.ts';
import { applyTicket } from '../queries.ts';

/** The ticket's replies that wait to be sent, the first to go first. */
export function SendHolds({ ticket }: { ticket: Ticket }) {
  const restore = useRestoreReply(ticket);
  const { holds } = ticket;
  const [atFirst] = useState(holds);
  const newest = holds.findLast(({ id, mine }) => mine && !atFirst.some((one) => one.id === id))?.id;
  useEffect(() => {
    // Whoever has just sent it sees that it waits.
    if (newest) document.getElementById(holdElementId(newest))?.scrollIntoView?.({ block: 'nearest' });
  }, [newest]);
  return holds.map((hold) => (
    <HoldCard key={hold.id} hold={hold} ticketId={ticket.id} onDone={applyTicket} onRestore={restore} />
  ));
}
