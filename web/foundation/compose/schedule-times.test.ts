/*
 * Checks the quick times, the limits for sending later and the conversion between clock times and
 * moments. The code under test reads the local clock, so the time zone is fixed before each test,
 * and dates written without an offset are read in that zone.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { DAY_MS } from '#shared/vocabulary/durations.ts';
import { dateTimeInputValue, dayAtHour, timeWithOffset } from './local-times.ts';
import { isValidScheduleTime, quickSendTimes } from './schedule-times.ts';

// Clocks there go forward on 29 March 2026 and back on 25 October.
beforeEach(() => {
  vi.stubEnv('TZ', 'Europe/London');
  // Vitest runs the returned function after the test, which also undoes a zone that a test set for
  // itself.
  return () => vi.unstubAllEnvs();
});

// On Wednesday the 25th, Monday is (8 - 3) % 7 = 5 days off, the 30th. On a Monday the sum gives
// 0, which becomes 7. At five the evening entry would repeat "In 1 hour", and on a Sunday the
// Monday entry would repeat tomorrow's. At 00:30 on the 29th, an hour later reads 02:30, because
// the clocks skip from one to two.
test.each([
  ['a Wednesday before five', '2026-03-25T16:59', ['25T17:59', '25T18:00', '26T09:00', '30T09:00']],
  ['a Wednesday at five', '2026-03-25T17:00', ['25T18:00', '26T09:00', '30T09:00']],
  ['a Monday', '2026-03-23T20:00', ['23T21:00', '24T09:00', '30T09:00']],
  ['a Sunday, when tomorrow is Monday', '2026-03-29T20:00', ['29T21:00', '30T09:00']],
  ['the night in which an hour is missing', '2026-03-29T00:30', ['29T02:30', '29T18:00', '30T09:00']],
])('times to choose on %s', (_, now, expected) => {
  const times = quickSendTimes(new Date(now)).map(({ at }) => dateTimeInputValue(at));
  expect(times).toEqual(expected.map((time) => `2026-03-${time}`));
});

test('each time is named as the person reads it', () => {
  expect(quickSendTimes(new Date('2026-03-25T09:00')).map(({ label }) => label)).toEqual([
    'In 1 hour',
    'This evening 6:00 PM',
    'Tomorrow 9:00 AM',
    'Monday 9:00 AM',
  ]);
});

test('a message goes a minute from now at the earliest and in 90 days at the latest', () => {
  const now = new Date('2026-03-25T09:00');
  const isValid = (ms: number) => isValidScheduleTime(new Date(now.getTime() + ms), now);
  const days90 = 90 * DAY_MS;
  // Both ends count as valid, and one millisecond beyond either does not. NaN makes an invalid
  // date, for which both comparisons are false.
  expect([59_999, 60_000, days90, days90 + 1, Number.NaN].map(isValid)).toEqual([
    false,
    true,
    true,
    false,
    false,
  ]);
});

test('a later day rolls over the end of the month', () => {
  // Day 31 + 1 is handed to the `Date` constructor as 32 January, which it turns into 1 February.
  expect(dateTimeInputValue(dayAtHour(new Date('2026-01-31T23:50'), 1, 9))).toBe('2026-02-01T09:00');
});

test.each([
  ['Europe/London', '2026-03-28', '09:00', '+00:00'],
  ['Europe/London', '2026-03-29', '09:00', '+01:00'],
  ['Asia/Kolkata', '2026-03-29', '09:00', '+05:30'],
  ['America/Sao_Paulo', '2026-03-29', '09:00', '-03:00'],
  // It never is half past one there: the clock shows half past two then.
  ['Europe/London', '2026-03-29', '01:30', '+00:00'],
])('in %s on %s at %s the offset is %s', (zone, day, time, offset) => {
  vi.stubEnv('TZ', zone);
  const text = timeWithOffset(day, time);
  expect(text).toBe(`${day}T${time}:00${offset}`);
  // The text with its offset must name the same moment that the browser reads from the bare local
  // time, even for an hour that the clocks skip.
  expect(new Date(text)).toEqual(new Date(`${day}T${time}`));
});
