import { walkRows } from '#web/foundation/ui/walk-rows.ts';

/**
 * A `ref` for the list of tickets: the arrow keys lead from one to the next, and from the page's heading, which has the
 * focus when the inbox opens, to the first.
 */
export function walkTickets(list: HTMLElement | null): (() => void) | undefined {
  if (!list) return undefined;
  const press = (event: KeyboardEvent) => {
    const { key, target, defaultPrevented, shiftKey, ctrlKey, altKey, metaKey } = event;
    if (defaultPrevented || shiftKey || ctrlKey || altKey || metaKey) return;
    const rows = list.querySelectorAll<HTMLElement>('li > a');
    const isAtTop =
      target instanceof Element && (target.matches('h1') || (target.matches('body') && scrollY === 0));
    if (!isAtTop) walkRows(event, rows);
    else if (key === 'ArrowDown' && rows[0]) {
      event.preventDefault();
      rows[0].focus();
    }
  };
  document.addEventListener('keydown', press);
  return () => document.removeEventListener('keydown', press);
}
