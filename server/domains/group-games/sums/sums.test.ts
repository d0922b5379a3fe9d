/*
 * Checks the reading of typed sums against the makers of puzzles and quick sums. What the makers
 * write goes back through valueOf, so both sides have to agree on signs, brackets and exact
 * values.
 */
import { describe, expect, test } from 'vitest';
import { isWhole, valueOf } from './fractions.ts';
import { makeQuickSums } from './quick-sums.ts';
import { makeTargetPuzzle, targetsOf } from './target-puzzle.ts';

describe('a sum of Target Number', () => {
  // Typographic signs are read like plain ones, and equal ties go from the left: 4 ÷ 2 × 3 is 6,
  // which leaves 4 of 10.
  test.each([
    ['8 / (3 - 8 / 3)', [8, 3, 8, 3], 24],
    ['(8 - 2) x (3 + 1)', [1, 2, 3, 8], 24],
    ['10 − 4 ÷ 2 × 3', [10, 4, 2, 3], 4],
    ['2*(-(3-7)+1)', [2, 3, 7, 1], 10],
    ['((((5))))', [5, 1, 1, 1], 5],
  ])('%s of %j is %i', (text, numbers, value) => {
    expect(isWhole(valueOf(text, numbers), value)).toBe(true);
  });

  test.each([
    ['', /cannot be read/],
    ['(2 + 3', /cannot be read/],
    ['2 3', /cannot be read/],
    ['2 ** 3', /cannot be read/],
    ['constructor', /cannot be read/],
    ['23', /once/],
    ['2 + 2', /once/],
    ['4 / (3 - 2 - 1)', /divided by 0/],
    ['('.repeat(60), /cannot be read/],
  ])('“%s” of 1, 2, 3, 4 is refused', (text, words) => {
    expect(() => valueOf(text, [1, 2, 3, 4])).toThrow(words);
  });
});

test('a target needs all four numbers, and its solution is right', () => {
  // 3 x 8 makes 24 without the 1 and the 2, so it is too easy.
  expect(targetsOf([1, 2, 3, 8]).has(24)).toBe(false);
  for (let count = 0; count < 200; count++) {
    const { numbers, target, solution } = makeTargetPuzzle();
    expect(solution.match(/\d+/g)).toHaveLength(4);
    expect([solution, isWhole(valueOf(solution, numbers), target)]).toEqual([solution, true]);
  }
});

test('quick sums are right and never below 0', () => {
  // With 600 sums, the first 100 draw up to 10, the next 200 up to 20 and the rest up to 50.
  for (const { text, answer } of makeQuickSums(600)) {
    const numbers = (text.match(/\d+/g) ?? []).map(Number);
    expect([text, isWhole(valueOf(text, numbers), answer)]).toEqual([text, true]);
    expect(answer).toBeGreaterThanOrEqual(0);
  }
});
