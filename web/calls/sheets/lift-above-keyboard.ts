/*
 * Pads the bottom of an element by what a phone's keyboard covers, until the returned cleanup
 * runs.
 */
import { keyboardHeight } from '#web/foundation/host/phone-keyboard.ts';

/** A `ref` that leaves the room below its element to a phone's keyboard. */
export function liftAboveKeyboard(element: HTMLDivElement): () => void {
  const view = visualViewport;
  const lift = () => {
    const isZoomed = view !== null && view.scale > 1;
    // A reported keyboard height goes first. Otherwise a window of 800 with a visible part of 500
    // at offset 0 gives 300. Zooming shrinks that part too, so it is not counted.
    const covered = keyboardHeight || (view && !isZoomed ? innerHeight - view.height - view.offsetTop : 0);
    element.style.paddingBlockEnd = covered > 1 ? `${covered}px` : '';
  };
  const listening = new AbortController();
  const { signal } = listening;
  addEventListener('varno:keyboard', lift, { signal });
  view?.addEventListener('resize', lift, { signal });
  view?.addEventListener('scroll', lift, { signal });
  return () => listening.abort();
}
