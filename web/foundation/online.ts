import { useSyncExternalStore } from 'react';

function followConnection(tell: () => void): () => void {
  addEventListener('online', tell);
  addEventListener('offline', tell);
  return () => {
    removeEventListener('online', tell);
    removeEventListener('offline', tell);
  };
}

/** False only when there is surely no line: browsers take many a dead one for a good one. */
export const useIsOnline = (): boolean => useSyncExternalStore(followConnection, () => navigator.onLine);
