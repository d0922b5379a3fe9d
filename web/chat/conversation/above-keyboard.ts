import { KEEPS_ABOVE_KEYBOARD, keyboardHeight } from '#web/foundation/host/phone-keyboard.ts';

/** A conversation that is less high than this cannot be read. */
const LEAST = 200;

/**
 * A `ref` that keeps its element above a phone's keyboard. Browsers that lay it over the page would push the head of the
 * conversation out of the window to show the box one writes in.
 */
export function aboveKeyboard(element: HTMLDivElement): () => void {
  element.setAttribute(KEEPS_ABOVE_KEYBOARD, '');
  const view = visualViewport;
  const fit = () => {
    const isZoomed = view !== null && view.scale > 1;
    const free = keyboardHeight > 0 || !view ? innerHeight - keyboardHeight : view.height;
    const isCovered = !isZoomed && innerHeight - free > 1;
    if (isCovered && scrollY > 0) scrollTo(0, 0);
    const height = Math.max(LEAST, free - element.getBoundingClientRect().top - scrollY);
    const size = isCovered ? `${height}px` : '';
    if (element.style.maxBlockSize !== size) element.style.maxBlockSize = size;
  };
  const listening = new AbortController();
  const { signal } = listening;
  addEventListener('varno:keyboard', fit, { signal });
  addEventListener('resize', fit, { signal });
  view?.addEventListener('resize', fit, { signal });
  view?.addEventListener('scroll', fit, { signal });
  return () => listening.abort();
}
