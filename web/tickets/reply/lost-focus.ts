/** The ref of a button that comes in the place of what had the focus. */
export function takeLostFocus(button: HTMLButtonElement | null): void {
  if (document.activeElement !== document.body) return;
  button?.focus({ preventScroll: true });
  button?.form?.scrollIntoView?.({ block: 'nearest' });
}
