import { type RefObject, useEffect } from 'react';

const itself = (around: HTMLElement) => around;

/** Of those in one another, the innermost hears of a focus first, and each tells the next one. */
const heardBy = new WeakMap<FocusEvent, HTMLElement>();

/**
 * What has the focus may go, by its own press or by what somebody else does. Then what it stood in takes the focus: whoever
 * works by keyboard does not begin at the top of the page again. `next`: who takes it instead.
 */
export function useFocusStays(
  around: RefObject<HTMLElement | null>,
  next: (around: HTMLElement) => HTMLElement | null = itself,
): void {
  useEffect(() => {
    const frame = around.current;
    if (!frame) return undefined;
    let held: Node | null = null;
    let inner: HTMLElement | undefined;
    const watcher = new MutationObserver(() => {
      if (!held || held.isConnected) return;
      held = null;
      if (inner?.isConnected) return;
      if (document.activeElement === document.body) next(frame)?.focus({ preventScroll: true });
    });
    const take = (event: FocusEvent) => {
      held = event.target as Node;
      inner = heardBy.get(event);
      heardBy.set(event, frame);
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
  }, [around, next]);
}
