import { type RefObject, useEffect } from 'react';

/** By then a reader of the screen has heard of what came with the list. */
const SETTLED_MS = 1000;

/**
 * Readers of the screen say what comes into the log. Older messages are nothing new, neither those that somebody loads nor
 * those that are drawn right after the first ones: until the log `isWhole` it is silent, and a moment longer.
 */
export function useReadOut(log: RefObject<HTMLElement | null>, isWhole: boolean): void {
  useEffect(() => {
    if (!isWhole) return undefined;
    const element = log.current;
    const timer = setTimeout(() => element?.setAttribute('aria-live', 'polite'), SETTLED_MS);
    return () => {
      clearTimeout(timer);
      element?.setAttribute('aria-live', 'off');
    };
  }, [log, isWhole]);
}
