import { expect, test } from 'vitest';
import { overflow } from './use-tool-overflow.ts';

test.each([
  [8, 0],
  // The button that opens the others needs a place too.
  [7, 2],
  [4, 5],
  [1, 5],
])('with room for %i buttons, %i of 5 movable ones leave a row of 8', (room, moved) => {
  expect(overflow(room, 3, 5)).toBe(moved);
});
