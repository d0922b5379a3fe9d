/** Small windows that one drags into a corner of the page. */
import { type CSSProperties, type PointerEvent, useRef, useState } from 'react';

export type Corner = 'tl' | 'tr' | 'bl' | 'br';

/**
 * Pixels kept free between a dragged box and each edge of the viewport.
 */
const MARGIN = 4;
/**
 * A press has to travel this many pixels to count as a drag; let go before that, it is a tap.
 */
const DRAG_FROM = 8;

/** The corner of the quarter that holds the box's centre. */
export function cornerOf(
  left: number,
  top: number,
  width: number,
  height: number,
  viewWidth: number,
  viewHeight: number,
): Corner {
  // The comparison is strict, so a centre exactly on the middle line goes right, and below it
  // bottom. A box at left 300, 100 wide, in a view of 800 has its centre at 350, under 400, and
  // goes left.
  const isLeft = left + width / 2 < viewWidth / 2;
  const isTop = top + height / 2 < viewHeight / 2;
  return `${isTop ? 't' : 'b'}${isLeft ? 'l' : 'r'}`;
}

/**
 * The lower bound is applied last, so a box larger than the view sticks to the left or top margin.
 * A size of 100 in a view of 400 allows values from 4 to 296.
 */
export const clampToViewport = (value: number, size: number, viewSize: number): number =>
  Math.max(MARGIN, Math.min(value, viewSize - size - MARGIN));

type Drag = { x: number; y: number; left: number; top: number; hasMoved: boolean };

/** `onTap`: it was pressed and let go without being moved. */
export function useDragToCorner(corner: Corner, onCorner: (corner: Corner) => void, onTap: () => void) {
  const drag = useRef<Drag | null>(null);
  const [place, setPlace] = useState<CSSProperties | null>(null);

  const end = (): Drag | null => {
    const its = drag.current;
    drag.current = null;
    return its;
  };
  return {
    'data-corner': corner,
    style: place ?? undefined,
    onPointerDown: (event: PointerEvent<HTMLElement>) => {
      // Buttons in it are pressed, not dragged.
      const pressed = (event.target as Element).closest('button');
      if (event.button !== 0 || (pressed && pressed !== event.currentTarget)) return;
      // Without the capture, a fast pointer that leaves the small box would stop sending it moves
      // and the release.
      event.currentTarget.setPointerCapture(event.pointerId);
      const { left, top } = event.currentTarget.getBoundingClientRect();
      drag.current = { x: event.clientX, y: event.clientY, left, top, hasMoved: false };
    },
    onPointerMove: (event: PointerEvent<HTMLElement>) => {
      const its = drag.current;
      if (!its) return;
      const [dx, dy] = [event.clientX - its.x, event.clientY - its.y];
      // Once set it stays set, so a drag that returns to its start does not end as a tap.
      its.hasMoved ||= Math.hypot(dx, dy) >= DRAG_FROM;
      if (!its.hasMoved) return;
      const { offsetWidth: width, offsetHeight: height } = event.currentTarget;
      setPlace({
        inset: 'auto',
        left: clampToViewport(its.left + dx, width, innerWidth),
        top: clampToViewport(its.top + dy, height, innerHeight),
      });
    },
    onPointerUp: (event: PointerEvent<HTMLElement>) => {
      const its = end();
      if (!its) return;
      if (!its.hasMoved) {
        onTap();
        return;
      }
      // Measured while the dragged place still applies; clearing it first could give the old
      // corner.
      const { left, top, width, height } = event.currentTarget.getBoundingClientRect();
      onCorner(cornerOf(left, top, width, height, innerWidth, innerHeight));
      setPlace(null);
    },
    onPointerCancel: () => void end(),
  };
}
