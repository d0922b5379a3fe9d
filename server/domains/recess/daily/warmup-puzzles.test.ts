/*
 * Makes warm-ups from many dates and checks that each question has the one answer its maker
 * claims. It puts the finished puzzles through the same waysOn and oddOnes that the maker chose
 * them with, but works out the bigger side anew.
 */
import { expect, test } from 'vitest';
import { daysAfter } from '#server/core/days.ts';
import { chanceOf } from './puzzle-day.ts';
import { makeWarmup, oddOnes, waysOn } from './warmup-puzzles.ts';

test('each question of the next year has one answer that can be defended, and offers it once', () => {
  for (let day = 0; day < 400; day++) {
    // The date is the seed, so a day that fails does so again on the next run.
    const made = makeWarmup(chanceOf(daysAfter('2026-11-03', day)));
    expect(made.length).toBe(8);
    for (const { puzzle, right } of made) {
      if (puzzle.type === 'next') {
        expect(waysOn(puzzle.seq)).toEqual(new Set([right]));
        expect(new Set(puzzle.options).size).toBe(4);
        expect(puzzle.options).toContain(right);
      }
      if (puzzle.type === 'odd') {
        expect(oddOnes(puzzle.items)).toEqual(new Set([right]));
        expect(new Set(puzzle.items).size).toBe(5);
      }
      if (puzzle.type === 'bigger') {
        // Dividing may round here, but the two sides lie at least two percent apart, so that
        // cannot turn the order.
        const [a, b] = [puzzle.a, puzzle.b].map(valueOf) as [number, number];
        expect(right).toBe(a > b ? 'a' : 'b');
      }
    }
  }
});

function valueOf(text: string): number {
  // The group in the pattern keeps the sign: “6 × 7” gives 6, × and 7.
  const [a, sign, b] = text.split(/ ?([×+/]) ?/);
  const [first, second] = [Number(a), Number(b)];
  if (sign === '×') return first * second;
  return sign === '+' ? first + second : first / second;
}

test('what people see in numbers', () => {
  expect([...waysOn([2, 4, 6, 8, 10])]).toEqual([12]);
  expect([...waysOn([1, 4, 9, 16, 25])]).toEqual([36]);
  expect([...waysOn([10, 13, 12, 15, 14])]).toEqual([17]);
  // An odd number, one that is no multiple of seven, and the only one of eight.
  expect(oddOnes([14, 21, 28, 30, 56])).toEqual(new Set([1, 3, 4]));
});
