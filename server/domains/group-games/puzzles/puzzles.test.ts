/*
 * Checks the solvers of both puzzles and the puzzles that are made with their help. The puzzles
 * differ from run to run, so the tests hold them to rules that each must keep, several times for
 * every difficulty and size.
 */
import { describe, expect, test } from 'vitest';
import { cagesSizes, placeDifficulties } from '#shared/vocabulary/games.ts';
import { makeCagesPuzzle, solveCages } from './cage-sums.ts';
import { makePlacePuzzle, solvePlace } from './number-place.ts';

test('all solutions of a grid are found, also when there is none', () => {
  const { solution } = makePlacePuzzle('easy');
  // The first two rows can change places.
  const open = solution.map((digit, cell) => (cell < 18 ? 0 : digit));
  // The search stops at two, so this shows that a second solution is found, not that there are no
  // more.
  expect(solvePlace(open, 2)).toHaveLength(2);
  // Nothing fits into the last cell of the first row.
  const stuck = Array.from({ length: 81 }, (_, cell) => (cell < 8 ? cell + 1 : cell === 17 ? 9 : 0));
  // The row already has 1 to 8, and the 9 stands right below the empty cell, in its column and
  // box.
  expect(solvePlace(stuck, 1)).toEqual([]);
});

describe('Number Place', () => {
  test.each(placeDifficulties)('%s: one solution, which the digits agree with', (difficulty) => {
    for (let count = 0; count < 5; count++) {
      const { givens, solution } = makePlacePuzzle(difficulty);
      // Asking for two and getting one proves that there is no other.
      expect(solvePlace(givens, 2)).toEqual([solution]);
      expect(givens.every((digit, cell) => digit === 0 || digit === solution[cell])).toBe(true);
    }
  });
});

describe('Cage Sums', () => {
  test.each(cagesSizes)('%i: one solution, and every cell in one cage', (size) => {
    for (let count = 0; count < 10; count++) {
      const { cages, solution } = makeCagesPuzzle(size);
      expect(solveCages(size, cages, 2)).toEqual([solution]);
      const cells = cages.flatMap((cage) => cage.cells).toSorted((a, b) => a - b);
      // The sorted cells must be 0, 1, 2 and so on without a gap: a missing cell or one in two
      // cages would show.
      expect(cells).toEqual([...Array(size * size).keys()]);
      expect(cages.filter(({ op }) => op === '=').length).toBeLessThanOrEqual(size);
    }
  });
});
