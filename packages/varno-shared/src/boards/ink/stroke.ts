/** How a stroke is collected while it is drawn, and made smaller once it ends. Points are x, y, pressure triples. */
import type { BoardItem, ItemOf } from '../../records/boards.ts';
import { type InkTool, maxInkPoints } from '../../vocabulary/boards.ts';
import { segmentDistance } from '../item-geometry.ts';
import { tenth } from '../placing.ts';
import { clamp } from '../view.ts';

export type StrokePoint = { x: number; y: number; p: number };

export function pointsOf(flat: readonly number[]): StrokePoint[] {
  const points: StrokePoint[] = [];
  for (let index = 0; index + 2 < flat.length; index += 3) {
    points.push({ x: flat[index] ?? 0, y: flat[index + 1] ?? 0, p: flat[index + 2] ?? 0 });
  }
  return points;
}

const flatten = (points: readonly StrokePoint[]): number[] => points.flatMap(({ x, y, p }) => [x, y, p]);

export const maxStrokePart = maxInkPoints;

export type StrokeBuilder = ReturnType<typeof newStroke>;

export function newStroke() {
  const points: number[] = [];
  const builder = {
    get length() {
      return points.length / 3;
    },
    add(x: number, y: number, pressure = 0.5) {
      const [nextX, nextY] = [tenth(x), tenth(y)];
      if (points.at(-3) === nextX && points.at(-2) === nextY) return;
      points.push(nextX, nextY, Math.round(clamp(pressure, 0, 1) * 100) / 100);
    },
    snapshot: () => [...points],
    /** What came after the first `count` points. */
    since: (count: number) => points.slice(count * 3),
    finish: (tolerance = 0.8) => simplifyPoints(points, tolerance),
    /** As parts that one item each can hold. */
    finishParts: (tolerance = 0.8, most = maxStrokePart) => splitStroke(builder.finish(tolerance), most),
  };
  return builder;
}

/** Leaves out the points that are not missed: none was farther than `tolerance` from the line that remains. */
export function simplifyPoints(flat: readonly number[], tolerance: number): number[] {
  const points = pointsOf(flat);
  if (points.length <= 2 || !(tolerance > 0)) return flatten(points);
  const kept = new Set([0, points.length - 1]);
  const spans: [number, number][] = [[0, points.length - 1]];
  for (let span = spans.pop(); span; span = spans.pop()) {
    const [first, last] = span;
    const farthest = farthestFromLine(points, first, last, tolerance);
    if (farthest < 0) continue;
    kept.add(farthest);
    spans.push([first, farthest], [farthest, last]);
  }
  return flatten(points.filter((_, index) => kept.has(index)));
}

/** The point between two others that is farther than `least` from their line; -1 when none is. */
function farthestFromLine(
  points: readonly StrokePoint[],
  first: number,
  last: number,
  least: number,
): number {
  const [a, b] = [points[first], points[last]];
  let farthest = -1;
  let distance = least;
  if (!a || !b) return farthest;
  for (let index = first + 1; index < last; index += 1) {
    const point = points[index];
    const away = point ? segmentDistance(point, a, b) : 0;
    if (away > distance) [farthest, distance] = [index, away];
  }
  return farthest;
}

/** Each part begins with the last point of the one before, so that the ink stays in one piece. */
export function splitStroke(flat: readonly number[], most: number): number[][] {
  if (most < 2) throw new Error('max must be at least 2');
  const parts: number[][] = [];
  const count = Math.floor(flat.length / 3);
  for (let start = 0; start === 0 || start < count - 1; start += most - 1) {
    parts.push(flat.slice(start * 3, Math.min(start + most, count) * 3));
  }
  return parts;
}

/** How much detail a stroke keeps: what one drew from close by is finer. */
export const inkTolerance = (zoom: number): number => clamp(0.6 / Math.max(zoom, 0.01), 0.2, 2.5);

/** How wide a stroke is drawn where the pen pressed so hard. */
export function strokeWidth(tool: InkTool, width: number, pressure: number): number {
  if (tool === 'highlighter') return width * 2;
  return tool === 'marker' ? width : width * (0.6 + 0.8 * pressure);
}

/** The new strokes, when nothing else happened than that they were drawn on top. */
export function appendedInks(
  before: readonly BoardItem[],
  now: readonly BoardItem[],
): ItemOf<'ink'>[] | null {
  if (now.length < before.length || before.some((item, index) => item !== now[index])) return null;
  const added = now.slice(before.length);
  const inks = added.filter((item) => item.kind === 'ink' && !item.deleted) as ItemOf<'ink'>[];
  if (inks.length < added.length) return null;
  let highest = Number.NEGATIVE_INFINITY;
  for (const { z } of before) highest = Math.max(highest, z);
  return inks.every(({ z }) => z > highest) ? inks : null;
}
