/*
 * Checks the pure functions that edit a climb and choose which day's steps are shown. The climbs
 * are built from `notBegun`, so a test names just the fields that matter to it.
 */
import { expect, test } from 'vitest';
import type { DailyLadder } from '#shared/records/recess.ts';
import { type Climb, climbOf, notBegun, withoutStep, withStep } from './climb.ts';

test('the right step goes where the wrong one was, and later ones stay', () => {
  const climb: Climb = { ...notBegun, steps: ['cord', 'zzzz', 'ward'], typed: 'card' };
  // Place 1 is in the middle, so the gap stays there and `card` goes between `cord` and `ward`.
  const without = withoutStep(climb, 1);
  expect(without.steps).toEqual(['cord', 'ward']);
  const mended = withStep(without, 'card');
  expect(mended).toMatchObject({ steps: ['cord', 'card', 'ward'], gap: null, typed: '' });
  // Place 2 is the last one: no gap is left, and `word` is simply appended.
  expect(withStep(withoutStep(mended, 2), 'word').steps).toEqual(['cord', 'card', 'word']);
});

test('steps belong to their day: those of yesterday go on, older ones are over', () => {
  const ladder = { day: '2026-03-01', from: 'cold', to: 'warm', par: 4, result: null } as DailyLadder;
  const kept = (day: string): Climb => ({ ...notBegun, day, from: 'lord', to: 'muck', steps: ['cord'] });
  expect(climbOf(ladder, kept('2026-03-01'))).toMatchObject({ from: 'cold', steps: ['cord'] });
  expect(climbOf(ladder, kept('2026-02-28'))).toMatchObject({ from: 'lord', isYesterdays: true });
  expect(climbOf(ladder, kept('2026-02-27'))).toMatchObject({ from: 'cold', steps: [], day: ladder.day });
  // With a result for today, yesterday's steps no longer come up.
  const done = { ...ladder, result: { done: true, steps: 4 } };
  expect(climbOf(done, kept('2026-02-28'))).toMatchObject({ from: 'cold', steps: [] });
});
