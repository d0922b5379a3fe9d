import { type RefObject, useEffect, useEffectEvent } from 'react';
import { NO_SWIPE, swipeFires, swipeMove, swipeStart } from './swipe.ts';

/** What takes touches itself. */
const TAKES_TOUCHES = 'a, button, input, textarea, video, audio, canvas, [role="slider"]';
/** Tiles and chips of files are links, but too large to keep clear of. */
const IN_FILES = 'input, textarea, video, audio, [role="slider"]';
/** The click that the browser makes of the end of a swipe comes at once. */
const CLICK_WITHIN_MS = 400;

/**
 * Begins an answer to a message that a finger pulls aside. Rows that can be answered carry `data-answerable` with their
 * message's id, and follow the finger without being drawn anew.
 */
export function useSwipeToReply(list: RefObject<HTMLElement | null>, onReply: (id: string) => void): void {
  const reply = useEffectEvent(onReply);
  useEffect(() => {
    const element = list.current;
    if (!element) return undefined;
    const listening = new AbortController();
    const { signal } = listening;
    const isRtl = () => getComputedStyle(element).direction === 'rtl';
    let swipe = NO_SWIPE;
    let row: HTMLElement | null = null;

    const end = () => {
      row?.style.removeProperty('translate');
      swipe = NO_SWIPE;
      row = null;
    };
    const start = ({ pointerType, isPrimary, target, clientX: x, clientY: y }: PointerEvent) => {
      end();
      if (pointerType !== 'touch' || !isPrimary || !(target instanceof Element)) return;
      if (target.closest(target.closest('[data-files]') ? IN_FILES : TAKES_TOUCHES)) return;
      row = target.closest<HTMLElement>('[data-answerable]');
      if (row) swipe = swipeStart({ x, y }, innerWidth, isRtl());
    };
    const move = ({ clientX: x, clientY: y }: PointerEvent) => {
      const next = swipeMove(swipe, { x, y }, isRtl());
      if (next === swipe || !row) return;
      if (next.armed && !swipe.armed) navigator.vibrate?.(10);
      swipe = next;
      if (next.phase === 'swiping') row.style.translate = `${isRtl() ? -next.dx : next.dx}px`;
    };
    const release = () => {
      if (swipe.phase === 'swiping') swallowClick(element);
      if (swipeFires(swipe)) reply(row?.dataset.answerable ?? '');
      end();
    };
    element.addEventListener('pointerdown', start, { signal });
    element.addEventListener('pointermove', move, { signal });
    element.addEventListener('pointerup', release, { signal });
    element.addEventListener('pointercancel', end, { signal });
    return () => listening.abort();
  }, [list]);
}

function swallowClick(element: HTMLElement): void {
  const swallow = (event: Event) => {
    event.preventDefault();
    event.stopPropagation();
  };
  element.addEventListener('click', swallow, { capture: true, once: true });
  setTimeout(() => element.removeEventListener('click', swallow, true), CLICK_WITHIN_MS);
}
