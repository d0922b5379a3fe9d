/*
 * Checks the swipe arithmetic without a page: first how a row of points settles what a movement
 * is, then how far a row follows and where it rests.
 */
import { expect, test } from 'vitest';
import { distanceAt, restingDistance, type Swipe, swipeMoved } from './swipe.ts';

const start = { x: 300, y: 100 };
const touch = (from = 0): Swipe => ({ start, from, way: 'unknown' });

test.each([
  ['a tap', [{ x: 295, y: 103 }], 'unknown'],
  ['a pull aside', [{ x: 290, y: 104 }], 'aside'],
  [
    'a pull that sinks later',
    [
      { x: 290, y: 104 },
      { x: 280, y: 200 },
    ],
    'aside',
  ],
  [
    'scrolling',
    [
      { x: 296, y: 110 },
      { x: 200, y: 112 },
    ],
    'scroll',
  ],
] as const)('%s', (_, points, way) => {
  // `reduce` hands each result to the next point, which shows that a way once settled outlasts
  // later points.
  expect(points.reduce(swipeMoved, touch()).way).toBe(way);
});

test.each([
  ['far enough', 0, 250, 1, 50, 88],
  ['not far enough', 0, 260, 1, 40, 0],
  ['as far as it goes', 0, 100, 1, 112, 88],
  ['back from open', 88, 360, 1, 28, 0],
  ['the wrong way', 0, 340, 1, 0, 0],
  ['in a page from right to left', 0, 350, -1, 50, 88],
])('a row pulled %s', (_, from, x, forward, distance, rests) => {
  // Back from open: 88 + (300 - 360) = 28, not above 44, so it rests at 0.
  expect(distanceAt(touch(from), { ...start, x }, forward)).toBe(distance);
  expect(restingDistance(distance)).toBe(rests);
});
