import { type KeyboardEvent, useLayoutEffect } from 'react';
import { walkRows } from '#web/foundation/ui/walk-rows.ts';
import { messageElementId } from './scroll-to-message.ts';

/** The arrow keys go from message to message. For the element that holds the rows. */
export const walkMessages = (event: KeyboardEvent<HTMLElement>): void =>
  walkRows(event, event.currentTarget.querySelectorAll('li[id]'));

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
