import { type RefObject, useLayoutEffect } from 'react';
import type { Readable } from '../store.ts';

/**
 * Shows a stored text in a box without a `value`. What somebody types stands there already, so a letter makes React draw nothing;
 * what comes from elsewhere, such as another window, is put in. The box has to be there as long as the component that calls this: one
 * that came later would stay empty.
 */
export function useShownText(
  box: RefObject<HTMLTextAreaElement | null>,
  store: Readable<{ text: string }>,
): void {
  useLayoutEffect(() => {
    const follow = () => box.current && show(box.current, store.get().text);
    follow();
    return store.subscribe(follow);
  }, [box, store]);
}

function show(box: HTMLTextAreaElement, text: string): void {
  // Otherwise the caret would move.
  if (box.value !== text) box.value = text;
  // By this `growBoxes` hears of it.
  box.defaultValue = text;
}
