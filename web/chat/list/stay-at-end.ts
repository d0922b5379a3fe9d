import { type RefObject, useEffect, useLayoutEffect, useRef } from 'react';
import { placeHolder } from './hold-place.ts';

/** Whoever is this near to the newest message wants to see what comes. */
const NEAR_PX = 80;
/** What lies below the newest message: whoever sees all of that one is at the end. */
const AIR_PX = 8;

/**
 * Keeps the newest message in view for whoever is at the end, and leaves everyone else where they are. The scroller
 * counts from its end: 0 is the newest message, and what lies before it is negative. `own` names the reader's newest
 * message that is on its way, which they want to see wherever they are. `endsWithNewest`: false while later messages
 * are still to be loaded, and the end is a place like any other. Returns whether the reader is at the newest message.
 */
export function useStayAtEnd(
  scroller: RefObject<HTMLElement | null>,
  own: string | undefined,
  endsWithNewest: boolean,
): RefObject<boolean> {
  const isAtEnd = useRef(true);
  const seen = useRef(own);
  const hasNewest = useRef(endsWithNewest);
  useLayoutEffect(() => {
    hasNewest.current = endsWithNewest;
  }, [endsWithNewest]);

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
    let last: ReturnType<typeof measure> | undefined;
    const look = () => {
      const now = measure();
      if (!hasNewest.current) {
        isAtEnd.current = false;
        // At its very end a browser holds on to the end, and not to what one reads there.
        if (now.top > -1) element.scrollTo({ top: -1 });
        last = measure();
        return;
      }
      // It may have been opened at an older message.
      if (!last) isAtEnd.current = now.top > -NEAR_PX;
      else {
        // What grows below moves the scroller by as much. Whoever goes up by more than that, if only a little, leaves.
        const grown = Math.max(0, now.height - last.height);
        if (now.top > -AIR_PX - 1) isAtEnd.current = true;
        else if (now.top > last.top) isAtEnd.current = now.top > -NEAR_PX;
        else if (now.top < last.top - grown - 1) isAtEnd.current = false;
      }
      last = now;
    };
    const follow = () => {
      look();
      place?.noteScroll();
    };
    // New messages, and pictures that arrive in older ones: both before anybody sees the change. It looks for the first time
    // when the list has been laid out anyway: asking sooner would hold up the first picture of each conversation.
    const sizes = new ResizeObserver(() => {
      look();
      if (isAtEnd.current) {
        element.scrollTo({ top: 0 });
        place?.note();
      } else place?.hold();
    });
    sizes.observe(column);
    // Before others who listen, and ask whether the reader is at the end.
    const first = { passive: true, capture: true };
    element.addEventListener('scroll', follow, first);
    return () => {
      sizes.disconnect();
      element.removeEventListener('scroll', follow, first);
    };
  }, [scroller]);
  return isAtEnd;
}
