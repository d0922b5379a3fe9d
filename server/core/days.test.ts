/*
 * Checks the conversion between days and moments in both directions, for zones ahead of and behind
 * UTC and around changes of the clocks.
 */
import { expect, test } from 'vitest';
import { dayAt, daysAfter, startOfDay } from './days.ts';

test.each([
  ['2026-07-01', 'America/Toronto', '2026-07-01T04:00:00.000Z'],
  // Clocks change at two in the morning, after the day has begun.
  ['2026-11-01', 'America/Toronto', '2026-11-01T04:00:00.000Z'],
  ['2026-11-02', 'America/Toronto', '2026-11-02T05:00:00.000Z'],
  ['2026-03-29', 'Europe/London', '2026-03-29T00:00:00.000Z'],
  ['2026-03-30', 'Europe/London', '2026-03-29T23:00:00.000Z'],
  ['2026-01-01', 'Pacific/Kiritimati', '2025-12-31T10:00:00.000Z'],
])('%s in %s', (day, timeZone, begins) => {
  const start = startOfDay(day, timeZone);
  expect(new Date(start).toISOString()).toBe(begins);
  // One millisecond earlier must still be the day before, so the start is exact.
  expect([dayAt(start - 1, timeZone), dayAt(start, timeZone)]).toEqual([daysAfter(day, -1), day]);
});

test('a year that somebody is still typing', () => {
  // The formatted year cannot be parsed, so the zone counts as having no offset and the day begins
  // as in UTC.
  expect(startOfDay('0002-01-01', 'Europe/London')).toBe(Date.parse('0002-01-01T00:00:00Z'));
});

test('a time zone that there is not', () => {
  expect(() => dayAt(0, 'Moon/Sea')).toThrow('That is not a time zone.');
});
