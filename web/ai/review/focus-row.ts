import { isFocusLost } from '#web/foundation/ui/lost-focus.ts';

export const REVIEW_PANEL = 'review-panel';

/** What had the focus made way for a list: the row by which somebody went there has it again, or the panel where that is gone. */
export const focusRow = (id: string): void =>
  void requestAnimationFrame(() => {
    if (!isFocusLost()) return;
    (document.getElementById(id) ?? document.getElementById(REVIEW_PANEL))?.focus();
  });
