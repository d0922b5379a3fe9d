import { expect, test } from 'vitest';
import { isWithinHours } from './vavado-hours.ts';

const weekdays = { days: [1, 2, 3, 4, 5], start: '09:00', end: '17:00' };

test.each([
  // In summer, New York is four hours behind.
  ['2026-07-06T13:00:00Z', 'America/New_York', true],
  ['2026-07-06T12:59:59Z', 'America/New_York', false],
  ['2026-07-06T21:00:00Z', 'America/New_York', false],
  // It is Saturday there already.
  ['2026-07-10T22:30:00Z', 'Pacific/Auckland', false],
  ['2026-07-05T22:30:00Z', 'Pacific/Auckland', true],
  ['2026-01-05T00:10:00Z', 'UTC', false],
])('%s in %s: %s', (moment, timezone, open) => {
  expect(isWithinHours(weekdays, timezone, new Date(moment))).toBe(open);
});
