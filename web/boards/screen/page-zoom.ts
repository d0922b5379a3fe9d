import { useEffect } from 'react';

const RESET_MS = 300;

/** While a board is open, two fingers zoom the board and never the page around it. */
export function usePageZoomLock(): void {
  useEffect(() => {
    const hold = (event: Event) => event.preventDefault();
    const events = ['gesturestart', 'gesturechange'] as const;
    for (const name of events) document.addEventListener(name, hold, { passive: false });
    resetPageZoom();
    return () => {
      for (const name of events) document.removeEventListener(name, hold);
      resetPageZoom();
    };
  }, []);
}

/** Phones zoom back only when the page forbids for a moment to be zoomed at all. */
function resetPageZoom(): void {
  const viewport = document.querySelector<HTMLMetaElement>('meta[name="viewport"]');
  if (!viewport || (window.visualViewport?.scale ?? 1) <= 1.01) return;
  const before = viewport.content;
  viewport.content = `${before.replace(/,?\s*maximum-scale=[^,]*/, '')}, maximum-scale=1`;
  setTimeout(() => {
    viewport.content = before;
  }, RESET_MS);
}
