/*
 * Runs whole finger paths through the swipe functions and checks the phase, how far the row is
 * drawn and whether letting go fires.
 */
import { expect, test } from 'vitest';
import { swipeFires, swipeMove, swipeStart } from './swipe.ts';

/**
 * The width matters for a page that runs right to left: there the edge begins beyond 390 − 24 =
 * 366.
 */
const WIDTH = 390;
/**
 * The first point begins the swipe and the others are folded over it, so a move sees the phase
 * that the one before it left.
 */
const swipe = (isRtl: boolean, [start, ...moves]: [number, number][]) =>
  moves.reduce(
    (state, [x, y]) => swipeMove(state, { x, y }, isRtl),
    swipeStart({ x: start?.[0] ?? 0, y: start?.[1] ?? 0 }, WIDTH, isRtl),
  );

// From 100 to 160 is 60 forward: 0.9 × 60 = 54 is drawn, and 60 is past the 58 that arms. Back at
// 150 it is 50 forward, 45 drawn and no longer armed.
test.each<[string, boolean, [number, number][], string, number, boolean]>([
  [
    'from the edge, where the system goes back',
    false,
    [
      [20, 0],
      [120, 0],
    ],
    'cancelled',
    0,
    false,
  ],
  [
    'from that edge in a page that runs the other way',
    true,
    [
      [100, 0],
      [20, 0],
    ],
    'swiping',
    72,
    true,
  ],
  [
    'more down than aside',
    false,
    [
      [100, 0],
      [109, 12],
    ],
    'cancelled',
    0,
    false,
  ],
  [
    'aside',
    false,
    [
      [100, 0],
      [109, 2],
    ],
    'swiping',
    8.1,
    false,
  ],
  [
    'far enough',
    false,
    [
      [100, 0],
      [160, 10],
    ],
    'swiping',
    54,
    true,
  ],
  [
    'far, and back again',
    false,
    [
      [100, 0],
      [160, 0],
      [150, 0],
    ],
    'swiping',
    45,
    false,
  ],
  [
    'further than the row goes',
    false,
    [
      [100, 0],
      [300, 0],
    ],
    'swiping',
    84,
    true,
  ],
])('a finger that moves %s', (_what, isRtl, path, phase, dx, fires) => {
  const end = swipe(isRtl, path);
  // Near enough will do for the distance, since 0.9 × 9 need not be exactly 8.1 in floating point.
  expect([end.phase, end.dx, swipeFires(end)]).toEqual([phase, expect.closeTo(dx), fires]);
});
