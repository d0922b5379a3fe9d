/** Where on a page a pointer is. */
import { clamp, rounded } from '../numbers.ts';

/** As pointer events tell it. */
export type At = { clientX: number; clientY: number };
export type PageSize = { w: number; h: number };
/** In the page's units. `unit`: so much of the page lies under a pixel of the screen. */
export type Spot = { x: number; y: number; unit: number };

/** `element`: what covers the page. Null while that has no size. */
export function spotIn(element: Element | null, { w, h }: PageSize, { clientX, clientY }: At): Spot | null {
  const box = element?.getBoundingClientRect();
  if (!box || box.width === 0 || box.height === 0) return null;
  const { left, top, width, height } = box;
  return { x: ((clientX - left) / width) * w, y: ((clientY - top) / height) * h, unit: w / width };
}

/** Beside the page it is the page's edge. `frame`: that of the `SlideView`, in which the page may be larger than it. */
export function spotOn(frame: Element | null, page: PageSize, at: At, digits: number): Spot | null {
  const spot = spotIn(frame?.firstElementChild ?? frame, page, at);
  return (
    spot && {
      x: rounded(clamp(spot.x, 0, page.w), digits),
      y: rounded(clamp(spot.y, 0, page.h), digits),
      unit: spot.unit,
    }
  );
}
