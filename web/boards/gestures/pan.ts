/** Moving the paper: with the hand tool, a mouse's other buttons, a finger or two. */
import type { Point } from '#shared/boards/item-geometry.ts';
import { clamp } from '#shared/boards/view.ts';
import { maxZoom, minZoom } from '#shared/vocabulary/boards.ts';
import { clientPoint, type Desk, type Gesture } from './gesture.ts';

/** In pixels per ms. */
const FLICK_SPEED = 0.3;
const REST_SPEED = 0.03;
/** A finger that rests so long before it lifts does not flick. */
const FLICK_MS = 80;

export type Glide = { start: (vx: number, vy: number) => void; stop: () => void };

/** Paper that was flicked slides on, slower and slower. */
export function createGlide(desk: Pick<Desk, 'view' | 'setView'>): Glide {
  let frame = 0;
  const stop = () => cancelAnimationFrame(frame);
  return {
    stop,
    start: (vx, vy) => {
      stop();
      let [speedX, speedY] = [vx, vy];
      let before = performance.now();
      const step = (now: number) => {
        const dt = clamp(now - before, 1, 32);
        before = now;
        speedX *= 0.995 ** dt;
        speedY *= 0.995 ** dt;
        if (Math.hypot(speedX, speedY) < REST_SPEED) return;
        const view = desk.view();
        desk.setView({ ...view, x: view.x - (speedX * dt) / view.z, y: view.y - (speedY * dt) / view.z });
        // At the edge of the page.
        if (desk.view().x === view.x && desk.view().y === view.y) return;
        frame = requestAnimationFrame(step);
      };
      frame = requestAnimationFrame(step);
    },
  };
}

export function startPan(desk: Desk, event: PointerEvent, glide: Glide): Gesture {
  const { pointerId, pointerType } = event;
  let last = clientPoint(event);
  let lastAt = performance.now();
  let hasMoved = false;
  let speed: Point = { x: 0, y: 0 };

  return {
    kind: 'pan',
    pointerId,
    pointerType,
    move: (event) => {
      const at = clientPoint(event);
      const [dx, dy] = [at.x - last.x, at.y - last.y];
      if (!hasMoved && Math.hypot(dx, dy) < 1) return;
      hasMoved = true;
      const now = performance.now();
      const dt = Math.max(1, now - lastAt);
      speed = { x: 0.6 * speed.x + (0.4 * dx) / dt, y: 0.6 * speed.y + (0.4 * dy) / dt };
      last = at;
      lastAt = now;
      const { x, y, z } = desk.view();
      desk.setView({ x: x - dx / z, y: y - dy / z, z });
    },
    end: (isCancelled) => {
      const isFlick =
        pointerType === 'touch' &&
        !isCancelled &&
        hasMoved &&
        performance.now() - lastAt < FLICK_MS &&
        Math.hypot(speed.x, speed.y) > FLICK_SPEED;
      if (isFlick) glide.start(speed.x, speed.y);
    },
    drop: () => {},
  };
}

/** Two fingers hold two points of the paper. `fingers` holds where all of them are, and is kept by the caller. */
export function startPinch(desk: Desk, fingers: ReadonlyMap<number, Point>): Gesture {
  let before = [...fingers.values()];
  return {
    kind: 'pinch',
    pointerId: null,
    pointerType: 'touch',
    move: () => {
      const now = [...fingers.values()];
      const [a, b] = before;
      const [c, d] = now;
      before = now;
      if (now.length !== 2 || !a || !b || !c || !d) return;
      const view = desk.view();
      const spread = (p: Point, q: Point) => Math.max(1, Math.hypot(p.x - q.x, p.y - q.y));
      const middle = (p: Point, q: Point) => desk.screenPoint({ x: (p.x + q.x) / 2, y: (p.y + q.y) / 2 });
      const z = clamp((view.z * spread(c, d)) / spread(a, b), minZoom, maxZoom);
      const [from, to] = [middle(a, b), middle(c, d)];
      desk.setView({ x: view.x + from.x / view.z - to.x / z, y: view.y + from.y / view.z - to.y / z, z });
    },
    end: () => {},
    drop: () => {},
  };
}
