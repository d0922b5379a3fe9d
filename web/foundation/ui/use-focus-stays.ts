import { type RefObject, useEffect } from 'react';

/**
 * What has the focus may go, by its own press or by what another player does. Then the card takes the focus: whoever plays by
 * keyboard does not begin at the top of the page again.
 */
export function useKeptFocus(card: RefObject<HTMLElement | null>): void {
  useEffect(() => {
    const frame = card.current;
    if (!frame) return undefined;
    let held: Node | null = null;
    const watcher = new MutationObserver(() => {
      if (!held || held.isConnected) return;
      held = null;
      if (document.activeElement === document.body) frame.focus({ preventScroll: true });
    });
    const take = ({ target }: FocusEvent) => {
      held = target as Node;
      watcher.observe(frame, { childList: true, subtree: true });
    };
    // Some browsers tell of this, too, when the element itself goes.
    const leave = () =>
      queueMicrotask(() => {
        if (!held?.isConnected || frame.contains(document.activeElement)) return;
        held = null;
        watcher.disconnect();
      });
    frame.addEventListener('focusin', take);
    frame.addEventListener('focusout', leave);
    return () => {
      watcher.disconnect();
      frame.removeEventListener('focusin', take);
      frame.removeEventListener('focusout', leave);
    };
  }, [card]);
}
