import { type RefObject, useEffect, useLayoutEffect, useRef } from 'react';
import { placeHolder } from './hold-place.ts';

/** Whoever is this near to the newest message wants to see what comes. */
const NEAR_PX = 80;

/**
 * Keeps the newest message in view for whoever is at the end, and leaves everyone else where they are. The scroller
 * counts from its end: 0 is the newest message, and what lies before it is negative. `own` names the reader's newest
 * message that is on its way, which they want to see wherever they are.
 */
export function useStayAtEnd(scroller: RefObject<HTMLElement | null>, own: string | undefined) {
  const isAtEnd = useRef(true);
  const seen = useRef(own);

  useLayoutEffect(() => {
    if (own && own !== seen.current) {
      isAtEnd.current = true;
      scroller.current?.scrollTo({ top: 0 });
    }
    seen.current = own;
  }, [scroller, own]);

  useEffect(() => {
    const element = scroller.current;
    const column = element?.firstElementChild;
    if (!element || !column) return undefined;
    const place = placeHolder(element);
    const measure = () => ({ top: element.scrollTop, height: element.scrollHeight });
    let last = measure();
    const follow = () => {
      const now = measure();
      const isSameSize = now.height === last.height;
      // What grows can move the scroller too; only people do while nothing changes. Going up by a little leaves the end.
      if (now.top > -1) isAtEnd.current = true;
      else if (isSameSize && now.top !== last.top) isAtEnd.current = now.top > last.top && now.top > -NEAR_PX;
      last = now;
      place?.note();
    };
    // New messages, and pictures that arrive in older ones: both before anybody sees the change.
    const sizes = new ResizeObserver(() => {
      if (isAtEnd.current) element.scrollTo({ top: 0 });
      else place?.hold();
      last = measure();
    });
    sizes.observe(column);
    element.addEventListener('scroll', follow, { passive: true });
    return () => {
      sizes.disconnect();
      element.removeEventListener('scroll', follow);
    };
  }, [scroller]);

  return {
    /** The reader wants to see something else. */
    leaveEnd: () => {
      isAtEnd.current = false;
    },
  };
}
