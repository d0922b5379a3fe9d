const SMALLEST = 0.85;

/** Makes an e-mail that is a little too wide smaller. What is still too wide then scrolls sideways. */
function fitMail(content: HTMLElement): void {
  content.style.zoom = '';
  const { clientWidth, scrollWidth } = content;
  if (clientWidth > 0 && isTooWide(content)) {
    content.style.zoom = String(Math.max(SMALLEST, clientWidth / scrollWidth));
  }
}

const isTooWide = ({ clientWidth, scrollWidth }: HTMLElement) => scrollWidth > clientWidth + 1;

/** Whether the beginning keeps its size, however wide the rest is. */
export const isFitted = (content: HTMLElement, widest: number): boolean =>
  content.style.zoom === String(SMALLEST) || widest <= Math.max(content.clientWidth, content.scrollWidth);

/** For an e-mail of which more has come. Most are as wide as they begin, and are not laid out a second time. */
export function fitAgain(content: HTMLElement): void {
  if (content.style.zoom !== String(SMALLEST) && isTooWide(content)) fitMail(content);
}

/**
 * Fits it now and whenever its place gets another width or one of its pictures has loaded. Returns what ends that. Each
 * time the browser lays out the whole e-mail twice, so nothing else may cause it.
 */
export function keepFitting(root: HTMLElement, content: HTMLElement): () => void {
  let frame = 0;
  fitMail(content);
  let width = root.clientWidth;
  const fitSoon = () => {
    cancelAnimationFrame(frame);
    frame = requestAnimationFrame(() => fitMail(content));
  };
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
