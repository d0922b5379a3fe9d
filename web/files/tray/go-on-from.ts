import type { MouseEvent } from 'react';

/** Finds the button that adds files to the same text. */
export const attachMark = { 'data-attaches-files': '' };

/**
 * Before files go with the button that was pressed: whoever works by keys goes on from a row that stays, or from where one
 * attaches others.
 */
export function goOnFrom({ currentTarget }: MouseEvent, row: Element | null | undefined): void {
  const remove = row?.querySelector<HTMLElement>(':scope > button:last-child');
  (remove ?? attachButton(currentTarget.parentElement))?.focus({ preventScroll: true });
}

function attachButton(around: Element | null): HTMLElement | null {
  if (!around) return null;
  return around.querySelector<HTMLElement>('[data-attaches-files]') ?? attachButton(around.parentElement);
}
