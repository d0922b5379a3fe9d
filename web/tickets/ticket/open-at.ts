import { type RefObject, useEffectEvent, useLayoutEffect, useRef, useState } from 'react';
import { useLocation } from 'react-router';
import type { TicketMessage } from '#shared/records/messages.ts';

const HANDS = ['wheel', 'pointerdown', 'keydown'] as const;

/** What the reply buttons take at the lower edge. */
const ROOM_FOR_REPLY_PX = 72;

/**
 * A ticket opens at the message that the address names, or at the newest, which has the focus: the answer is a few keys
 * away. A ticket that was seen before is there at once and may lack the newest: the place is chosen again when it has been
 * read, unless the person has begun to move about. Whatever arrives later leaves everyone where they are. Returns the
 * message, by which the frame knows that the page has its own place to open at.
 */
export function useOpenAt(
  conversation: RefObject<HTMLElement | null>,
  messages: readonly TicketMessage[],
  isLoading: boolean,
): string | undefined {
  const { hash } = useLocation();
  const [isFresh, setFresh] = useState(!isLoading);
  if (!isLoading && !isFresh) setFresh(true);
  const hasMoved = useRef(false);
  const opened = useRef<{ link: string; card: HTMLElement | null }>(null);
  const placeFor = (link: string) => {
    const named = messages.find(({ id }) => link === `#msg-${id}`)?.id;
    return named ?? (link === '' ? messages.at(-1)?.id : undefined);
  };
  const open = useEffectEvent((link: string, isFinal: boolean) => {
    const section = conversation.current;
    const card = document.getElementById(`msg-${placeFor(link)}`);
    const before = opened.current?.link === link ? opened.current : null;
    opened.current = isFinal ? null : { link, card };
    if (!card || !section || (before && hasMoved.current)) return undefined;
    // Whoever gets their words back is writing already.
    const focused = document.activeElement;
    if (before?.card ? focused !== before.card : section.contains(focused)) return undefined;
    const arrive = () => {
      if (link === '') window.scrollTo(0, 0);
      if (link !== '' || !isInView(card)) card.scrollIntoView?.({ block: 'start' });
    };
    arrive();
    card.focus({ preventScroll: true });
    // E-mails take their height a moment later, and what stands beside them may make room to scroll further. Whoever has
    // begun to move about is left alone.
    const sizes = new ResizeObserver(arrive);
    for (const element of [section, document.body]) sizes.observe(element);
    const leave = () => sizes.disconnect();
    for (const hand of HANDS) addEventListener(hand, leave, { once: true, passive: true });
    return () => {
      leave();
      for (const hand of HANDS) removeEventListener(hand, leave);
    };
  });
  useLayoutEffect(() => {
    const move = () => {
      hasMoved.current = true;
    };
    for (const hand of HANDS) addEventListener(hand, move, { once: true, passive: true });
    return () => {
      for (const hand of HANDS) removeEventListener(hand, move);
    };
  }, []);
  useLayoutEffect(() => open(hash, isFresh), [hash, isFresh]);
  return placeFor(hash);
}

/** From the top of the page. The first message begins right there, however long it is. */
function isInView(card: HTMLElement): boolean {
  const isFirst = card.previousElementSibling?.tagName !== card.tagName;
  return isFirst || card.getBoundingClientRect().bottom < innerHeight - ROOM_FOR_REPLY_PX;
}
