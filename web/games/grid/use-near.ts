import { type RefObject, useEffect, useLayoutEffect, useState } from 'react';

/** Twenty boards of 225 buttons would hold up the conversation that has them. */
const AHEAD = '100%';

/** Whether the element is on the screen, or has come near it since. */
export function useNear(ref: RefObject<Element | null>): boolean {
  const [isNear, setNear] = useState(false);
  // What is on the screen already is drawn with the rest of the page.
  useLayoutEffect(() => {
    const place = ref.current?.getBoundingClientRect();
    if (place && place.bottom >= 0 && place.top <= innerHeight) setNear(true);
  }, [ref]);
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
