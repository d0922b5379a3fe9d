/** A `ref` for what stays at the lower edge of the window: toasts, and what is scrolled into view, stay above it. */
export function keepRoomAtFoot(bar: HTMLElement | null): (() => void) | undefined {
  if (!bar) return undefined;
  const { style } = document.documentElement;
  const sizes = new ResizeObserver(() => style.setProperty('--foot-h', `${bar.offsetHeight + 8}px`));
  sizes.observe(bar);
  return () => {
    sizes.disconnect();
    style.removeProperty('--foot-h');
  };
}
