import { useEffect, useRef } from 'react';

/**
 * Controls are off while a change is saved, which takes the focus from the one in use. It gets it back; where it is gone
 * by then, the part of the page that it stood in does, if that can have it.
 */
export function useFocusBack(isBusy: boolean): () => void {
  const used = useRef<{ control: Element; around: Element | null } | null>(null);
  useEffect(() => {
    if (isBusy || !used.current) return;
    const { control, around } = used.current;
    used.current = null;
    if (document.activeElement !== document.body) return;
    const next = control.isConnected ? control : around;
    if (next instanceof HTMLElement) next.focus({ preventScroll: true });
  }, [isBusy]);
  return () => {
    const control = document.activeElement;
    used.current = control && { control, around: control.closest('section[tabindex]') };
  };
}
