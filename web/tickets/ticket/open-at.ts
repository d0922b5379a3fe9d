import { type RefObject, useEffectEvent, useLayoutEffect } from 'react';
import { useLocation } from 'react-router';
import type { TicketMessage } from '#shared/records/messages.ts';

const HANDS = ['wheel', 'pointerdown', 'keydown'] as const;

/** What the reply buttons take at the lower edge. */
const ROOM_FOR_REPLY_PX = 72;

/**
 * A ticket opens at the message that the address names, or at the newest, which has the focus: the answer is a few keys
 * away. Whatever arrives later leaves everyone where they are. Returns the message, by which the frame knows that the page
 * has its own place to open at.
 */
export function useOpenAt(
  conversation: RefObject<HTMLElement | null>,
  messages: readonly TicketMessage[],
): string | undefined {
  const { hash } = useLocation();
  const placeFor = (link: string) => {
    const named = messages.find(({ id }) => link === `#msg-${id}`)?.id;
    return named ?? (link === '' ? messages.at(-1)?.id : undefined);
  };
  const open = useEffectEvent((link: string) => {
    const section = conversation.current;
    const card = document.getElementById(`msg-${placeFor(link)}`);
    // Whoever gets their words back is writing already.
    if (!card || !section || section.contains(document.activeElement)) return undefined;
    const arrive = () => {
      if (link === '') window.scrollTo(0, 0);
      if (link !== '' || !isInView(card)) card.scrollIntoView?.({ block: 'start' });
    };
    arrive();
    card.focus({ preventScroll: true });
    // E-mails take their height a moment later. Whoever has begun to move about is left alone.
    const sizes = new ResizeObserver(arrive);
    sizes.observe(section);
    const leave = () => sizes.disconnect();
    for (const hand of HANDS) addEventListener(hand, leave, { once: true, passive: true });
    return () => {
      leave();
      for (const hand of HANDS) removeEventListener(hand, leave);
    };
  });
  useLayoutEffect(() => open(hash), [hash]);
  return placeFor(hash);
}

/** From the top of the page. The first message begins right there, however long it is. */
function isInView(card: HTMLElement): boolean {
  const isFirst = card.previousElementSibling?.tagName !== card.tagName;
  return isFirst || card.getBoundingClientRect().bottom < innerHeight - ROOM_FOR_REPLY_PX;
}
