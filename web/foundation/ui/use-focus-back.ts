import { type RefCallback, useCallback, useEffect, useRef } from 'react';

/**
 * For controls that go once a change is saved: the part of the page that they stood in gets the focus, or else the page's
 * heading. One that is only off meanwhile gets it back; those of the kit, and all with `useRest`, keep it by themselves.
 */
export function useFocusBack(isBusy: boolean): () => void {
  const used = useRef<{ control: Element; around: HTMLElement | undefined } | null>(null);
  useEffect(() => {
    if (isBusy || !used.current) return;
    const { control, around } = used.current;
    used.current = null;
    if (document.activeElement !== document.body) return;
    // A control that is off takes no focus.
    const next = control.isConnected && !control.matches(':disabled') ? control : around;
    if (next instanceof HTMLElement) next.focus({ preventScroll: true });
  }, [isBusy]);
  return () => {
    const control = document.activeElement;
    used.current = control && { control, around: placesAround(control)[0] };
  };
}

/** The parts of a page, and the lists of the sidebar. */
const PARTS = ':is(section, nav)[tabindex]';

/** The part, those of the page or the sidebar that stand before it, the nearest first, and at last the page's heading. */
function partsUpTo(part: Element | null | undefined): HTMLElement[] {
  const parts = [...(part?.closest('main, aside') ?? document).querySelectorAll<HTMLElement>(PARTS)];
  const upTo = parts.slice(0, parts.findIndex((one) => one === part) + 1).toReversed();
  return [...upTo, ...document.querySelectorAll<HTMLElement>('h1[tabindex]')];
}

/** Where somebody goes on once the element has gone, the nearest first. */
export const placesAround = (element: Element | null): HTMLElement[] =>
  partsUpTo(element?.parentElement?.closest(PARTS));

/**
 * For rows that go, and buttons that are off once something stands first or last: the part of the page around them gets
 * the focus then, or the one before it when the part goes with its last row, or else the page's heading. Answers the ref of what
 * they stand in.
 */
export function useFocusAround(isBusy = false): RefCallback<HTMLElement> {
  const used = useRef<{ control: Element; parts: readonly HTMLElement[] } | null>(null);
  useEffect(() => {
    if (isBusy || !used.current) return;
    const { control, parts } = used.current;
    const { activeElement: active } = document;
    if (active !== document.body && active !== control) return;
    if (control.isConnected && !control.matches(':disabled')) return;
    used.current = null;
    parts.find(({ isConnected }) => isConnected)?.focus({ preventScroll: true });
  });
  return useCallback((rows: HTMLElement | null) => {
    const around = rows?.closest(PARTS);
    const noteFocus = ({ target }: FocusEvent) => {
      if (target instanceof Element) used.current = { control: target, parts: partsUpTo(around) };
    };
    rows?.addEventListener('focusin', noteFocus);
    return () => rows?.removeEventListener('focusin', noteFocus);
  }, []);
}

/**
 * A `ref` for what goes as a whole once somebody has answered it, such as an offer: they go on in the text box of the form that it
 * stands in, or else where `useFocusAround` leads.
 */
export function leaveFocusAround(element: HTMLElement | null): () => void {
  return () => {
    if (!element?.contains(document.activeElement)) return;
    const box = element.closest('form')?.querySelector('textarea');
    const places = [box, ...placesAround(element)];
    queueMicrotask(() => {
      // Something else may have taken it.
      if (document.activeElement !== document.body) return;
      places.find((place) => place?.isConnected)?.focus({ preventScroll: true });
    });
  };
}
