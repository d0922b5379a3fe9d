/** Number Place: 81 cells, row by row; every row, column and box of three by three holds 1 to 9. 0 is an empty cell. */
import type { PlaceDifficulty } from '#shared/vocabulary/games.ts';
import { type Random, shuffled } from '../public/chance.ts';

const CELLS = 81;
const ALL_DIGITS = 0b1111111110;
const DIGITS = [1, 2, 3, 4, 5, 6, 7, 8, 9];

const givenCounts: Record<PlaceDifficulty, number> = { easy: 40, medium: 32, hard: 26 };

type PlacePuzzle = { givens: number[]; solution: number[] };

/** Its solution is the only one. Some grids do not get by with the fewest digits: those keep a few more. */
export function makePlacePuzzle(difficulty: PlaceDifficulty, random?: Random): PlacePuzzle {
  const [solution = []] = solvePlace(Array<number>(CELLS).fill(0), 1, shuffled(DIGITS, random));
  const givens = [...solution];
  let left = CELLS;
  for (const cell of shuffled([...givens.keys()], random)) {
    if (left === givenCounts[difficulty]) break;
    const digit = givens[cell] ?? 0;
    givens[cell] = 0;
    if (solvePlace(givens, 2).length === 1) left -= 1;
    else givens[cell] = digit;
  }
  return { givens, solution };
}

/** The first solutions, `most` at most. Of several digits that fit, those that come first in `digits` are tried first. */
export function solvePlace(
  grid: readonly number[],
  most: number,
  digits: readonly number[] = DIGITS,
): number[][] {
  const cells = [...grid];
  const solutions: number[][] = [];
  /** The digits that stand in each row, column and box, a bit for each. */
  const taken = new Uint16Array(27);
  const flip = (cell: number, digit: number) => {
    for (const unit of unitsOf[cell] ?? []) taken[unit] = (taken[unit] ?? 0) ^ (1 << digit);
  };
  cells.forEach((digit, cell) => digit > 0 && flip(cell, digit));

  const fillNext = (): void => {
    // The cell with the fewest digits to choose from.
    let next = -1;
    let free = 0;
    let fewest = 10;
    for (let cell = 0; cell < CELLS && fewest > 1; cell++) {
      if (cells[cell] !== 0) continue;
      const [row = 0, column = 0, box = 0] = unitsOf[cell] ?? [];
      const fits = ALL_DIGITS & ~((taken[row] ?? 0) | (taken[column] ?? 0) | (taken[box] ?? 0));
      const count = bitsIn(fits);
      if (count < fewest) [next, free, fewest] = [cell, fits, count];
    }
    if (next === -1) {
      solutions.push([...cells]);
      return;
    }
    for (const digit of digits) {
      if ((free & (1 << digit)) === 0) continue;
      cells[next] = digit;
      flip(next, digit);
      fillNext();
      flip(next, digit);
      cells[next] = 0;
      if (solutions.length >= most) return;
    }
  };
  fillNext();
  return solutions;
}

/** The numbers of each cell's row, column and box. */
const unitsOf = Array.from({ length: CELLS }, (_, cell) => {
  const row = Math.floor(cell / 9);
  const column = cell % 9;
  return [row, 9 + column, 18 + Math.floor(row / 3) * 3 + Math.floor(column / 3)] as const;
});

function bitsIn(bits: number): number {
  let count = 0;
  for (let rest = bits; rest > 0; rest &= rest - 1) count += 1;
  return count;
}
