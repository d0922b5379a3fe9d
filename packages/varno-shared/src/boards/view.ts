/**
 * Where one looks at a page from. A view names the board point in the top-left corner and the zoom, in screen pixels
 * per board unit.
 */
import type { BoardItem } from '../records/boards.ts';
import { maxZoom, worldHeight, worldWidth } from '../vocabulary/boards.ts';
import { type Box, contentBounds, type Point } from './item-geometry.ts';

export type Viewport = { x: number; y: number; z: number };
/** What floats over the edges, in screen pixels. */
export type Insets = { top: number; right: number; bottom: number; left: number };

export const NO_INSETS: Insets = { top: 0, right: 0, bottom: 0, left: 0 };

/** Between what is shown and the edges, in screen pixels. */
const FIT_MARGIN = 16;

export const clamp = (value: number, least: number, most: number): number =>
  Math.min(Math.max(value, least), most);

export const screenToBoard = (view: Viewport, sx: number, sy: number, scale = 1): Point => ({
  x: view.x + sx / scale / view.z,
  y: view.y + sy / scale / view.z,
});

export const boardToScreen = (view: Viewport, x: number, y: number): Point => ({
  x: (x - view.x) * view.z,
  y: (y - view.y) * view.z,
});

export const boxOnScreen = (view: Viewport, { x, y, w, h }: Box): Box => ({
  ...boardToScreen(view, x, y),
  w: w * view.z,
  h: h * view.z,
});

/** What is under the screen point stays there. */
export function zoomAt(
  view: Viewport,
  factor: number,
  sx: number,
  sy: number,
  least: number,
  most: number,
): Viewport {
  const z = clamp(view.z * factor, least, most);
  if (z === view.z) return view;
  const { x, y } = screenToBoard(view, sx, sy);
  return { x: x - sx / z, y: y - sy / z, z };
}

/** The whole page, in the middle. */
export function fitWorld(
  view: Viewport,
  width: number,
  height: number,
  pageWidth = worldWidth,
  pageHeight = worldHeight,
): Viewport {
  if (!(width > 0 && height > 0)) return view;
  const z = Math.min(width / pageWidth, height / pageHeight);
  return { x: -(width / z - pageWidth) / 2, y: -(height / z - pageHeight) / 2, z };
}

export function fitViewport(
  box: Box,
  width: number,
  height: number,
  insets: Insets,
  least: number,
  most: number,
  align: 'centre' | 'top' = 'centre',
): Viewport {
  const roomWidth = Math.max(1, width - insets.left - insets.right - FIT_MARGIN * 2);
  const roomHeight = Math.max(1, height - insets.top - insets.bottom - FIT_MARGIN * 2);
  const z = clamp(Math.min(roomWidth / Math.max(1, box.w), roomHeight / Math.max(1, box.h)), least, most);
  const left = insets.left + FIT_MARGIN + Math.max(0, roomWidth - box.w * z) / 2;
  const spareHeight = align === 'centre' ? Math.max(0, roomHeight - box.h * z) / 2 : 0;
  const top = insets.top + FIT_MARGIN + spareHeight;
  return { x: box.x - left / z, y: box.y - top / z, z };
}

/** Whether all that people wrote is in sight. */
export function contentFullyVisible(
  items: Iterable<BoardItem>,
  view: Viewport,
  width: number,
  height: number,
): boolean {
  const box = contentBounds(items);
  if (!box) return true;
  const slack = 4 / view.z;
  return (
    box.x >= view.x - slack &&
    box.y >= view.y - slack &&
    box.x + box.w <= view.x + width / view.z + slack &&
    box.y + box.h <= view.y + height / view.z + slack
  );
}

/** At least this much of the page stays on the screen, in screen pixels. */
const KEPT_ON_SCREEN = 120;

export function keepViewOnBoard(view: Viewport, width: number, height: number, least: number): Viewport {
  const z = clamp(view.z, least, maxZoom);
  const rest = KEPT_ON_SCREEN / z;
  return {
    x: clamp(view.x, -(width / z) + rest, worldWidth - rest),
    y: clamp(view.y, -(height / z) + rest, worldHeight - rest),
    z,
  };
}

/** How close one may come while following somebody. */
export function followZoomRange(
  width: number,
  height: number,
  pageWidth = worldWidth,
  pageHeight = worldHeight,
): { fit: number; largest: number } {
  const fit = Math.min(width / pageWidth, height / pageHeight);
  return { fit, largest: Math.max(fit * 1.5, 0.32) };
}

export function followZoom(wanted: number | null, width: number, height: number): number {
  const { fit, largest } = followZoomRange(width, height);
  return clamp(wanted ?? largest, fit, largest);
}

/** Whether a board point is far enough from the edges that the view need not move. */
export function inComfortZone(view: Viewport, width: number, height: number, x: number, y: number): boolean {
  const at = boardToScreen(view, x, y);
  return at.x >= width * 0.2 && at.x <= width * 0.8 && at.y >= height * 0.2 && at.y <= height * 0.8;
}

export const centreOn = (spot: Point, z: number, width: number, height: number): Viewport => ({
  x: spot.x - width / z / 2,
  y: spot.y - height / z / 2,
  z,
});
