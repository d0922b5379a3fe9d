import { useEffect } from 'react';

/** Whoever comes back with the browser's button to a page that led elsewhere finds it new, not as it was left. */
export function useFreshReturn(): void {
  useEffect(() => {
    const startAnew = (event: PageTransitionEvent) => event.persisted && location.reload();
    window.addEventListener('pageshow', startAnew);
    return () => window.removeEventListener('pageshow', startAnew);
  }, []);
}
