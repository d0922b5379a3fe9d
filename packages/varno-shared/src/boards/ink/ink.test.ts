/*
 * Runs made-up strokes through the ink code, from collecting points to the outline that gets
 * painted. The helpers build flat triples of x, y and pressure, either along a curve or through
 * corners with a small, repeatable wobble, so results do not vary between runs. One group of
 * checks pins exact numbers for simplifying, splitting, collecting and steadying. Another feeds
 * drawings to the recogniser and compares the resulting box, and the last looks for gaps in the
 * painted outline by counting windings.
 */
import { expect, it } from 'vitest';
import { strokeOutline } from '../paint/paint-ink.ts';
import { recognisedShapeBox, recogniseShape } from './shapes.ts';
import { smoothStroke } from './smooth.ts';
import { newSteadier } from './steadier.ts';
import { newStroke, simplifyPoints, splitStroke } from './stroke.ts';

const stroke = (points: readonly (readonly [number, number])[]) => points.flatMap(([x, y]) => [x, y, 0.5]);
/**
 * `t` runs from 0 to 1 with both ends included, hence one point more than `count`.
 */
const around = (count: number, at: (t: number) => [number, number]) =>
  stroke(Array.from({ length: count + 1 }, (_, index) => at(index / count)));
/** A path through corners, with points on the way as a hand leaves them. */
const along = (...corners: [number, number][]) =>
  stroke(
    corners.slice(1).flatMap(([x, y], index) => {
      // `index` counts in the list without its first corner, so here it names the corner where the
      // leg starts.
      const [fromX, fromY] = corners[index] ?? [0, 0];
      return Array.from({ length: 20 }, (_, step): [number, number] => {
        // Starts at 1/20, so corners between two legs are not doubled and the very first corner is
        // never a point itself.
        const t = (step + 1) / 20;
        return [
          fromX + (x - fromX) * t + Math.sin(step) * 1.5,
          fromY + (y - fromY) * t + Math.cos(step) * 1.5,
        ];
      });
    }),
  );

it('keeps the shape of a stroke with fewer points, in parts that meet', () => {
  const straight = along([0, 0], [500, 0]);
  // Six numbers are two points: the wobble of 1.5 stays below the tolerance of 4, so just the ends
  // remain.
  expect(simplifyPoints(straight, 4)).toHaveLength(6);
  const long = Array.from({ length: 5000 * 3 }, (_, index) => index);
  const parts = splitStroke(long, 2000);
  // Parts start at points 0, 1999 and 3998. The lengths add up to 5002 because two points are
  // shared.
  expect(parts.map((part) => part.length / 3)).toEqual([2000, 2000, 1002]);
  expect(parts[1]?.slice(0, 3)).toEqual(parts[0]?.slice(-3));
});

it('takes no point twice, and steadies the hand', () => {
  const builder = newStroke();
  builder.add(1.01, 2);
  builder.add(1.04, 2);
  builder.add(5, 2, 7);
  // 1.01 and 1.04 both round to 1, so the second is dropped, and a pressure of 7 is cut to 1.
  expect(builder.snapshot()).toEqual([1, 2, 0.5, 5, 2, 1]);
  const steadier = newSteadier(2, 0.5);
  const taken = [0, 1, 12].map((x) => steadier.add(x, 0, 0.5)?.x ?? null);
  // 1 lies within the radius of 2 and gives nothing. 12 is 10 beyond it, and half of that pull
  // moves the line to 5.
  expect(taken).toEqual([0, null, 5]);
});

it.each<[string, number[], object | null]>([
  [
    'a circle',
    around(40, (t) => [200 + 100 * Math.cos(t * 6.2), 200 + 96 * Math.sin(t * 6.2)]),
    { shape: 'ellipse' },
  ],
  ['a box', along([0, 0], [300, 4], [303, 200], [0, 203], [2, 5]), { shape: 'rect' }],
  ['a triangle', along([150, 0], [300, 250], [0, 250], [148, 3]), { shape: 'triangle', rot: 0 }],
  [
    'one that stands on its point',
    along([0, 0], [300, 0], [150, 250], [2, 3]),
    { shape: 'triangle', rot: 180 },
  ],
  ['an almost level line', along([0, 0], [400, 20]), { shape: 'line', rot: 0 }],
  ['an arrow', along([0, 0], [300, 0], [240, -60], [300, 0], [240, 60]), { shape: 'arrow' }],
  ['a scribble', along([0, 0], [100, 80], [20, 150], [200, 10], [40, 60], [180, 190]), null],
  ['something tiny', around(20, (t) => [8 * Math.cos(t * 6.2), 8 * Math.sin(t * 6.2)]), null],
])('recognises %s', (_, points, expected) => {
  // At one unit per pixel the tiny circle has a diagonal of about 23, just under the 24 that
  // recognising needs.
  const found = recogniseShape(points, 1);
  if (expected) expect(found && recognisedShapeBox(found)).toMatchObject(expected);
  else expect(found).toBeNull();
});

/** How often the shapes wind round a point: where that adds up to nothing, a canvas leaves a hole. */
function windingAt(shapes: readonly number[][], x: number, y: number): number {
  let winding = 0;
  for (const shape of shapes) {
    for (let index = 0; index < shape.length; index += 2) {
      const [ax = 0, ay = 0] = shape.slice(index, index + 2);
      // The list is doubled so that the last point finds the first one as its neighbour and the
      // shape closes.
      const [bx = 0, by = 0] = [...shape, ...shape].slice(index + 2, index + 4);
      const side = (bx - ax) * (y - ay) - (x - ax) * (by - ay);
      // One end of the edge counts at exactly this height and the other does not, so a corner
      // shared by two edges is not counted twice.
      if (ay <= y && by > y && side > 0) winding += 1;
      if (ay > y && by <= y && side < 0) winding -= 1;
    }
  }
  return winding;
}

it('leaves no holes where a stroke turns sharply or crosses itself', () => {
  // Sharp turns back, a curve that crosses itself, and a circle of radius 4 drawn nearly twice
  // with a pen 18 wide, whose inner edge folds over.
  const drawings = [
    along([0, 0], [100, 0], [0, 10], [100, 20]),
    around(60, (t) => [40 * Math.sin(t * 12), 30 * Math.sin(t * 18)]),
    around(30, (t) => [4 * Math.cos(t * 12), 4 * Math.sin(t * 12)]),
  ];
  for (const points of drawings) {
    const drawn = smoothStroke(points, 'pen', 18);
    const { shapes, discs } = strokeOutline(drawn);
    const holes = drawn.filter(({ x, y }) => {
      const inDiscs = discs.filter((disc) => Math.hypot(disc.x - x, disc.y - y) < disc.w / 2).length;
      // A disc counts as plus one, so a shape wound the other way can cancel it, and that shows up
      // as a hole too.
      return windingAt(shapes, x + 0.01, y + 0.01) + inDiscs === 0;
    });
    expect(holes).toEqual([]);
  }
});
