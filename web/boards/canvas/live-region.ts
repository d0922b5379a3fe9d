/**
 * The part of the board that the upper canvas covers. Whatever changes on it is put on the screen as a whole, so it is
 * only as large as what there is to draw: the line then follows the pen also without a graphics card.
 */
import { type Box, itemBounds, union, widened } from '#shared/boards/item-geometry.ts';
import { boardToScreen, type Viewport } from '#shared/boards/view.ts';
import type { LivePicture } from './live-layer.ts';

/** It grows and shrinks in steps, in screen pixels. */
const STEP = 128;
/** Handles stand beside their item, names beside pointers. */
const AROUND_ITEM = 60;
const AROUND_POINTER = 260;

/** In screen pixels from the board's corner. */
export function liveRegion(picture: LivePicture, { w, h }: { w: number; h: number }, before: Box): Box {
  const whole = { x: 0, y: 0, w, h };
  const { gesture, handled, eraser, state, view } = picture;
  if (gesture?.draw && !gesture.reach) return whole;
  const boxes: Box[] = [];
  if (gesture?.reach) boxes.push(onScreen(view, gesture.reach()));
  if (handled) boxes.push(widened(onScreen(view, itemBounds(handled)), AROUND_ITEM));
  if (eraser) boxes.push(widened(onScreen(view, { ...eraser, w: 0, h: 0 }), AROUND_ITEM));
  for (const { pageId, x, y } of state.live.cursors.values()) {
    if (pageId === state.pageId) boxes.push(widened(onScreen(view, { x, y, w: 0, h: 0 }), AROUND_POINTER));
  }
  for (const { pageId, points, width } of state.live.inks.values()) {
    if (pageId === state.pageId) boxes.push(onScreen(view, widened(boundsOfPoints(points), width * 2)));
  }
  if (boxes.length === 0) return before;
  const needed = boxes.reduce(union);
  const x = clampTo(Math.floor(needed.x / STEP) * STEP, w);
  const y = clampTo(Math.floor(needed.y / STEP) * STEP, h);
  const right = clampTo(Math.ceil((needed.x + needed.w) / STEP) * STEP, w);
  const bottom = clampTo(Math.ceil((needed.y + needed.h) / STEP) * STEP, h);
  return { x, y, w: right - x, h: bottom - y };
}

const clampTo = (at: number, most: number) => Math.min(Math.max(0, at), most);

function onScreen(view: Viewport, box: Box): Box {
  return { ...boardToScreen(view, box.x, box.y), w: box.w * view.z, h: box.h * view.z };
}

function boundsOfPoints(points: readonly number[]): Box {
  let [left, top, right, bottom] = [
    Number.POSITIVE_INFINITY,
    Number.POSITIVE_INFINITY,
    Number.NEGATIVE_INFINITY,
    Number.NEGATIVE_INFINITY,
  ];
  for (let index = 0; index + 1 < points.length; index += 3) {
    const [x = 0, y = 0] = [points[index], points[index + 1]];
    left = Math.min(left, x);
    right = Math.max(right, x);
    top = Math.min(top, y);
    bottom = Math.max(bottom, y);
  }
  return right < left ? { x: 0, y: 0, w: 0, h: 0 } : { x: left, y: top, w: right - left, h: bottom - top };
}
