import { type RefObject, useEffect, useEffectEvent, useRef } from 'react';
import { returnToRow } from '#web/foundation/left-row.ts';
import { isFocusLost } from '#web/foundation/ui/lost-focus.ts';

/**
 * At each new path the page is at its top and its heading has the focus, as after loading a page. Whoever comes back to a
 * list finds it as they left it. A page with `data-opens-at` goes to its own place, and a field with `data-begins-here` has
 * the focus in place of the heading. `entry` is the key of the history's entry.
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
    const stopArriving = againInNextFrames(arrive);
    return () => {
      stopWaiting?.();
      stopArriving();
    };
  }, [pathname, main]);
}

/** Rows above get their true heights only as they come near, and with each that does the others move. */
const FRAMES_TO_SETTLE = 6;

/**
 * Some browsers put back an old position by themselves, so it is done once more, and where somebody comes back to a row
 * until the rows around it lie still. Whoever scrolls or types by then is not held up.
 */
function againInNextFrames(arrive: () => boolean): () => void {
  let frame = 0;
  const stop = new AbortController();
  stop.signal.addEventListener('abort', () => cancelAnimationFrame(frame));
  const end = () => stop.abort();
  const again = (left: number) => {
    frame = requestAnimationFrame(() => (arrive() && left > 1 ? again(left - 1) : end()));
  };
  again(FRAMES_TO_SETTLE);
  for (const act of ['wheel', 'touchstart', 'keydown']) {
    document.addEventListener(act, end, { signal: stop.signal, passive: true });
  }
  return end;
}

/** Waits for the heading of a page that is still loading, unless the person has gone on by then. */
function focusHeading(main: HTMLElement): () => void {
  const focus = () => {
    const heading = main.querySelector('h1');
    const first = heading && main.querySelector<HTMLElement>('[data-begins-here]');
    (first ?? heading)?.focus({ preventScroll: true });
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
    document.removeEventListener('focusin', goOn);
  };
  const goOn = () => isFocusLost() || stop();
  watcher.observe(main, { childList: true, subtree: true });
  document.addEventListener('focusin', goOn);
  return stop;
}
