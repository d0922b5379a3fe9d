import { walkRows } from '#web/foundation/ui/walk-rows.ts';

/**
 * A `ref` for the list of tickets: the arrow keys lead from one to the next, and from the page's heading, which has the
 * focus when the inbox opens, to the first. Where the ticket with the focus leaves the list, as after its answer has gone, the
 * next one has it.
 */
export function walkTickets(list: HTMLElement | null): (() => void) | undefined {
  if (!list) return undefined;
  const stopPassingOn = passOnFocus(list);
  const press = (event: KeyboardEvent) => {
    const { key, target, defaultPrevented, shiftKey, ctrlKey, altKey, metaKey } = event;
    if (defaultPrevented || shiftKey || ctrlKey || altKey || metaKey) return;
    // Hears every letter that somebody types on this page.
    if (key !== 'ArrowUp' && key !== 'ArrowDown') return;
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
  return () => {
    stopPassingOn();
    document.removeEventListener('keydown', press);
  };
}

function passOnFocus(list: HTMLElement): () => void {
  let focused: Element | null = null;
  const note = ({ target }: FocusEvent) => {
    focused = target instanceof Element && list.contains(target) ? target.closest('li') : null;
  };
  document.addEventListener('focusin', note);
  const changes = new MutationObserver((records) => {
    // Rows that only change places keep it.
    if (!focused || focused.isConnected || document.activeElement !== document.body) return;
    const gone = records.find(({ removedNodes }) => [...removedNodes].some((node) => node === focused));
    const near = [gone?.nextSibling, gone?.previousSibling].find((node) => node?.isConnected);
    const next = near instanceof Element ? near : list.lastElementChild;
    next?.querySelector('a')?.focus({ preventScroll: true });
  });
  changes.observe(list, { childList: true });
  return () => {
    changes.disconnect();
    document.removeEventListener('focusin', note);
  };
}
