import { type RefObject, useEffect, useEffectEvent, useRef } from 'react';
import { returnToRow } from '#web/foundation/left-row.ts';

/**
 * At each new path the page is at its top and its heading has the focus, as after loading a page. Whoever comes back to a
 * list finds it as they left it. A page with `data-opens-at` goes to its own place. `entry` is the key of the history's
 * entry.
 */
export function useArrival(pathname: string, main: RefObject<HTMLElement | null>, entry = ''): void {
  const shown = useRef(pathname);
  const comeBack = useEffectEvent(() => returnToRow(entry));
  useEffect(() => {
    if (shown.current === pathname || !main.current) return undefined;
    shown.current = pathname;
    if (main.current.querySelector('[data-opens-at]')) return undefined;
    const arrive = () => {
      const isBack = comeBack();
      if (!isBack) window.scrollTo(0, 0);
      return isBack;
    };
    const stopWaiting = arrive() ? undefined : focusHeading(main.current);
    // Once more for browsers that put back an old position by themselves.
    const frame = requestAnimationFrame(arrive);
    return () => {
      stopWaiting?.();
      cancelAnimationFrame(frame);
    };
  }, [pathname, main]);
}

/** Waits for the heading of a page that is still loading, unless the person has gone on by then. */
function focusHeading(main: HTMLElement): () => void {
  const focus = () => {
    const heading = main.querySelector('h1');
    heading?.focus({ preventScroll: true });
    return heading !== null;
  };
  if (focus()) return () => {};
  const watcher = new MutationObserver(() => {
    if (main.querySelector('h1')) {
      stop();
      focus();
    }
  });
  const stop = () => {
    watcher.disconnect();
    document.removeEventListener('focusin', stop);
  };
  watcher.observe(main, { childList: true, subtree: true });
  document.addEventListener('focusin', stop);
  return stop;
}
