/*
 * Reads a media query as React state: the object from `matchMedia` both answers whether the query
 * holds and announces when that changes.
 */
import { useMemo, useSyncExternalStore } from 'react';

/** Whether a media query holds, live: `(hover: none)`. */
export function useMediaQuery(media: string): boolean {
  // Memoized so that `follow` stays the same function between renders; otherwise React would
  // unsubscribe and subscribe again at every render.
  const { follow, holds } = useMemo(() => {
    const query = matchMedia(media);
    return {
      follow: (changed: () => void) => {
        query.addEventListener('change', changed);
        return () => query.removeEventListener('change', changed);
      },
      holds: () => query.matches,
    };
  }, [media]);
  return useSyncExternalStore(follow, holds);
}
