import type { KeyboardEvent } from 'react';
import { isLetter } from '../compose/takes-typing.ts';

/**
 * For lists whose choice counts at once. Most browsers take the next one with each arrow or letter, and do not show the others:
 * on the way to the fourth, the second and the third would be saved. Here these keys open the list.
 */
export function openByKeys(event: KeyboardEvent<HTMLSelectElement>): void {
  const { key, currentTarget: list, nativeEvent } = event;
  if (!isLetter(nativeEvent) && !/^(Arrow|Page|Home|End)/.test(key)) return;
  // Once it is open, they are its own.
  if (!CSS.supports('selector(:open)') || list.matches(':open')) return;
  try {
    list.showPicker();
    event.preventDefault();
  } catch {
    // In another site's frame the browser does not let us.
  }
}
