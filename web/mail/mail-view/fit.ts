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

/** Elements. They mostly tell how wide an e-mail is. */
const BEGINNING = 300;

/**
 * The same for an e-mail that has just been built. A long one is measured by its beginning first, so that all of it is laid out
 * only once.
 */
function fitNewMail(root: HTMLElement, content: HTMLElement): void {
  const rest = restOf(content);
  if (rest.length > 0) {
    for (const element of rest) element.classList.add(LATER);
    // Or the page would be too short for a moment, and lose its place.
    root.style.minBlockSize = '300000px';
    fitMail(content);
    root.style.minBlockSize = '';
    for (const element of rest) element.classList.remove(LATER);
    if (content.style.zoom === String(SMALLEST) || !isTooWide(content)) return;
  }
  fitMail(content);
}

const LATER = 'halvo-later';

/** What follows its first elements, at every level. */
function restOf(content: HTMLElement): Element[] {
  const walker = document.createTreeWalker(content, NodeFilter.SHOW_ELEMENT);
  for (let count = 0; count < BEGINNING; count += 1) if (!walker.nextNode()) return [];
  const rest: Element[] = [];
  for (let level: Element | null = walker.currentNode as Element; level && level !== content; ) {
    for (let next = level.nextElementSibling; next; next = next.nextElementSibling) rest.push(next);
    level = level.parentElement;
  }
  return rest;
}

/**
 * Fits it now and whenever its place gets another width or one of its pictures has loaded. Returns what ends that. Each
 * time the browser lays out the whole e-mail twice, so nothing else may cause it.
 */
export function keepFitting(root: HTMLElement, content: HTMLElement): () => void {
  let frame = 0;
  fitNewMail(root, content);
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
