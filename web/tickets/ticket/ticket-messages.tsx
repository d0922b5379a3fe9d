import { useEffect, useState } from 'react';
import { flushSync } from 'react-dom';
import type { TicketMessage } from '#shared/records/messages.ts';
import { TicketMessageCard } from '../messages/message-card.tsx';

/** No message is lower. */
const MESSAGE_PX = 80;
/** So few are there in a moment, also on slow computers. */
const AT_ONCE = 20;

type TicketMessagesProps = {
  messages: readonly TicketMessage[];
  ticketId: string;
  mayReply: boolean;
  /** The message at which the page opens. */
  opensAt: string | undefined;
};

/**
 * A long conversation shows the message at which it opens first, with as many around it as fill the screen, and the rest right
 * after it, a few at a time: whoever writes or scrolls meanwhile is not held up. Browsers hold in place what is on the screen
 * while something comes above; where they do not, all come at once.
 */
export function TicketMessages({ messages, ticketId, mayReply, opensAt }: TicketMessagesProps) {
  const [around, setAround] = useState(() =>
    CSS.supports('overflow-anchor', 'auto') ? Math.ceil(innerHeight / MESSAGE_PX) : Infinity,
  );
  const place = messages.findIndex(({ id }) => id === opensAt);
  const isWhole = around === Infinity;
  // What is there stays, also when another message is the newest by then, or somebody follows a link to one.
  if (!isWhole && (place === -1 || Math.max(place, messages.length - place) <= around)) setAround(Infinity);
  useEffect(() => {
    if (isWhole) return undefined;
    const timer = setTimeout(() => {
      const card = document.getElementById(`msg-${opensAt}`);
      holdInPlace(card, () => flushSync(() => setAround(around + AT_ONCE)));
    });
    return () => clearTimeout(timer);
  }, [isWhole, around, opensAt]);
  const drawn = isWhole ? messages : messages.slice(Math.max(0, place - around), place + around);
  return drawn.map((message) => (
    <TicketMessageCard key={message.id} message={message} ticketId={ticketId} mayReply={mayReply} />
  ));
}

/** Browsers let go of the page in a frame in which something around it changes, such as a banner that comes. */
function holdInPlace(card: HTMLElement | null, draw: () => void): void {
  const top = card?.getBoundingClientRect().top ?? 0;
  const scrolled = scrollY;
  draw();
  const moved = (card?.getBoundingClientRect().top ?? 0) - top;
  if (scrollY === scrolled) scrollBy({ top: moved, behavior: 'instant' });
}
