const SMALLEST = 0.85;

/** Makes an e-mail that is a little too wide smaller. What is still too wide then scrolls sideways. */
function fitMail(content: HTMLElement): void {
  content.style.zoom = '';
  const { clientWidth, scrollWidth } = content;
  if (clientWidth > 0 && scrollWidth > clientWidth + 1) {
    content.style.zoom = String(Math.max(SMALLEST, clientWidth / scrollWidth));
  }
}

/**
 * Fits it now and whenever its place gets another width or one of its pictures has loaded. Returns what ends that. Each
 * time the browser lays out the whole e-mail twice, so nothing else may cause it.
 */
export function keepFitting(root: HTMLElement, content: HTMLElement): () => void {
  let frame = 0;
  let width = root.clientWidth;
  const fitSoon = () => {
    cancelAnimationFrame(frame);
    frame = requestAnimationFrame(() => fitMail(content));
  };
  fitMail(content);
  const watcher = new ResizeObserver(() => {
    if (root.clientWidth === width) return;
    width = root.clientWidth;
    fitSoon();
  });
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
