import { expect, test } from 'vitest';
import { randomFleet } from './random-fleet.ts';

test('five ships lie on the grid, each on water of its own', () => {
  for (let round = 0; round < 50; round += 1) {
    const fleet = randomFleet() ?? [];
    expect(fleet.map(({ cells }) => cells.length)).toEqual([5, 4, 3, 3, 2]);
    expect(new Set(fleet.flatMap(({ cells }) => cells)).size).toBe(17);
  }
  // Always the same corner: the second ship finds no place.
  expect(randomFleet(() => 0)).toBeNull();
});
