/*
 * Holds the clock at 0 to check the expiry, the change to hours at 90 minutes and their rounding.
 */
import { expect, test } from 'vitest';
import { timeLeft } from './time-left.ts';

test.each([
  [0, null],
  [0.5, 'under a minute left'],
  [89.9, '89 min left'],
  [90, '2 h left'],
  [149, '2 h left'],
  [150, '3 h left'],
])('%d minutes: %s', (minutes, words) => {
  expect(timeLeft(new Date(minutes * 60_000).toISOString(), 0)).toBe(words);
});
