/** Zooming pages with two fingers, double taps and the wheel. */
import { clamp } from '../numbers.ts';

type Zoomed = {
  zoom: () => number;
  zoomTo: (zoom: number, x: number, y: number) => void;
  doubleTap: boolean;
};

export type PinchPreview = { isPinching: () => boolean; endPreview: () => void; stop: () => void };

const DOUBLE_TAP_ZOOM = 2.5;
const DOUBLE_TAP_MS = 300;
const DOUBLE_TAP_PX = 30;

/**
 * The first five fields are fixed when the second finger lands, with x and y as the middle between
 * the fingers. Each move replaces factor and at, which lift hands on as the real zoom.
 */
type Pinch = { distance: number; x: number; y: number; left: number; top: number; factor: number; at: Spot };
type Spot = { x: number; y: number };

/** While two fingers move, the column is only shown larger or smaller: the real zoom comes once, at the end. */
export function watchZoomGestures(
  host: HTMLElement,
  column: HTMLElement,
  { zoom, zoomTo, doubleTap }: Zoomed,
): PinchPreview {
  const listening = new AbortController();
  const { signal } = listening;
  let pinch: Pinch | undefined;
  let lastTap = { at: 0, x: 0, y: 0 };
  let isTap = false;

  function endPreview(): void {
    pinch = undefined;
    column.style.transform = '';
  }
  // Anything up to 1.05 counts as not zoomed: 1.04 goes to 2.5, while 1.2 goes back to 1.
  const toggleZoom = ({ x, y }: Spot) => zoomTo(zoom() > 1.05 ? 1 : DOUBLE_TAP_ZOOM, x, y);

  host.addEventListener(
    'touchstart',
    (event) => {
      // A second finger or a move clears this, so the last finger of a pinch is not taken for a
      // tap.
      isTap = event.touches.length === 1;
      if (event.touches.length !== 2) return;
      event.preventDefault();
      const { distance, middle } = betweenFingers(event.touches);
      const { left, top } = column.getBoundingClientRect();
      pinch = { distance: distance || 1, ...middle, left, top, factor: 1, at: middle };
    },
    { passive: false, signal },
  );
  host.addEventListener(
    'touchmove',
    (event) => {
      isTap = false;
      if (!pinch || event.touches.length < 2) return;
      event.preventDefault();
      const { distance, middle } = betweenFingers(event.touches);
      // The limits hold for the resulting zoom, not for the factor: at zoom 2, fingers going from
      // 100 to 500 px apart ask for 10, get 7.2, and the factor becomes 3.6.
      pinch.factor = clamp((zoom() * distance) / pinch.distance, 0.7, 7.2) / zoom();
      pinch.at = middle;
      column.style.transformOrigin = `${pinch.x - pinch.left}px ${pinch.y - pinch.top}px`;
      column.style.transform = `translate(${middle.x - pinch.x}px, ${middle.y - pinch.y}px) scale(${pinch.factor})`;
    },
    { passive: false, signal },
  );
  const lift = (event: TouchEvent) => {
    // The pinch is not cleared here: isPinching stays true and the column keeps its transform
    // until endPreview is called.
    if (pinch && event.touches.length < 2) {
      zoomTo(zoom() * pinch.factor, pinch.at.x, pinch.at.y);
      return;
    }
    const [finger] = event.changedTouches;
    if (!doubleTap || !finger || !isTap || event.type === 'touchcancel') return;
    const tap = { at: event.timeStamp, x: finger.clientX, y: finger.clientY };
    const isDouble =
      tap.at - lastTap.at < DOUBLE_TAP_MS && Math.hypot(tap.x - lastTap.x, tap.y - lastTap.y) < DOUBLE_TAP_PX;
    // After a double tap the memory is emptied, so a third quick tap begins a new pair.
    lastTap = isDouble ? { at: 0, x: 0, y: 0 } : tap;
    if (!isDouble) return;
    // Keeps the browser from making mouse events of this touch, whose dblclick would toggle the
    // zoom back.
    event.preventDefault();
    toggleZoom(tap);
  };
  host.addEventListener('touchend', lift, { signal });
  host.addEventListener('touchcancel', lift, { signal });
  if (doubleTap) {
    host.addEventListener('dblclick', ({ clientX: x, clientY: y }) => toggleZoom({ x, y }), { signal });
  }
  host.addEventListener(
    'wheel',
    (event) => {
      // Browsers report a pinch on a trackpad as a wheel event with ctrlKey set; plain scrolling
      // passes through.
      if (!event.ctrlKey) return;
      event.preventDefault();
      // The exponent makes equal steps cancel out: a deltaY of -100 multiplies by about 2.72, and
      // 100 divides by the same.
      zoomTo(zoom() * Math.exp(-0.01 * event.deltaY), event.clientX, event.clientY);
    },
    { passive: false, signal },
  );
  host.addEventListener('gesturestart', (event) => event.preventDefault(), { signal });
  return { isPinching: () => pinch !== undefined, endPreview, stop: () => listening.abort() };
}

function betweenFingers([one, other]: Iterable<Touch>): { distance: number; middle: Spot } {
  const [x1 = 0, y1 = 0, x2 = 0, y2 = 0] = [one?.clientX, one?.clientY, other?.clientX, other?.clientY];
  return { distance: Math.hypot(x2 - x1, y2 - y1), middle: { x: (x1 + x2) / 2, y: (y1 + y2) / 2 } };
}
