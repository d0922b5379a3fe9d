/**
 * What fingers, pen, mouse and wheel do with the picture in the viewer: zoom, move it about, go to the next one, drag it
 * down to close. Every move shows at once, past the page's rendering.
 */
import { clamp } from '../numbers.ts';

export const VIEWER_MAX_ZOOM = 5;
const VIEWER_TAP_ZOOM = 2.5;
const VIEWER_DOUBLE_TAP_MS = 260;
/**
 * Pixels of travel that turn a press into a drag; a press that stays below them ends as a tap.
 */
const VIEWER_DRAG_SLOP = 8;
const VIEWER_SLIDE_MS = 250;
const CLOSE_MS = 200;

/** How far two fingers may shrink and stretch it until they let go. */
const PINCH_LIMITS = [0.6, 1.25 * VIEWER_MAX_ZOOM] as const;

export type ViewerGestures = {
  /** For another picture. */
  reset: () => void;
  /** 0 shows the whole picture again. */
  zoomBy: (factor: number) => void;
  stop: () => void;
};

type GestureOptions = {
  /** The current slide is a picture. */
  isPicture: () => boolean;
  hasMany: () => boolean;
  go: (step: 1 | -1) => void;
  close: () => void;
  toggleBars: () => void;
  onZoom: (zoomed: boolean) => void;
};

/** The parts of the viewer that move. */
type GestureParts = {
  stage: HTMLElement;
  track: HTMLElement;
  backdrop: HTMLElement;
  /** The layer around the current picture. */
  picture: () => HTMLElement | null;
};

/**
 * One finger starts as `pending` and gets its drag mode once, when it has moved far enough.
 * `locked` is a drag that means nothing here, like one upwards, and is ignored until it is lifted.
 */
type Mode = 'none' | 'pending' | 'pan' | 'slide' | 'dismiss' | 'locked' | 'pinch';
type Spot = { x: number; y: number };
const ORIGIN: Spot = { x: 0, y: 0 };

/**
 * The handlers share `scale`, `offset` and `mode`, and write styles straight to the elements.
 * `place` keeps the picture inside its limits; pinching and panning set the offset without it, so
 * lifting calls `place` to settle the picture. Once a slide or the closing has begun, `isBusy`
 * holds off pointers and wheel until the caller calls `reset`.
 */
export function watchViewerGestures(parts: GestureParts, options: GestureOptions): ViewerGestures {
  const { stage, track, backdrop } = parts;
  const listening = new AbortController();
  const { signal } = listening;
  const fingers = new Map<number, Spot>();
  let scale = 1;
  let offset = ORIGIN;
  let mode: Mode = 'none';
  /** A slide or the closing is running by itself. */
  let isBusy = false;
  let start = ORIGIN;
  let last = { ...ORIGIN, at: 0 };
  let velocity = ORIGIN;
  let panStart = ORIGIN;
  // The state when the second finger came down; each move of a pinch is worked out from it.
  let pinch = { distance: 1, scale: 1, offset: ORIGIN, middle: ORIGIN };
  let lastTap = { ...ORIGIN, at: Number.NEGATIVE_INFINITY };
  let tapTimer: ReturnType<typeof setTimeout> | undefined;
  let moved: HTMLElement | null = null;

  /** How far the picture reaches past the stage on each side. */
  function limits(zoom = scale): Spot {
    // A picture 400 wide at zoom 2.5 on a stage 400 wide is 1000 wide, so it may move 300 to
    // either side. While its size is unknown the limits are 0.
    const { width, height } = shownSize(parts.picture()?.querySelector('img'));
    return {
      x: Math.max(0, (width * zoom - stage.clientWidth) / 2),
      y: Math.max(0, (height * zoom - stage.clientHeight) / 2),
    };
  }

  function moveLayer(transform: string, transition = 'none'): void {
    const layer = parts.picture();
    // The picture that was the current one is a neighbour now, and whole.
    if (moved && moved !== layer) moved.removeAttribute('style');
    moved = layer;
    if (layer) Object.assign(layer.style, { transform, transition });
  }

  function show(animated: boolean): void {
    const isAtRest = scale === 1 && offset.x === 0 && offset.y === 0;
    moveLayer(
      isAtRest ? '' : `translate(${offset.x}px, ${offset.y}px) scale(${scale})`,
      animated ? 'transform 0.25s ease' : 'none',
    );
    options.onZoom(scale > 1.01);
  }

  function place(zoom: number, { x, y }: Spot, animated: boolean): void {
    const most = limits(zoom);
    scale = zoom;
    offset = { x: clamp(x, -most.x, most.x), y: clamp(y, -most.y, most.y) };
    show(animated);
  }

  /** The offset that leaves the point of the picture that was under one spot of the window under another one. */
  function offsetFor(zoom: number, to: Spot, from = { scale, offset, at: to }): Spot {
    const box = stage.getBoundingClientRect();
    const centre = { x: box.left + box.width / 2, y: box.top + box.height / 2 };
    // For a stage centred at 200 and a whole picture, zooming to 2.5 at 300 gives 100 - 100 / 1 *
    // 2.5 = -150: the picture moves left so that the tapped point stays under the finger.
    const along = (axis: 'x' | 'y') =>
      to[axis] - centre[axis] - ((from.at[axis] - centre[axis] - from.offset[axis]) / from.scale) * zoom;
    return { x: along('x'), y: along('y') };
  }

  const zoomAbout = (zoom: number, at: Spot, animated: boolean) =>
    place(zoom, zoom === 1 ? ORIGIN : offsetFor(zoom, at), animated);

  function moveTrack(x: number, animated: boolean): void {
    track.style.transition = animated ? `transform ${VIEWER_SLIDE_MS}ms ease-out` : 'none';
    track.style.transform = x === 0 ? '' : `translateX(${x}px)`;
  }

  function fadeBackdrop(opacity: number, animated: boolean): void {
    backdrop.style.transition = animated ? `opacity ${CLOSE_MS}ms` : 'none';
    backdrop.style.opacity = opacity === 1 ? '' : String(opacity);
  }

  function undoDismissal(): void {
    fadeBackdrop(1, true);
    show(true);
  }

  const between = (): { distance: number; middle: Spot } => {
    const [one = ORIGIN, other = one] = fingers.values();
    // The distance is never 0, because a pinch divides by it.
    return {
      distance: Math.hypot(other.x - one.x, other.y - one.y) || 1,
      middle: { x: (one.x + other.x) / 2, y: (one.y + other.y) / 2 },
    };
  };

  stage.addEventListener(
    'pointerdown',
    (event) => {
      const { pointerId, pointerType, button, target } = event;
      // Buttons, links and videos keep their own presses; a captured pointer would send its events
      // to the stage instead.
      const isControl = target instanceof Element && target.closest('button, a, video');
      if (!options.isPicture() || isBusy || isControl || (pointerType === 'mouse' && button !== 0)) return;
      stage.setPointerCapture(pointerId);
      fingers.set(pointerId, spotOf(event));
      if (fingers.size === 1) {
        mode = 'pending';
        start = spotOf(event);
        last = { ...start, at: event.timeStamp };
        velocity = ORIGIN;
        panStart = offset;
      } else if (fingers.size === 2) {
        // A second finger ends what the first began, so the track or backdrop goes back before the
        // pinch starts.
        if (mode === 'slide') moveTrack(0, true);
        if (mode === 'dismiss') undoDismissal();
        mode = 'pinch';
        pinch = { ...between(), scale, offset };
      }
    },
    { signal },
  );

  stage.addEventListener(
    'pointermove',
    (event) => {
      if (!fingers.has(event.pointerId) || isBusy) return;
      const now = spotOf(event);
      fingers.set(event.pointerId, now);
      // Two events with the same time would divide by zero, so the speed, in pixels per
      // millisecond, stays as it was.
      const passed = event.timeStamp - last.at;
      if (passed > 0) {
        velocity = { x: (now.x - last.x) / passed, y: (now.y - last.y) / passed };
        last = { ...now, at: event.timeStamp };
      }
      const way = { x: now.x - start.x, y: now.y - start.y };
      if (mode === 'pending' && Math.hypot(way.x, way.y) >= VIEWER_DRAG_SLOP) mode = dragOf(way);
      if (mode === 'pinch') {
        const { distance, middle } = between();
        // Fingers 100 apart at zoom 2 that spread to 150 give zoom 3. Counting from the start of
        // the pinch keeps rounding from adding up, and the point between the fingers stays under
        // them.
        const zoom = clamp((pinch.scale * distance) / pinch.distance, ...PINCH_LIMITS);
        offset = offsetFor(zoom, middle, { ...pinch, at: pinch.middle });
        scale = zoom;
        show(false);
      } else if (mode === 'pan') {
        const most = limits();
        offset = {
          x: rubberBand(panStart.x + way.x, most.x),
          y: rubberBand(panStart.y + way.y, most.y),
        };
        show(false);
      } else if (mode === 'slide') moveTrack(way.x, false);
      else if (mode === 'dismiss') drag(way);
    },
    { signal },
  );

  // Zoomed pictures pan whichever way the finger goes. Otherwise the longer axis decides, and a
  // tie counts as vertical.
  function dragOf({ x, y }: Spot): Mode {
    if (scale > 1.01) return 'pan';
    if (Math.abs(x) > Math.abs(y)) return options.hasMany() ? 'slide' : 'locked';
    return y > 0 ? 'dismiss' : 'locked';
  }

  // Only the styles move; `scale` and `offset` stay, so `undoDismissal` can bring the picture
  // back. At 150 down the backdrop is at 1 - 0.5 * 0.85 = 0.575.
  function drag({ x, y }: Spot): void {
    const down = Math.max(0, y);
    moveLayer(`translate(${x}px, ${down}px) scale(${1 - Math.min(down, 400) / 1400})`);
    fadeBackdrop(1 - Math.min(down / 300, 1) * 0.85, false);
  }

  function lift(event: PointerEvent): void {
    if (!fingers.delete(event.pointerId) || isBusy) return;
    const isCancelled = event.type === 'pointercancel';
    if (mode === 'pinch') {
      endPinch();
      return;
    }
    if (fingers.size > 0) return;
    const way = { x: last.x - start.x, y: last.y - start.y };
    if (mode === 'pending' && !isCancelled) tap(event);
    else if (mode === 'pan') place(scale, offset, true);
    else if (mode === 'slide') endSlide(isCancelled ? 0 : stepOf(way.x));
    else if (mode === 'dismiss') {
      if (!isCancelled && (way.y > 110 || velocity.y > 0.6)) closeDown();
      else undoDismissal();
    }
    mode = 'none';
  }
  stage.addEventListener('pointerup', lift, { signal });
  stage.addEventListener('pointercancel', lift, { signal });

  function endPinch(): void {
    if (fingers.size >= 2) return;
    if (scale < 1) place(1, ORIGIN, true);
    else if (scale > VIEWER_MAX_ZOOM) zoomAbout(VIEWER_MAX_ZOOM, pinch.middle, true);
    else place(scale, offset, true);
    // A finger that is still down goes on as a pan. Its start is set to where it is now and
    // `panStart` to the settled offset, or the picture would jump.
    const [left] = fingers.values();
    mode = left ? 'pan' : 'none';
    start = left ?? ORIGIN;
    panStart = offset;
  }

  // Dragging left gives 1 and dragging right gives -1. On a stage 400 wide it takes more than 80
  // pixels, or a quick flick: 30 to the right at a speed of 0.6 gives -1.
  function stepOf(way: number): 1 | -1 | 0 {
    const far = stage.clientWidth * 0.2;
    if (way < -far || velocity.x < -0.5) return 1;
    return way > far || velocity.x > 0.5 ? -1 : 0;
  }

  function endSlide(step: 1 | -1 | 0): void {
    if (step === 0) {
      moveTrack(0, true);
      return;
    }
    isBusy = true;
    moveTrack(-step * (stage.clientWidth + 16), true);
    setTimeout(() => !signal.aborted && options.go(step), VIEWER_SLIDE_MS);
  }

  function closeDown(): void {
    isBusy = true;
    moveLayer(`translateY(${stage.clientHeight}px) scale(0.7)`, `transform ${CLOSE_MS}ms ease-in`);
    fadeBackdrop(0, true);
    setTimeout(() => !signal.aborted && options.close(), CLOSE_MS);
  }

  function tap(event: PointerEvent): void {
    const at = spotOf(event);
    const isDouble =
      event.timeStamp - lastTap.at < VIEWER_DOUBLE_TAP_MS &&
      Math.hypot(at.x - lastTap.x, at.y - lastTap.y) <= 30;
    // Stops the first tap's timer, so a double tap zooms without toggling the bars.
    clearTimeout(tapTimer);
    if (isDouble) {
      lastTap = { ...ORIGIN, at: Number.NEGATIVE_INFINITY };
      zoomAbout(scale > 1.01 ? 1 : VIEWER_TAP_ZOOM, at, true);
      return;
    }
    lastTap = { ...at, at: event.timeStamp };
    if (event.pointerType !== 'mouse') tapTimer = setTimeout(options.toggleBars, VIEWER_DOUBLE_TAP_MS);
  }

  stage.addEventListener(
    'wheel',
    (event) => {
      if (!options.isPicture()) return;
      // Needs the listener to be not passive. It comes before the busy check so that the page does
      // not scroll during a slide either.
      event.preventDefault();
      if (isBusy) return;
      // The exponent makes equal turns up and down cancel out: -100 gives about 1.22 and 100 about
      // 0.82. Browsers report a trackpad pinch as a wheel with `ctrlKey`, whose steps are small,
      // hence the larger rate.
      const factor = Math.exp(-event.deltaY * (event.ctrlKey ? 0.01 : 0.002));
      zoomAbout(clamp(scale * factor, 1, VIEWER_MAX_ZOOM), spotOf(event), false);
    },
    { passive: false, signal },
  );
  // Or the platform would zoom the page as well.
  stage.addEventListener('gesturestart', (event) => options.isPicture() && event.preventDefault(), {
    signal,
  });

  return {
    // Ends the busy state after a slide or closing. Fingers still down are forgotten, so their
    // moves do nothing until they press again.
    reset: () => {
      clearTimeout(tapTimer);
      scale = 1;
      offset = ORIGIN;
      isBusy = false;
      mode = 'none';
      fingers.clear();
      moveTrack(0, false);
      fadeBackdrop(1, false);
      show(false);
    },
    zoomBy: (factor) => {
      const { left, top, width, height } = stage.getBoundingClientRect();
      const zoom = factor === 0 ? 1 : clamp(scale * factor, 1, VIEWER_MAX_ZOOM);
      zoomAbout(zoom, { x: left + width / 2, y: top + height / 2 }, true);
    },
    // Aborting removes every listener and also keeps a running slide or closing from calling `go`
    // or `close`.
    stop: () => {
      listening.abort();
      clearTimeout(tapTimer);
    },
  };
}

const spotOf = ({ clientX: x, clientY: y }: MouseEvent): Spot => ({ x, y });

/** A picture fits into its box, which is as large as the stage. */
function shownSize(image?: HTMLImageElement | null): { width: number; height: number } {
  const { clientWidth, clientHeight, naturalWidth, naturalHeight } = image ?? {};
  if (!clientWidth || !clientHeight || !naturalWidth || !naturalHeight) return { width: 0, height: 0 };
  const fitting = Math.min(clientWidth / naturalWidth, clientHeight / naturalHeight);
  // A 200 by 100 picture in a 400 by 800 box fits at 2. With `contain` it counts as 400 by 200,
  // otherwise as its own size.
  const isEnlarged = getComputedStyle(image as Element).objectFit === 'contain';
  const scale = isEnlarged ? fitting : Math.min(1, fitting);
  return { width: naturalWidth * scale, height: naturalHeight * scale };
}

/** Past its edge a picture follows the finger a third of the way. */
function rubberBand(value: number, limit: number): number {
  // With a limit of 100, a value of 130 gives 100 + 30 / 3 = 110.
  const inside = clamp(value, -limit, limit);
  return inside + (value - inside) / 3;
}
