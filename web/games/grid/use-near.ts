import { type RefObject, useEffect, useState } from 'react';

/** Twenty boards of 225 buttons would hold up the conversation that has them. */
const AHEAD = '100%';

/**
 * Whether the element has come near the screen. Also what is there already hears of it after the first frame: what people
 * said shows before the boards between it.
 */
export function useNear(ref: RefObject<Element | null>): boolean {
  const [isNear, setNear] = useState(false);
  useEffect(() => {
    if (!ref.current || isNear) return undefined;
    const watcher = new IntersectionObserver(
      (entries) => {
        if (entries.some(({ isIntersecting }) => isIntersecting)) setNear(true);
      },
      { root: scrollerOf(ref.current), rootMargin: AHEAD },
    );
    watcher.observe(ref.current);
    return () => watcher.disconnect();
  }, [ref, isNear]);
  return isNear;
}

/** The margin counts around what scrolls, and not around the window. */
function scrollerOf(element: Element): Element | null {
  const { parentElement: parent } = element;
  if (!parent || /auto|scroll/.test(getComputedStyle(parent).overflowY)) return parent;
  return scrollerOf(parent);
}
