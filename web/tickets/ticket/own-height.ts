/**
 * A `ref` that gives its element its height as `--own-height`, for a place on the screen that depends on it. While the
 * pointer is over the element, it stays where it is: what somebody is about to press must not move.
 */
export function withOwnHeight(element: HTMLElement): () => void {
  const tell = () => {
    if (!element.matches(':hover')) element.style.setProperty('--own-height', `${element.offsetHeight}px`);
  };
  const sizes = new ResizeObserver(tell);
  sizes.observe(element);
  element.addEventListener('pointerleave', tell);
  return () => {
    sizes.disconnect();
    element.removeEventListener('pointerleave', tell);
  };
}
