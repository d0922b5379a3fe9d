import { type RefObject, useEffect, useState } from 'react';

type Sight = {
  /** So far beyond the edge of what scrolls already counts. */
  ahead?: string;
  /** Once seen, it stays so. */
  once?: boolean;
};

/** Whether the element is on the screen now. Also what is there from the beginning hears of it only after the first frame. */
export function useInSight(
  ref: RefObject<Element | null>,
  { ahead = '0px', once = false }: Sight = {},
): boolean {
  const [isInSight, setInSight] = useState(false);
  const isSettled = once && isInSight;
  useEffect(() => {
    if (!ref.current || isSettled) return undefined;
    const watcher = new IntersectionObserver(
      (entries) => setInSight(entries.at(-1)?.isIntersecting ?? false),
      { root: scrollerOf(ref.current), rootMargin: ahead },
    );
    watcher.observe(ref.current);
    return () => watcher.disconnect();
  }, [ref, ahead, isSettled]);
  return isInSight;
}

/** The margin counts around what scrolls, and not around the window. */
export function scrollerOf(element: Element): Element | null {
  const { parentElement: parent } = element;
  if (!parent || /auto|scroll/.test(getComputedStyle(parent).overflowY)) return parent;
  return scrollerOf(parent);
}
