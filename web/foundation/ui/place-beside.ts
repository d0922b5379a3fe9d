import { keyboardHeight } from '../host/phone-keyboard.ts';

/** Which edge of the button the floating part keeps to, and whether it opens above it. Mirrored from right to left. */
export type Side = { align: 'right' | 'left' | 'center'; up: boolean };

const GAP = 4;
/** What stays free between the floating part and the edge of the window. */
const MARGIN = 8;

/** From where to where a phone's keyboard leaves the page free. */
export function visibleHeight(): { from: number; to: number } {
  const { offsetTop, height } = visualViewport ?? {
    offsetTop: 0,
    height: document.documentElement.clientHeight,
  };
  const to = offsetTop + height;
  // Inside the phone app the view tells nothing of it. Elsewhere it alone is right, also while somebody has zoomed in.
  return { from: offsetTop, to: keyboardHeight > 0 ? Math.min(to, innerHeight - keyboardHeight) : to };
}

/** Puts a floating element of the top layer beside its button, inside the window, on the side that has room. */
export function placeBeside(floating: HTMLElement, button: HTMLElement, { align, up }: Side): void {
  const at = button.getBoundingClientRect();
  const { clientWidth, clientHeight } = document.documentElement;
  const visible = visibleHeight();
  const above = at.top - visible.from - GAP - MARGIN;
  const below = visible.to - at.bottom - GAP - MARGIN;
  const height = floating.scrollHeight;
  const goesUp = up ? above >= height || above > below : below < height && above > below;

  const width = floating.offsetWidth;
  const mirrored = document.documentElement.dir === 'rtl';
  const atRight = mirrored ? align === 'left' : align === 'right';
  let left = atRight ? at.right - width : at.left;
  if (align === 'center') left = at.left + (at.width - width) / 2;
  left = Math.max(MARGIN, Math.min(left, clientWidth - width - MARGIN));

  Object.assign(floating.style, {
    left: `${left}px`,
    top: goesUp ? 'auto' : `${at.bottom + GAP}px`,
    bottom: goesUp ? `${clientHeight - at.top + GAP}px` : 'auto',
    maxHeight: `${Math.max(goesUp ? above : below, 0)}px`,
  });
}
