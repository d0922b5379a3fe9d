/*
 * Checks how the words behind the command choose a tab, and which hours are proposed.
 */
import { expect, test } from 'vitest';
import { parseCalendarText, usualTimes } from './calendar-start.ts';

// "newsletter" begins with "new" but is another word, so it falls back to today.
test.each([
  ['', 'today', ''],
  ['Tomorrow', 'tomorrow', ''],
  ['new Site visit', 'new', 'Site visit'],
  ['NEW', 'new', ''],
  ['newsletter', 'today', ''],
])('/calendar %s', (text, tab, title) => {
  expect(parseCalendarText(text)).toEqual({ tab, title });
});

// Times without an offset are read as local.
test.each([
  ['2026-11-03T10:20', { day: '2026-11-03', from: '11:00', to: '12:00' }],
  ['2026-11-03T22:30', { day: '2026-11-03', from: '23:00', to: '23:59' }],
  ['2026-12-31T23:30', { day: '2027-01-01', from: '00:00', to: '01:00' }],
])('at %s an event is proposed soon', (now, times) => {
  expect(usualTimes(new Date(now))).toEqual(times);
});
