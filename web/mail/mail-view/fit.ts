const SMALLEST = 0.85;

/** Makes an e-mail that is a little too wide smaller. What is still too wide then scrolls sideways. */
export function fitMail(content: HTMLElement): void {
  content.style.zoom = '';
  const { clientWidth, scrollWidth } = content;
  if (clientWidth > 0 && scrollWidth > clientWidth + 1) {
    content.style.zoom = String(Math.max(SMALLEST, clientWidth / scrollWidth));
  }
}

/** Fits it now and whenever its place or one of its pictures gets another size. Returns what ends that. */
export function keepFitting(root: HTMLElement, content: HTMLElement): () => void {
  let frame = 0;
  const fitSoon = () => {
    cancelAnimationFrame(frame);
    frame = requestAnimationFrame(() => fitMail(content));
  };
  fitMail(content);
  const watcher = new ResizeObserver(fitSoon);
  watcher.observe(root);
  // Pictures tell only themselves that they have loaded.
  root.addEventListener('load', fitSoon, { capture: true });
  return () => {
    cancelAnimationFrame(frame);
    watcher.disconnect();
    root.removeEventListener('load', fitSoon, { capture: true });
    content.style.zoom = '';
  };
}
