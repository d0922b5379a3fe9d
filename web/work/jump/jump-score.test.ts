/*
 * Holds `jumpScore` to exact values for its kinds of match: in “#general”, “gen” stands at place 1
 * after a sign, which gives 80 - 0.01 = 79.99.
 */
import { expect, test } from 'vitest';
import { jumpScore } from './jump-score.ts';

// “bml” finds its letters in order across “Ben Marlow”, 20 - 0.10 = 19.9; “nbe” finds no b after
// the n and gets 0.
test.each([
  ['#general', 'gen', 79.99],
  ['Regent Street', 'gen', 59.98],
  ['General', ' ', 0],
  ['Ben Marlow', 'ben', 99.9],
  ['Ben Marlow', 'mar', 79.96],
  ['Ben Marlow', 'bml', 19.9],
  ['Ben Marlow', 'nbe', 0],
  ['Zoë Århus', 'zoe arh', 99.91],
  ['#boiler-team', '#team', 79.92],
  ['Anyone', '', 1],
])('%s answers “%s” with %d', (label, typed, score) => {
  expect(jumpScore(label, typed)).toBeCloseTo(score, 5);
});
