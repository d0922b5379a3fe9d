import { useEffect, useRef, useState } from 'react';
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
  const cards = useFocusOnSent(ticket);
  return (
    <div ref={cards} style={{ display: 'contents' }}>
      {holds.map((hold) => (
        <HoldCard key={hold.id} hold={hold} ticketId={ticket.id} onDone={applyTicket} onRestore={restore} />
      ))}
    </div>
  );
}

/** Whoever was on the card of a reply goes on with the message that it became. Answers the ref of what the cards stand in. */
function useFocusOnSent({ messages }: Ticket) {
  const cards = useRef<HTMLDivElement>(null);
  const used = useRef<Element>(null);
  useEffect(() => {
    const note = ({ target }: FocusEvent) => {
      used.current = target as Element;
    };
    const place = cards.current;
    place?.addEventListener('focusin', note);
    return () => place?.removeEventListener('focusin', note);
  }, []);
  useEffect(() => {
    if (!used.current || used.current.isConnected) return;
    used.current = null;
    if (document.activeElement !== document.body) return;
    document.getElementById(`msg-${messages.at(-1)?.id}`)?.focus({ preventScroll: true });
  });
  return cards;
}
