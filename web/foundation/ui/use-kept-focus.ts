import { type RefObject, useEffect } from 'react';

const OWN_KEYS = 'data-own-keys';

/** Whoever works there, such as a presenter, goes on with their keys whatever else comes up. */
export const hasOwnKeys = (element: Element | null): boolean =>
  element !== null && element.closest(`[${OWN_KEYS}]`) !== null;

/**
 * For a dialog with keys of its own: they work at once, and go on working when what had the focus is gone or rests, as buttons
 * do that are busy. `content` can have the focus itself.
 */
export function useKeptFocus(content: RefObject<HTMLElement | null>): void {
  useEffect(() => {
    const listening = new AbortController();
    content.current?.setAttribute(OWN_KEYS, '');
    content.current?.focus({ preventScroll: true });
    function takeKey(event: KeyboardEvent) {
      const { current } = content;
      if (event.target !== document.body || !current || current.querySelector('dialog[open]')) return;
      current.focus({ preventScroll: true });
      // Another dialog lies over this one, and the keys are not for it.
      if (document.activeElement !== current) return;
      if (!current.dispatchEvent(new KeyboardEvent(event.type, event))) event.preventDefault();
    }
    document.addEventListener('keydown', takeKey, { signal: listening.signal });
    return () => listening.abort();
  }, [content]);
}
