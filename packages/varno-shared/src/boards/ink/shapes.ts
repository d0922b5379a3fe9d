/** Recognises what somebody meant to draw: a line, an arrow or a shape. */
import type { ItemBox } from '../../records/boards.ts';
import type { ShapeKind } from '../../vocabulary/boards.ts';
import { type Box, boundsOf, outlineDistance, type Point } from '../item-geometry.ts';
import { lineBox, tenth } from '../placing.ts';
import { pointsOf } from './stroke.ts';

/**
 * Lines keep their direction from first to second point. The others are upright boxes, where
 * `flipped` marks a triangle standing on its point.
 */
export type RecognisedShape =
  | { kind: 'line' | 'arrow'; x1: number; y1: number; x2: number; y2: number }
  | ({ kind: 'rect' | 'ellipse' | 'triangle' | 'diamond'; flipped?: true } & Box);

/**
 * Even spacing matters for the averages below: a place where the hand went slowly has more raw
 * points and would otherwise weigh more.
 */
const SAMPLES = 64;

const distance = (a: Point, b: Point) => Math.hypot(b.x - a.x, b.y - a.y);

export function pathLength(points: readonly Point[]): number {
  let length = 0;
  let before = points[0];
  for (const point of points) {
    if (before) length += distance(before, point);
    before = point;
  }
  return length;
}

/** So many points, equally far from each other along the path. */
export function resamplePath(points: readonly Point[], count: number): Point[] {
  const [first] = points;
  const last = points.at(-1);
  const length = pathLength(points);
  // Without any length there is no step to walk, so the result is one point at most, not `count`.
  if (!first || !last || length === 0) return points.slice(0, 1);
  const step = length / (count - 1);
  const path = [first];
  let walked = 0;
  let before = first;
  for (const next of points) {
    const piece = distance(before, next);
    // One long piece can hold several samples. The last place is left to the true end point, which
    // rounding might otherwise miss: for 0, 10, 30 and a count of 4 the samples are 0, 10, 20 and
    // then 30.
    while (path.length < count - 1 && path.length * step <= walked + piece) {
      const t = (path.length * step - walked) / (piece || 1);
      path.push({ x: before.x + (next.x - before.x) * t, y: before.y + (next.y - before.y) * t });
    }
    walked += piece;
    before = next;
  }
  while (path.length < count) path.push(last);
  return path;
}

/** To the line through both points, however far it goes. */
export function lineDistance(point: Point, a: Point, b: Point): number {
  const length = distance(a, b);
  if (length === 0) return distance(point, a);
  return Math.abs((b.x - a.x) * (point.y - a.y) - (b.y - a.y) * (point.x - a.x)) / length;
}

/** `unitsPerPixel`: thresholds hold on the screen, however close one looks. */
export function isStraightRun(
  points: readonly Point[],
  from: number,
  to: number,
  unitsPerPixel: number,
): boolean {
  const [a, b] = [points[from], points[to]];
  if (!a || !b || to <= from) return false;
  const chord = distance(a, b);
  const run = points.slice(from, to + 1);
  // A chord of 400 allows 24 units to either side; a short one still gets three pixels.
  const slack = Math.max(0.06 * chord, 3 * unitsPerPixel);
  // The length check is needed because a hand going back and forth along the same line would pass
  // the distance check.
  return (
    chord > 0 && run.every((point) => lineDistance(point, a, b) <= slack) && pathLength(run) <= 1.15 * chord
  );
}

/** Lines that are almost level or upright become so. */
export function snapLine(a: Point, b: Point): Point {
  // Absolute differences bring each direction into 0 to 90°. From (0, 0) to (400, 20) is about
  // 2.9°, so the end becomes (400, 0) while the start stays.
  const angle = (Math.atan2(Math.abs(b.y - a.y), Math.abs(b.x - a.x)) * 180) / Math.PI;
  if (angle <= 5) return { x: b.x, y: a.y };
  return angle >= 85 ? { x: a.x, y: b.y } : b;
}

export function recogniseShape(flat: readonly number[], unitsPerPixel: number): RecognisedShape | null {
  const points = pointsOf(flat);
  const length = pathLength(points);
  // Written as a negation so that a length that is not a number is turned away as well.
  if (points.length < 8 || !(length > 0)) return null;
  const path = resamplePath(points, SAMPLES);
  // Taken from the raw points, since resampling can cut off the outermost ones.
  const bounds = boundsOf(points);
  const diagonal = Math.hypot(bounds.w, bounds.h);
  const [first, last] = [path[0], path.at(-1)];
  if (!first || !last || diagonal < 24 * unitsPerPixel) return null;
  // Flat ellipses are hardly twice as long as their box, and hands leave a gap.
  const isClosed = distance(first, last) <= 0.25 * diagonal && length >= 1.8 * diagonal;
  return isClosed ? closedShape(path, bounds, unitsPerPixel) : openShape(path, first, last, unitsPerPixel);
}

function openShape(
  path: readonly Point[],
  first: Point,
  last: Point,
  unitsPerPixel: number,
): RecognisedShape | null {
  const straight = (kind: 'line' | 'arrow', to: Point): RecognisedShape => {
    const end = snapLine(first, to);
    return { kind, x1: first.x, y1: first.y, x2: end.x, y2: end.y };
  };
  // Comes before the search for an arrow, so whatever is straight as a whole is a line.
  if (isStraightRun(path, 0, path.length - 1, unitsPerPixel)) return straight('line', last);

  const away = path.map((point) => distance(first, point));
  const reach = Math.max(...away);
  const tipAt = firstTip(away, reach);
  const tip = path[tipAt];
  if (!tip || tipAt === 0 || tipAt === path.length - 1) return null;
  // Everything after the tip must look like a head. With a reach of 300 its length lies between 75
  // and 390, it stays within 150 of the tip, and somewhere it leaves the shaft by 24 or more. The
  // last condition rules out a hand that merely went back along the shaft.
  const head = path.slice(tipAt);
  const headLength = pathLength(head);
  const isArrow =
    isStraightRun(path, 0, tipAt, unitsPerPixel) &&
    headLength >= 0.25 * reach &&
    headLength <= 1.3 * reach &&
    head.every((point) => distance(point, tip) <= 0.5 * reach) &&
    head.some((point) => lineDistance(point, first, tip) >= 0.08 * reach);
  // The head itself is dropped: the arrow ends at the tip.
  return isArrow ? straight('arrow', tip) : null;
}

/** Hands come back to the tip between the two wings, and then may go a little beyond it. */
function firstTip(away: readonly number[], reach: number): number {
  // The farthest point will not do, as it may belong to a wing. For distances 0, 50, 96, 100, 80,
  // 101, 60 the search starts at 96 and stops at 100, the first that is not followed by a larger
  // one. The last sample is compared with 0, so a tip is found there at the latest.
  const near = away.findIndex((distance) => distance >= 0.95 * reach);
  return away.findIndex((distance, index) => index >= near && distance >= (away[index + 1] ?? 0));
}

function closedShape(path: readonly Point[], bounds: Box, unitsPerPixel: number): RecognisedShape | null {
  const { x, y, w, h } = bounds;
  const least = Math.min(w, h);
  if (least < 12 * unitsPerPixel) return null;
  const [cx, cy, right, bottom] = [x + w / 2, y + h / 2, x + w, y + h];
  const toCorners = (...corners: [x: number, y: number][]) => {
    const outline = corners.map(([x, y]) => ({ x, y }));
    return (point: Point) => outlineDistance(point, outline);
  };
  // The inner term is 1 on the ellipse. Scaling by half the smaller side turns it into a length
  // comparable with the other candidates: exact for a circle, where 110 from the middle at radius
  // 100 gives 10, and an estimate for flatter ones.
  const toEllipse = (point: Point) =>
    (Math.abs(Math.hypot((point.x - cx) / (w / 2), (point.y - cy) / (h / 2)) - 1) * least) / 2;
  // Each candidate is fitted to the same bounds, so they differ just in how far the path strays
  // from their outline.
  const candidates: {
    shape: { kind: 'rect' | 'ellipse' | 'triangle' | 'diamond'; flipped?: true };
    off: (point: Point) => number;
  }[] = [
    { shape: { kind: 'rect' }, off: toCorners([x, y], [right, y], [right, bottom], [x, bottom]) },
    { shape: { kind: 'ellipse' }, off: toEllipse },
    { shape: { kind: 'triangle' }, off: toCorners([cx, y], [right, bottom], [x, bottom]) },
    { shape: { kind: 'triangle', flipped: true }, off: toCorners([x, y], [right, y], [cx, bottom]) },
    { shape: { kind: 'diamond' }, off: toCorners([cx, y], [right, cy], [cx, bottom], [x, cy]) },
  ];
  const scored = candidates.map(({ shape, off }) => {
    const sum = path.reduce((total, point) => total + off(point), 0);
    return { shape, mean: sum / path.length };
  });
  const [best] = scored.toSorted((a, b) => a.mean - b.mean);
  // The best may still be bad: with a smaller side of 200 the path may be off by 14 on average.
  if (!best || best.mean > 0.07 * least) return null;
  const isRound = best.shape.kind === 'rect' || best.shape.kind === 'ellipse';
  // Nearly equal sides become equal: 200 by 192 differs by 8, less than the 24 allowed, and turns
  // into 196 by 196 around the same middle. Triangles and diamonds keep their bounds.
  if (!isRound || Math.abs(w - h) > 0.12 * Math.max(w, h)) return { ...best.shape, ...bounds };
  const side = (w + h) / 2;
  return { ...best.shape, x: cx - side / 2, y: cy - side / 2, w: side, h: side };
}

export function recognisedShapeBox(found: RecognisedShape): { shape: ShapeKind } & ItemBox {
  if ('x1' in found) {
    return { shape: found.kind, ...lineBox({ x: found.x1, y: found.y1 }, { x: found.x2, y: found.y2 }) };
  }
  const { kind, flipped, x, y, w, h } = found;
  // A half turn about the middle leaves the box where it is, so a flipped triangle needs no other
  // numbers.
  return { shape: kind, x: tenth(x), y: tenth(y), w: tenth(w), h: tenth(h), rot: flipped ? 180 : 0 };
}
