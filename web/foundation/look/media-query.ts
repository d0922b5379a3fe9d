import { useCallback, useSyncExternalStore } from 'react';

/** Whether a media query holds, live: `(hover: none)`. */
export function useMediaQuery(media: string): boolean {
  const follow = useCallback(
    (changed: () => void) => {
      const query = matchMedia(media);
      query.addEventListener('change', changed);
      return () => query.removeEventListener('change', changed);
    },
    [media],
  );
  return useSyncExternalStore(follow, () => matchMedia(media).matches);
}
