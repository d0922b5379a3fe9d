/** The layout of phones and narrow windows: no sidebar, but the Home and You screens and a bar at the bottom. */
import { useSyncExternalStore } from 'react';

const narrow = () => matchMedia('(max-width: 960px)');

export const isPhoneLayout = (): boolean => narrow().matches;

export const usePhoneLayout = (): boolean => useSyncExternalStore(follow, isPhoneLayout);

function follow(changed: () => void): () => void {
  const query = narrow();
  query.addEventListener('change', changed);
  return () => query.removeEventListener('change', changed);
}
