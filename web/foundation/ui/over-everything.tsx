import { type ReactNode, useLayoutEffect, useRef } from 'react';
import { createPortal } from 'react-dom';
import { createStore, useStore } from '../store.ts';
import { besidePage } from './beside-page.tsx';

/** One in each open dialog, oldest first. */
const places = createStore<readonly HTMLElement[]>([]);

/** Where something can stand that has to be reached from inside of a dialog, too. */
export function TopPlace() {
  const ref = useRef<HTMLDivElement>(null);
  useLayoutEffect(() => {
    const place = ref.current;
    if (!place) return undefined;
    places.set((others) => [...others, place]);
    return () => places.set((others) => others.filter((other) => other !== place));
  }, []);
  return <div ref={ref} />;
}

/**
 * For what has to be answered whatever is open, such as a call that rings: a dialog makes all else of the page inert. Give
 * what stands in here `popover="manual"` and `ref={showOverEverything}`.
 */
export function OverEverything({ children }: { children: ReactNode }) {
  return createPortal(children, useStore(places).at(-1) ?? besidePage());
}

export function showOverEverything(element: HTMLElement | null): void {
  // In a dialog that closes right now it cannot show, and comes again outside of it.
  if (element?.isConnected) element.showPopover?.();
}
