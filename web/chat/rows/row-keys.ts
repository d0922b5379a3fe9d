import { type KeyboardEvent, useLayoutEffect } from 'react';
import { messageElementId } from './scroll-to-message.ts';

/** The arrow keys go from message to message. For the element that holds the rows. */
export function walkRows(event: KeyboardEvent<HTMLElement>): void {
  const step = event.key === 'ArrowUp' ? -1 : event.key === 'ArrowDown' ? 1 : 0;
  const rows: Element[] = [...event.currentTarget.querySelectorAll('li[id]')];
  const at = rows.indexOf(event.target as Element);
  const next = at === -1 || step === 0 ? undefined : rows[at + step];
  if (!(next instanceof HTMLElement)) return;
  event.preventDefault();
  next.focus();
}

/** The tab key reaches the newest message, and only that one: a composer must not be hundreds of stops away. */
export function useTabStop(newestId: string | undefined): void {
  useLayoutEffect(() => {
    const row = newestId === undefined ? null : document.getElementById(messageElementId(newestId));
    row?.setAttribute('tabindex', '0');
    return () => row?.setAttribute('tabindex', '-1');
  }, [newestId]);
}

/** A `ref` for what goes from a row while somebody uses it, such as the form that edits it: they go on from the row. */
export function leaveFocusInRow(element: HTMLElement | null): () => void {
  const row = element?.closest('li');
  return () => {
    if (!element?.contains(document.activeElement)) return;
    // Once the row is as it will be: it hears of the focus, and gets its buttons. Something else may have taken it.
    queueMicrotask(() => {
      if (document.activeElement === document.body) row?.focus({ preventScroll: true });
    });
  };
}
