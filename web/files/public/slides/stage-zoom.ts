/** Zooming what a stage shows with fingers, double taps and the wheel. Nothing is drawn anew meanwhile: it only moves. */
import { type CSSProperties, useCallback, useEffect, useRef, useState } from 'react';
import { useSettled } from '#web/foundation/use-settled.ts';
import { MOST_STAGE_ZOOM, panView, pinchView, toggleTapZoom, wheelView, type ZoomView } from './zoom-view.ts';

const DOUBLE_TAP = { ms: 350, pixels: 30 };
/** After a double tap browsers tell of a double click as well. */
const TOUCHED_MS = 800;
const NEVER = Number.NEGATIVE_INFINITY;
const REST_MS = 400;

type Zoomed = {
  view: ZoomView | null;
  reset: () => void;
  /** For what lies on the stage: it moves that. */
  style: CSSProperties | undefined;
  /** How many times larger it shows, as of the last rest: for whoever can draw it sharper then. */
  closeness: number;
};

/** Another stage, or one that is switched off, shows the whole. */
export function useStageZoom(stage: HTMLElement | null, isOn: boolean): Zoomed {
  const [view, setView] = useState<ZoomView | null>(null);
  const [rested] = useSettled(view, REST_MS);
  const zoom = useRef<StageZoom>(null);
  useEffect(() => {
    if (!stage || !isOn) return undefined;
    const its = zoomStage(stage, setView);
    zoom.current = its;
    return () => {
      its.reset();
      its.stop();
    };
  }, [stage, isOn]);
  const reset = useCallback(() => zoom.current?.reset(), []);
  if (!view) return { view, reset, style: undefined, closeness: 1 };
  const style = {
    transform: `scale(${view.z}) translate(${-view.x}px, ${-view.y}px)`,
    transformOrigin: '0 0',
    // The browser moves one picture of it, and makes a sharp one at rest.
    willChange: view === rested ? undefined : 'transform',
  };
  return { view, reset, style, closeness: rested?.z ?? 1 };
}

type StageZoom = { reset: () => void; stop: () => void };

function zoomStage(stage: HTMLElement, onView: (view: ZoomView | null) => void): StageZoom {
  const listening = new AbortController();
  const { signal } = listening;
  const pointers = new Map<number, { x: number; y: number }>();
  let view: ZoomView | null = null;
  let hasMoved = false;
  let lastTap = { at: NEVER, x: 0, y: 0 };
  let touchedAt = NEVER;
  const { touchAction } = stage.style;
  stage.style.touchAction = 'none';

  const show = (next: ZoomView | null) => {
    view = next;
    onView(next);
  };
  const spotOf = ({ clientX, clientY }: MouseEvent) => {
    const { left, top } = stage.getBoundingClientRect();
    return { x: clientX - left, y: clientY - top };
  };
  const size = () => ({ w: stage.clientWidth, h: stage.clientHeight });
  const toggle = (x: number, y: number) => show(toggleTapZoom(view, x, y, size()));

  stage.addEventListener(
    'pointerdown',
    (event) => {
      // Captured here, a press would never reach its button.
      if (event.target instanceof Element && event.target.closest('button')) return;
      pointers.set(event.pointerId, spotOf(event));
      if (event.pointerType !== 'mouse') touchedAt = event.timeStamp;
      hasMoved = pointers.size > 1;
      try {
        stage.setPointerCapture(event.pointerId);
      } catch {
        // It has left again already.
      }
    },
    { signal },
  );
  stage.addEventListener(
    'pointermove',
    (event) => {
      const before = pointers.get(event.pointerId);
      if (!before) return;
      const now = spotOf(event);
      pointers.set(event.pointerId, now);
      const others = [...pointers].filter(([id]) => id !== event.pointerId);
      const [[, other] = []] = others;
      if (other && others.length === 1) {
        hasMoved = true;
        show(pinchView(view, before, other, now, other, size(), MOST_STAGE_ZOOM));
      } else if (view && !other && (now.x !== before.x || now.y !== before.y)) {
        hasMoved = true;
        show(panView(view, now.x - before.x, now.y - before.y, size()));
      }
    },
    { signal },
  );
  const lift = (event: PointerEvent) => {
    const wasHere = pointers.delete(event.pointerId);
    const isTap = wasHere && event.type === 'pointerup' && event.pointerType !== 'mouse';
    if (!isTap || hasMoved || pointers.size > 0) return;
    const { x, y } = spotOf(event);
    const isDouble =
      event.timeStamp - lastTap.at < DOUBLE_TAP.ms &&
      Math.hypot(x - lastTap.x, y - lastTap.y) < DOUBLE_TAP.pixels;
    lastTap = { at: isDouble ? NEVER : event.timeStamp, x, y };
    if (isDouble) toggle(x, y);
  };
  stage.addEventListener('pointerup', lift, { signal });
  stage.addEventListener('pointercancel', lift, { signal });
  stage.addEventListener(
    'wheel',
    (event) => {
      if (!event.ctrlKey && !event.metaKey) return;
      event.preventDefault();
      const { x, y } = spotOf(event);
      show(wheelView(view, event.deltaY, x, y, size(), MOST_STAGE_ZOOM));
    },
    { passive: false, signal },
  );
  stage.addEventListener(
    'dblclick',
    (event) => {
      if (event.timeStamp - touchedAt < TOUCHED_MS) return;
      const { x, y } = spotOf(event);
      toggle(x, y);
    },
    { signal },
  );
  return {
    reset: () => show(null),
    stop: () => {
      listening.abort();
      stage.style.touchAction = touchAction;
    },
  };
}
