import { useEffect, useEffectEvent } from 'react';

/** Calls whenever there is new hope for a connection: the network is there again, or the person is. */
export function onComeBack(listener: () => void, signal?: AbortSignal): void {
  addEventListener('online', listener, { signal });
  addEventListener('varno:app-active', listener, { signal });
  const look = () => document.visibilityState === 'visible' && listener();
  document.addEventListener('visibilitychange', look, { signal });
}

/** The same for a component: calls whenever the person comes back to the page. */
export function useOnAppActive(listener: () => void): void {
  const hear = useEffectEvent(listener);
  useEffect(() => {
    const stop = new AbortController();
    onComeBack(() => hear(), stop.signal);
    return () => stop.abort();
  }, []);
}
