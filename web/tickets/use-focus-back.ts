import { useEffect, useRef } from 'react';

/** Controls are off while a change is saved, which takes the focus from the one in use. It gets it back. */
export function useFocusBack(isBusy: boolean): () => void {
  const used = useRef<Element | null>(null);
  useEffect(() => {
    if (isBusy || document.activeElement !== document.body) return;
    if (used.current instanceof HTMLElement) used.current.focus({ preventScroll: true });
    used.current = null;
  }, [isBusy]);
  return () => {
    used.current = document.activeElement;
  };
}
