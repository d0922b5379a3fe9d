import { type RefObject, useLayoutEffect } from 'react';

/** The element never gets lower again while it is as wide: what stands below it does not jump back and forth. */
export function useSteadyHeight(ref: RefObject<HTMLElement | null>): void {
  useLayoutEffect(() => {
    const element = ref.current;
    if (!element) return undefined;
    let width = element.offsetWidth;
    let highest = 0;
    const watcher = new ResizeObserver(() => {
      if (element.offsetWidth !== width) {
        width = element.offsetWidth;
        highest = 0;
        element.style.removeProperty('min-block-size');
      }
      if (element.offsetHeight <= highest) return;
      highest = element.offsetHeight;
      element.style.minBlockSize = `${highest}px`;
    });
    watcher.observe(element);
    return () => watcher.disconnect();
  }, [ref]);
}
