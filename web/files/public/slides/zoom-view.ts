/** Looking closely at something: which part of it shows, and how fingers, wheel and taps change that. */
import { clamp, rounded } from '../../numbers.ts';

/** `x` and `y` are the point that shows in the top left corner; `z` is how many times larger it shows than the whole. */
export type ZoomView = { x: number; y: number; z: number };

type Spot = { x: number; y: number };
type Size = { w: number; h: number };

export const MOST_STAGE_ZOOM = 6;
export const STAGE_TAP_ZOOM = 2.5;

const WHOLE: ZoomView = { x: 0, y: 0, z: 1 };
/** Closer than that it is the whole again. */
const LEAST_ZOOM = 1.01;
const WHEEL_SPEED = 300;

/** The nearest view that shows nothing beyond the edges; null when that is the whole. */
export function clampView(
  x: number,
  y: number,
  z: number,
  w: number,
  h: number,
  most: number,
): ZoomView | null {
  const zoom = clamp(z, 1, most);
  if (zoom <= LEAST_ZOOM) return null;
  return {
    x: rounded(clamp(x, 0, w - w / zoom), 2),
    y: rounded(clamp(y, 0, h - h / zoom), 2),
    z: rounded(zoom, 3),
  };
}

/** The point (`px`, `py`) stays where it shows. */
export function zoomViewAt(
  view: ZoomView | null,
  factor: number,
  px: number,
  py: number,
  w: number,
  h: number,
  most: number,
): ZoomView | null {
  const { x, y, z } = view ?? WHOLE;
  const zoom = clamp(z * factor, 1, most);
  return clampView(px - ((px - x) * z) / zoom, py - ((py - y) * z) / zoom, zoom, w, h, most);
}

/** Two fingers were at `a0` and `b0` and are at `a1` and `b1`: what lay between them still does. */
export function pinchView(
  view: ZoomView | null,
  a0: Spot,
  b0: Spot,
  a1: Spot,
  b1: Spot,
  { w, h }: Size,
  most: number,
): ZoomView | null {
  const { x, y, z } = view ?? WHOLE;
  const apart = (a: Spot, b: Spot) => Math.max(1, Math.hypot(a.x - b.x, a.y - b.y));
  const zoom = clamp((z * apart(a1, b1)) / apart(a0, b0), 1, most);
  const along = (axis: 'x' | 'y', from: number) =>
    from + (a0[axis] + b0[axis]) / 2 / z - (a1[axis] + b1[axis]) / 2 / zoom;
  return clampView(along('x', x), along('y', y), zoom, w, h, most);
}

export const panView = ({ x, y, z }: ZoomView, dx: number, dy: number, { w, h }: Size): ZoomView | null =>
  clampView(x - dx / z, y - dy / z, z, w, h, MOST_STAGE_ZOOM);

export function wheelView(
  view: ZoomView | null,
  deltaY: number,
  x: number,
  y: number,
  { w, h }: Size,
  most: number,
): ZoomView | null {
  const from = view ?? WHOLE;
  const factor = Math.exp(-deltaY / WHEEL_SPEED);
  return zoomViewAt(view, factor, from.x + x / from.z, from.y + y / from.z, w, h, most);
}

export const toggleTapZoom = (
  view: ZoomView | null,
  x: number,
  y: number,
  { w, h }: Size,
): ZoomView | null => (view ? null : zoomViewAt(null, STAGE_TAP_ZOOM, x, y, w, h, MOST_STAGE_ZOOM));
