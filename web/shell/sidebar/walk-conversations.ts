import { walkRows } from '#web/foundation/ui/walk-rows.ts';
import { whenIdle } from '#web/foundation/when-idle.ts';
import { onCurrentPath } from './current-path.ts';

const CONTROLS = 'li :is(a, button)';

/**
 * A `ref` for the list of conversations. Tab stops there once: up and down lead from row to row, and along a row to what can
 * be done with it. The one that is open comes into view.
 */
export function walkConversations(list: HTMLElement | null): (() => void) | undefined {
  if (!list) return undefined;
  /** Where somebody was last with the keys. */
  let used: Element | undefined;
  const keepOneStop = () => {
    const controls = [...list.querySelectorAll<HTMLElement>(CONTROLS)];
    const stop =
      controls.find((one) => one === used) ?? controls.find((one) => one.ariaCurrent) ?? controls[0];
    for (const one of controls) {
      const tabIndex = one === stop ? 0 : -1;
      if (one.tabIndex !== tabIndex) one.tabIndex = tabIndex;
    }
  };
  const follow = ({ target }: FocusEvent) => {
    if (!(target instanceof Element) || !target.matches(CONTROLS)) return;
    used = target;
    keepOneStop();
  };
  const press = (event: KeyboardEvent) => {
    const row = event.target instanceof Element ? event.target.closest('li') : null;
    if (!row) return;
    if (event.key === 'ArrowLeft' || event.key === 'ArrowRight') {
      const isForward = (event.key === 'ArrowRight') === (document.documentElement.dir !== 'rtl');
      const controls = row.querySelectorAll<HTMLElement>('a, button');
      controls[isForward ? controls.length - 1 : 0]?.focus();
      return;
    }
    const target = row.querySelector('a');
    walkRows(
      { key: event.key, target, preventDefault: () => event.preventDefault() },
      list.querySelectorAll('li a'),
    );
  };
  let isFound = false;
  const showCurrent = () => {
    const current = [...list.querySelectorAll('[aria-current]')].at(-1);
    isFound = current !== undefined;
    // What is under the pointer stays there.
    if (list.matches(':hover')) return;
    // Being asked to scroll, the browser goes through all rows, also where nothing has to move.
    if (current && !isInSight(current)) current.scrollIntoView?.({ block: 'nearest' });
  };
  const rows = new MutationObserver(() => {
    keepOneStop();
    // Those further down come a moment after the first ones.
    if (!isFound) showCurrent();
  });
  rows.observe(list, { childList: true, subtree: true });
  keepOneStop();
  showCurrent();
  // The links hear of the path too, and show it first.
  const forget = onCurrentPath(() => whenIdle(showCurrent));
  // A call's bar or a notice above the frame takes some of the room.
  const room = new ResizeObserver(showCurrent);
  const scroller = list.closest('nav')?.parentElement;
  if (scroller) room.observe(scroller);
  list.addEventListener('focusin', follow);
  list.addEventListener('keydown', press);
  return () => {
    rows.disconnect();
    room.disconnect();
    forget();
    list.removeEventListener('focusin', follow);
    list.removeEventListener('keydown', press);
  };
}

/** What lies under the soft edges of the sidebar's scrolling part is not in sight. */
const EDGE_PX = 24;

function isInSight(row: Element): boolean {
  const room = row.closest('nav')?.parentElement?.getBoundingClientRect();
  const { top, bottom } = row.getBoundingClientRect();
  return room !== undefined && top >= room.top + EDGE_PX && bottom <= room.bottom - EDGE_PX;
}
