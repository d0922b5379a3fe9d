/*
 * Checks isQuiet against a table of moments, each with its hours, its days and its zone. The rows
 * cover both sides of a night and of a span within one day, and the cases in which nothing is
 * quiet.
 */
import { expect, test } from 'vitest';
import { isQuiet } from './quiet-hours.ts';

/**
 * One bit for each day, Monday being the lowest: Friday is day 4, so 1 << 4.
 */
const [MONDAY, FRIDAY] = [0b1, 0b1_0000];
/**
 * Minutes of the day, 1320 to 420. The start is greater than the end, so it runs past midnight.
 */
const night = { quiet: true, quietFrom: 22 * 60, quietTo: 7 * 60 };
const day = { quiet: true, quietFrom: 9 * 60, quietTo: 17 * 60 };

// 2026-03-06 is a Friday, and in Tokyo it is nine hours later.
test.each([
  ['a night on its evening', night, FRIDAY, '2026-03-06T22:00Z', 'UTC', true],
  ['a night on the next morning', night, FRIDAY, '2026-03-07T06:59Z', 'UTC', true],
  ['a night that is over', night, FRIDAY, '2026-03-07T07:00Z', 'UTC', false],
  ['the morning before it', night, FRIDAY, '2026-03-06T03:00Z', 'UTC', false],
  ['the evening after it', night, FRIDAY, '2026-03-07T23:00Z', 'UTC', false],
  ['a night from Sunday', night, MONDAY, '2026-03-09T01:00Z', 'UTC', false],
  ['another zone', night, FRIDAY, '2026-03-06T13:30Z', 'Asia/Tokyo', true],
  ['a zone that nobody knows', night, FRIDAY, '2026-03-06T22:30Z', 'Middle/Earth', true],
  ['a time of the day', day, FRIDAY, '2026-03-06T09:00Z', 'UTC', true],
  ['its end', day, FRIDAY, '2026-03-06T17:00Z', 'UTC', false],
  ['no time at all', { ...day, quietTo: day.quietFrom }, FRIDAY, '2026-03-06T09:00Z', 'UTC', false],
  ['switched off', { ...day, quiet: false }, FRIDAY, '2026-03-06T10:00Z', 'UTC', false],
])('%s', (_, hours, quietDays, time, zone, expected) => {
  // In Tokyo 13:30Z is 22:30, already quiet; the unknown zone is read as UTC.
  expect(isQuiet({ ...hours, quietDays }, zone, Date.parse(time))).toBe(expected);
});
