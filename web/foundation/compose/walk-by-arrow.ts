import type { FocusEvent, KeyboardEvent } from 'react';

const buttonsIn = (group: HTMLElement) => [...group.querySelectorAll<HTMLElement>('button:not(:disabled)')];

/**
 * Handlers for the element around many buttons: Tab stops at one of them, and the arrow keys lead from it to the others
 * as they are seen.
 */
export const walkByArrow = {
  onFocus: ({ currentTarget, target }: FocusEvent<HTMLElement>) => {
    for (const button of buttonsIn(currentTarget)) button.tabIndex = button === target ? 0 : -1;
  },
  onKeyDown: (event: KeyboardEvent<HTMLElement>) => {
    const { currentTarget: group } = event;
    // A board keeps its direction where the page's is another one.
    const isFromTheRight = getComputedStyle(group).direction === 'rtl';
    const next = neighbour(buttonsIn(group), event.target as HTMLElement, event.key, isFromTheRight);
    if (!next) return;
    event.preventDefault();
    next.focus();
  },
};

function neighbour(
  buttons: HTMLElement[],
  from: HTMLElement,
  key: string,
  isFromTheRight: boolean,
): HTMLElement | undefined {
  const now = buttons.indexOf(from);
  if (key === 'ArrowLeft' || key === 'ArrowRight') {
    const isForward = (key === 'ArrowRight') === !isFromTheRight;
    return buttons[isForward ? now + 1 : now - 1];
  }
  if (key === 'ArrowDown') return nearest(buttons.slice(now + 1), from);
  if (key === 'ArrowUp') return nearest(buttons.slice(0, now).toReversed(), from);
  return undefined;
}

/** The nearest one in the next row. `others` begins with the rest of the button's own row. */
function nearest(others: HTMLElement[], from: HTMLElement): HTMLElement | undefined {
  const { top, left } = from.getBoundingClientRect();
  const places = others.map((button) => ({ button, at: button.getBoundingClientRect() }));
  const row = places.find(({ at }) => at.top !== top)?.at.top;
  return places
    .filter(({ at }) => at.top === row)
    .toSorted((a, b) => Math.abs(a.at.left - left) - Math.abs(b.at.left - left))[0]?.button;
}
