/*
 * Checks the geometry behind slides with plain numbers, without rendering a component: the path
 * text a mark becomes, whether a spot hits its outline, the size a page gets in a box, and how a
 * view moves under taps, wheel and fingers. A view of null stands for the whole. The tests share
 * no state, so their order does not matter.
 */
import { expect, test } from 'vitest';
import type { SlideMark } from '#shared/rules/marks.ts';
import { hitMark, isTinyShape, markPath } from '../../slides/slide-marks.ts';
import { fitInto } from './slide-view.tsx';
import { clampView, pinchView, toggleTapZoom, wheelView, zoomViewAt } from './zoom-view.ts';

const markOf = (shape: SlideMark['shape'], pts: number[]): SlideMark => ({
  id: 'a',
  color: '#000000',
  width: 2,
  alpha: 1,
  pts,
  shape,
});

test.each<[SlideMark['shape'], number[], string]>([
  [undefined, [], ''],
  [undefined, [10, 20], 'M 10 20 L 10.01 20'],
  ['line', [1.005, 2, 3.5, 4], 'M 1 2 L 3.5 4'],
  ['arrow', [5, 5, 5, 5], 'M 5 5 L 5 5'],
  ['arrow', [0, 0, 100, 0], 'M 0 0 L 100 0 M 89.4 -5.63 L 100 0 L 89.4 5.63'],
  ['rect', [30, 40, 10, 20], 'M 10 20 H 30 V 40 H 10 Z'],
  ['ellipse', [30, 40, 10, 20], 'M 10 30 A 10 10 0 1 0 30 30 A 10 10 0 1 0 10 30 Z'],
])('the line of %s through %j', (shape, pts, path) => {
  expect(markPath(markOf(shape, pts))).toBe(path);
});

test('the eraser finds the outline of a shape, also its last side, and not what lies within', () => {
  const rect = markOf('rect', [0, 0, 100, 100]);
  expect([0, 3, 4, 50].map((x) => hitMark(rect, x, 50, 2))).toEqual([true, true, false, false]);
  expect([3, 5].map((x) => isTinyShape(markOf('rect', [0, 0, x, 0]), 1))).toEqual([true, false]);
  expect(isTinyShape(markOf(undefined, [0, 0]), 1)).toBe(false);
});

test('a page is as large as its box allows', () => {
  expect(fitInto(612, 792, 1000, 1000).w).toBeCloseTo(772.7, 1);
  expect(fitInto(100, 50, 300, 600)).toEqual({ w: 300, h: 150 });
  expect(fitInto(100, 50, 0, 600)).toEqual({ w: 0, h: 0 });
});

test('zooming keeps what is under the hand, and never shows what lies beyond the edges', () => {
  const size = { w: 600, h: 400 };
  expect(clampView(0, 0, 1.005, 600, 400, 6)).toBeNull();
  // Zoom 7 is cut to 6, so 600 / 6 = 100 units show across and x can be at most 500.
  expect(clampView(590, -5, 7, 600, 400, 6)).toEqual({ x: 500, y: 0, z: 6 });
  expect(toggleTapZoom(null, 300, 200, size)).toEqual({ x: 180, y: 120, z: 2.5 });
  expect(toggleTapZoom({ x: 0, y: 0, z: 3 }, 1, 1, size)).toBeNull();
  expect(zoomViewAt({ x: 100, y: 100, z: 2 }, 0.4, 0, 0, 600, 400, 6)).toBeNull();

  const view = { x: 100, y: 50, z: 2 };
  const under = ({ x, y, z } = view) => [x + 120 / z, y + 90 / z];
  const closer = wheelView(view, -90, 120, 90, size, 6);
  expect(closer?.z).toBeCloseTo(2 * Math.exp(0.3), 2);
  // Not exact, because a view is rounded: x and y to two decimals, z to three.
  expect(under(closer ?? undefined)).toEqual(under().map((value) => expect.closeTo(value, 1)));

  const spot = (x: number, y: number) => ({ x, y });
  // The gap grows from 200 to 400, so z is 2. The middle stays at (300, 200), so x = 300 - 300 / 2
  // = 150.
  const apart = pinchView(null, spot(200, 200), spot(400, 200), spot(100, 200), spot(500, 200), size, 6);
  expect(apart).toEqual({ x: 150, y: 100, z: 2 });
  expect(pinchView(view, spot(0, 0), spot(200, 0), spot(0, 0), spot(20, 0), size, 6)).toBeNull();
});
