import { useSyncExternalStore } from 'react';
import { keyboardHeight } from './phone-keyboard.ts';

/** How much of the window the keyboard on the screen covers, in pixels. */
export function keyboardInset(): number {
  const view = visualViewport;
  const covered = view ? innerHeight - view.height - view.offsetTop : 0;
  return Math.max(0, Math.round(covered), keyboardHeight);
}

/** Answers what ends it. */
export function followKeyboard(changed: () => void): () => void {
  const listening = new AbortController();
  const { signal } = listening;
  visualViewport?.addEventListener('resize', changed, { signal });
  visualViewport?.addEventListener('scroll', changed, { signal });
  addEventListener('varno:keyboard', changed, { signal });
  return () => listening.abort();
}

export const useKeyboardInset = (): number => useSyncExternalStore(followKeyboard, keyboardInset);
