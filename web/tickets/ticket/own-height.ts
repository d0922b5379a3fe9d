/** A `ref` that gives its element its height as `--own-height`, for a place on the screen that depends on it. */
export function withOwnHeight(element: HTMLElement): () => void {
  const sizes = new ResizeObserver(() =>
    element.style.setProperty('--own-height', `${element.offsetHeight}px`),
  );
  sizes.observe(element);
  return () => sizes.disconnect();
}
