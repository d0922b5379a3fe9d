import { type KeyboardEvent, useLayoutEffect } from 'react';
import { walkRows } from '#web/foundation/ui/walk-rows.ts';
import { messageElementId } from './scroll-to-message.ts';

/**
 * The arrow keys go from message to message, and from the newest one back to where one writes; Enter offers all that one can
 * do with a message. For the element that holds the rows.
 */
export function walkMessages(event: KeyboardEvent<HTMLElement>): void {
  const { key, target, currentTarget } = event;
  const rows = [...currentTarget.querySelectorAll('li[id]')];
  if (!(target instanceof Element) || !rows.includes(target)) return;
  const isNewest = target === rows.at(-1);
  const leadsTo =
    key === 'ArrowDown' && isNewest
      ? partOf(currentTarget)?.querySelector<HTMLElement>('[data-at-foot] textarea')
      : null;
  const menu = key === 'Enter' ? target.querySelector<HTMLElement>('[aria-haspopup="menu"]') : null;
  if (leadsTo || menu) event.preventDefault();
  leadsTo?.focus();
  menu?.click();
  if (!leadsTo) walkRows(event, rows);
}

/** From an empty text box, up leads to the newest message. */
export function goToMessages(event: KeyboardEvent<HTMLTextAreaElement>): boolean {
  const { key, currentTarget: box, shiftKey, ctrlKey, altKey, metaKey } = event;
  if (key !== 'ArrowUp' || shiftKey || ctrlKey || altKey || metaKey || box.value !== '') return false;
  const newest = partOf(box)?.querySelector<HTMLElement>('[role="log"] li[tabindex="0"]');
  if (!newest) return false;
  newest.focus();
  return true;
}

const partOf = (element: Element) => element.closest('[data-drop-area]');

/** The tab key reaches the newest message, and only that one: a composer must not be hundreds of stops away. */
export function useTabStop(newestId: string | undefined): void {
  useLayoutEffect(() => {
    const row = newestId === undefined ? null : document.getElementById(messageElementId(newestId));
    row?.setAttribute('tabindex', '0');
    return () => row?.setAttribute('tabindex', '-1');
  }, [newestId]);
}
