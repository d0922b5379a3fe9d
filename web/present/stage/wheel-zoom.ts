/** Looking closer with the wheel, or with two fingers on a trackpad, which browsers tell of in ways of their own. */
import { MOST_STAGE_ZOOM, panView, type ZoomView, zoomViewAt } from '#web/files/public/slides/zoom-view.ts';
import type { PresenterSession } from '../presenting/presenter-session.ts';

/** Pixels, lines and pages. */
const UNITS = [1, 16, 400];
const SPEED = 0.01;
/** So long after the last turn of the wheel it is over. */
const REST_MS = 200;

/** Of Safari. */
type GestureEvent = UIEvent & { scale: number; clientX: number; clientY: number };
type At = { clientX: number; clientY: number };

/** `frame`: that of the `SlideView`. Answers what ends it. */
export function zoomByWheel(
  stage: HTMLElement,
  frame: () => HTMLElement | null,
  { store, lookAt }: Pick<PresenterSession, 'store' | 'lookAt'>,
): () => void {
  const listening = new AbortController();
  // React hears wheels too late to keep the browser from zooming the whole app.
  const options = { passive: false, signal: listening.signal };
  const touches = new Set<number>();
  let resting: ReturnType<typeof setTimeout> | undefined;
  let scale = 1;

  const viewNow = (): ZoomView | null => store.get().state.view ?? null;
  /** Where the slide shows, and its size in its own units. */
  const shown = () => {
    const { doc, state } = store.get();
    const page = doc?.at(state.slide);
    const box = frame()?.getBoundingClientRect();
    return page && box && box.width > 0 && !state.black ? { page, box } : null;
  };

  function zoom({ clientX, clientY }: At, factor: number): void {
    const now = shown();
    if (!now) return;
    const { page, box } = now;
    const view = viewNow();
    const { x, y, z } = view ?? { x: 0, y: 0, z: 1 };
    const atX = x + ((clientX - box.left) / box.width) * (page.w / z);
    const atY = y + ((clientY - box.top) / box.height) * (page.h / z);
    lookAt(zoomViewAt(view, factor, atX, atY, page.w, page.h, MOST_STAGE_ZOOM), false);
  }
  function pan(pixelsX: number, pixelsY: number): void {
    const now = shown();
    const view = viewNow();
    if (!now || !view) return;
    const { page, box } = now;
    const [x, y] = [(pixelsX / box.width) * page.w, (pixelsY / box.height) * page.h];
    lookAt(panView(view, -x, -y, page), false);
  }
  const settle = () => {
    clearTimeout(resting);
    resting = undefined;
    lookAt(viewNow(), true);
  };

  stage.addEventListener(
    'wheel',
    (event) => {
      if (!event.ctrlKey && !viewNow()) return;
      event.preventDefault();
      const unit = UNITS[event.deltaMode] ?? 1;
      if (event.ctrlKey) zoom(event, Math.exp(-event.deltaY * unit * SPEED));
      else pan(event.deltaX * unit, event.deltaY * unit);
      clearTimeout(resting);
      resting = setTimeout(settle, REST_MS);
    },
    options,
  );

  // Safari tells of fingers on the screen so, too: those are pointers already.
  const touch = ({ type, pointerType, pointerId }: PointerEvent) => {
    if (type === 'pointerdown' && pointerType === 'touch') touches.add(pointerId);
    else touches.delete(pointerId);
  };
  for (const kind of ['pointerdown', 'pointerup', 'pointercancel'] as const) {
    stage.addEventListener(kind, touch, options);
  }
  for (const kind of ['gesturestart', 'gesturechange', 'gestureend']) {
    stage.addEventListener(
      kind,
      (event) => {
        event.preventDefault();
        if (touches.size > 0) return;
        const gesture = event as GestureEvent;
        if (kind === 'gesturechange') zoom(gesture, gesture.scale / scale);
        scale = kind === 'gesturechange' ? gesture.scale : 1;
        if (kind === 'gestureend') settle();
      },
      options,
    );
  }
  return () => {
    if (resting !== undefined) settle();
    listening.abort();
  };
}
