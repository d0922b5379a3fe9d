import { useEffect } from 'react';
import { leaveTvBoard, tvKey } from './tv-shell.ts';

/** Nobody stands at a screen on a wall to press a button, so it goes back to its code by itself. */
export function useLeavingTv(isTv: boolean, afterMs: number): void {
  useEffect(() => {
    if (!isTv) return undefined;
    const timer = setTimeout(leaveTvBoard, afterMs);
    const press = (event: KeyboardEvent) => {
      if (['Escape', 'Enter'].includes(tvKey(event))) leaveTvBoard();
    };
    window.addEventListener('keydown', press);
    return () => {
      clearTimeout(timer);
      window.removeEventListener('keydown', press);
    };
  }, [isTv, afterMs]);
}
