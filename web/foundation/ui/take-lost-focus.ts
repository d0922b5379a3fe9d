/** The `ref` of what comes in the place of what had the focus. The form that it stands in comes into view whole. */
export function takeLostFocus(element: HTMLElement | null): void {
  if (document.activeElement !== document.body) return;
  element?.focus({ preventScroll: true });
  element?.closest('form')?.scrollIntoView?.({ block: 'nearest' });
}
