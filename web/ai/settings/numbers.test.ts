/*
 * Pins edge cases of two pure helpers: a zero total gives a dash, blank sizes give null, and other
 * sizes land between 1 and 100,000.
 */
import { expect, test } from 'vitest';
import { teamSizeFrom } from '../profile/business-profile-card.tsx';
import { withShare } from './quick-reply-report.tsx';

test('shares are whole per cents, and a team has one person at least', () => {
  expect([withShare(3, 8), withShare(2, 3), withShare(0, 0)]).toEqual(['3 (38%)', '2 (67%)', '0 (–)']);
  expect(['', ' ', '0', '-4', 'x', '250000', '12.5'].map(teamSizeFrom)).toEqual([
    null,
    null,
    1,
    1,
    1,
    100_000,
    12,
  ]);
});
