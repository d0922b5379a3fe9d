import { expect, test } from 'vitest';
import { countFlipDiscs, findFiveInARow, fleetPlacement, flipCaptures } from './boards.ts';
import type { Seat } from './game-rules.ts';

const board = (size: number, stones: Record<number, Seat>) =>
  Array.from({ length: size }, (_, cell) => stones[cell] ?? null);
const stones = (cells: number[], seat: Seat) => Object.fromEntries(cells.map((cell) => [cell, seat]));

const findWhite = (cells: number[], last: number | null) =>
  findFiveInARow({ board: board(225, stones(cells, 1)), last });

test('exactly five stones through the last one win', () => {
  const row = [30, 31, 32, 33, 34, 35];
  const column = [2, 17, 32, 47, 62];
  expect(findWhite(row.slice(1), 33)).toEqual([31, 32, 33, 34, 35]);
  expect(findWhite(row, 33)).toEqual([]);
  expect(findWhite([...row, ...column], 32)).toEqual(column);
  expect(findWhite([...row.slice(1), 100], 100)).toEqual([]);
  // The end of one row and the start of the next are no neighbours.
  expect(findWhite([12, 13, 14, 15, 16], 14)).toEqual([]);
  expect(findWhite(row.slice(1), null)).toEqual([]);
});

test('a disc turns the runs that it closes', () => {
  // From 36 the runs up and down to the right end at an own disc, the left one at the edge, the right one open.
  const discs = board(64, { ...stones([28, 20, 35, 34, 33, 32, 37, 45], 1), ...stones([12, 54], 0) });
  expect(flipCaptures(discs, 36, 0)).toEqual([28, 20, 45]);
  expect(flipCaptures(discs, 0, 0)).toEqual([]);
  expect(flipCaptures(discs, 28, 0)).toEqual([]);
  expect(flipCaptures(discs, 64, 0)).toEqual([]);
  expect(countFlipDiscs(discs)).toEqual([2, 8]);
});

test.each<[string, number, 'h' | 'v', number, number[] | null]>([
  ['beside another', 10, 'h', 3, [10, 11, 12]],
  ['down to the edge', 59, 'v', 5, [59, 69, 79, 89, 99]],
  ['over the right edge', 16, 'h', 5, null],
  ['over another', 2, 'v', 2, null],
  ['off the grid', 100, 'h', 2, null],
  ['between cells', 1.5, 'h', 2, null],
])('a ship placed %s', (_, cell, dir, size, cells) => {
  expect(fleetPlacement([{ cells: [0, 1, 2] }], cell, dir, size)).toEqual(cells);
});
