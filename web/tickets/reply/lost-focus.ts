/** The ref of a button that comes in the place of what had the focus. */
export function takeLostFocus(button: HTMLButtonElement | null): void {
  if (document.activeElement === document.body) button?.focus({ preventScroll: true });
}
