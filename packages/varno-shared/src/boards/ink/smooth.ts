/** Makes the line that people see out of the points of a stroke. */
import type { InkTool } from '../../vocabulary/boards.ts';
import { clamp } from '../view.ts';
import { pointsOf, type StrokePoint, strokeWidth } from './stroke.ts';

/** A point of the drawn line, and how wide it is there. */
export type DrawnPoint = { x: number; y: number; w: number };

/** `finest`: what is closer together cannot be seen apart. */
export function smoothStroke(
  flat: readonly number[],
  tool: InkTool,
  width: number,
  finest = 0.05,
): DrawnPoint[] {
  // The order matters: dropping points that coincide first keeps `cornersOf` from dividing by
  // zero. Corners are judged before softening would blunt them, and `softened` keeps the number of
  // points, so the flags still match by index.
  const points = usable(flat, finest);
  const corners = cornersOf(points);
  const drawn = curved(
    softened(points, corners, width),
    corners,
    Math.max(finest, clamp(width * 0.4, 0.8, 6)),
  ).map(({ x, y, p }) => ({
    x,
    y,
    w: strokeWidth(tool, width, p),
  }));
  // Has to come before `taper`, or it would thicken the thin ends again.
  evenOut(drawn);
  if (tool === 'pen') taper(drawn, width);
  return drawn;
}

function usable(flat: readonly number[], finest: number): StrokePoint[] {
  const points: StrokePoint[] = [];
  for (const { x, y, p } of pointsOf(flat)) {
    if (!Number.isFinite(x) || !Number.isFinite(y)) continue;
    const last = points.at(-1);
    // Measured from the last point kept, not the last one seen, so a slow hand still gets ahead.
    if (last && Math.hypot(x - last.x, y - last.y) < finest) continue;
    // A pressure of zero, or one that is not a number, counts as a middling 0.5.
    points.push({ x, y, p: p > 0 ? Math.min(p, 1) : 0.5 });
  }
  return points;
}

/** Where a stroke turns by more than 60° it means to. */
function cornersOf(points: readonly StrokePoint[]): boolean[] {
  return points.map((point, index) => {
    const [before, after] = [points[index - 1], points[index + 1]];
    // Both ends count as corners, so they are never moved.
    if (!before || !after) return true;
    const [ax, ay] = [point.x - before.x, point.y - before.y];
    const [bx, by] = [after.x - point.x, after.y - point.y];
    // This is the cosine of the turn, and 0.5 belongs to 60°. A right angle gives 0 and is a
    // corner.
    return (ax * bx + ay * by) / (Math.hypot(ax, ay) * Math.hypot(bx, by)) < 0.5;
  });
}

function softened(points: readonly StrokePoint[], corners: readonly boolean[], width: number): StrokePoint[] {
  // Points far apart are left alone, as averaging would pull them well off the line. At width 5
  // the limit is 30.
  const longest = Math.max(12, width * 6);
  return points.map((point, index) => {
    const [before, after] = [points[index - 1], points[index + 1]];
    if (!before || !after || corners[index]) return point;
    if (Math.hypot(point.x - before.x, point.y - before.y) > longest) return point;
    if (Math.hypot(after.x - point.x, after.y - point.y) > longest) return point;
    // Reads the points as they came, not the softened ones, so a change does not travel along the
    // stroke. Heights 0, 4, 0 give 2 in the middle.
    const mean = (member: 'x' | 'y' | 'p') => before[member] / 4 + point[member] / 2 + after[member] / 4;
    return { x: mean('x'), y: mean('y'), p: mean('p') };
  });
}

/** Joins the points by curves, which do not round the corners. */
function curved(points: readonly StrokePoint[], corners: readonly boolean[], spacing: number): StrokePoint[] {
  const samples = points.slice(0, 1);
  for (let index = 0; index + 1 < points.length; index += 1) {
    const [from, to] = [points[index], points[index + 1]];
    if (!from || !to) break;
    // At a corner the neighbour beyond it is replaced by the corner itself, so the curve leaves
    // straight towards the next point and the bend stays sharp.
    const before = (!corners[index] && points[index - 1]) || from;
    const after = (!corners[index + 1] && points[index + 2]) || to;
    const length = Math.hypot(to.x - from.x, to.y - from.y);
    // The handles of a cubic curve follow the neighbours. Holding them to a third of the span
    // keeps a short span between long ones from looping.
    const [ax, ay] = pulledIn((to.x - before.x) / 6, (to.y - before.y) / 6, length / 3);
    const [bx, by] = pulledIn((after.x - from.x) / 6, (after.y - from.y) / 6, length / 3);
    const count = clamp(Math.ceil(length / spacing), 1, 12);
    for (let step = 1; step <= count; step += 1) {
      const t = step / count;
      // At `t` 1 just the last weight remains, so each span ends on its point. The start is not
      // added, as the span before has already done so.
      const [q0, q1, q2, q3] = [(1 - t) ** 3, 3 * t * (1 - t) ** 2, 3 * t * t * (1 - t), t ** 3];
      samples.push({
        x: q0 * from.x + q1 * (from.x + ax) + q2 * (to.x - bx) + q3 * to.x,
        y: q0 * from.y + q1 * (from.y + ay) + q2 * (to.y - by) + q3 * to.y,
        p: from.p + (to.p - from.p) * t,
      });
    }
  }
  return samples;
}

function pulledIn(x: number, y: number, most: number): [x: number, y: number] {
  const length = Math.hypot(x, y);
  return length > most ? [(x * most) / length, (y * most) / length] : [x, y];
}

/** Forwards and backwards, so that the widths change gently and stay where they were. */
function evenOut(drawn: DrawnPoint[]): void {
  const pass = (points: Iterable<DrawnPoint>) => {
    let before: number | undefined;
    for (const point of points) {
      // Going forwards, widths 10 and 20 become 10 and 13.5, which lags behind. The pass backwards
      // shifts it the other way and makes the first about 12.3.
      if (before !== undefined) point.w = before + 0.35 * (point.w - before);
      before = point.w;
    }
  };
  pass(drawn);
  // The reversed list is a new one, but it holds the same points, so the widths change in place.
  pass(drawn.toReversed());
}

/** A pen comes down and leaves the paper lightly. Dots stay as large as they were put. */
function taper(drawn: DrawnPoint[], width: number): void {
  const along: number[] = [];
  let length = 0;
  let before = drawn[0];
  for (const point of drawn) {
    if (before) length += Math.hypot(point.x - before.x, point.y - before.y);
    along.push(length);
    before = point;
  }
  // At most 30% of the length from either end, so the two tapers never meet and the middle keeps
  // its width.
  const reach = Math.min(width * 3, length * 0.3);
  if (!(reach > 0) || length < width) return;
  const ease = (from: number) => {
    // The width grows from 45% at the very end to all of it at `reach`, quickly at first: half way
    // it is already about 86%.
    const u = Math.min(1, from / reach);
    return 0.45 + 0.55 * u * (2 - u);
  };
  drawn.forEach((point, index) => {
    const at = along[index] ?? 0;
    point.w *= ease(at) * ease(length - at);
  });
}
