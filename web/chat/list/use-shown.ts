import { useLayoutEffect, useRef } from 'react';
import { scrollToMessage } from '../rows/scroll-to-message.ts';

/** Brings one message into view, once, as soon as it is among the rows. */
export function useShown(id: string | null, onShown: (() => void) | undefined): void {
  const shown = useRef<string>(null);
  useLayoutEffect(() => {
    if (id === null) shown.current = null;
    if (id === null || id === shown.current || !scrollToMessage(id, 'instant')) return;
    shown.current = id;
    onShown?.();
  });
}
