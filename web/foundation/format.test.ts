/*
 * Checks the exact wording of times, sizes, money and counts, mostly on both sides of the limits
 * where one wording gives way to the next. The tests run on New York time, and the tables hold
 * clock times without a zone, which become moments only inside a test body, after the hook has set
 * the zone. The language in use outlasts a test, so English is set again after each one.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { Language } from '#shared/languages.ts';
import {
  agoText,
  agoWithTime,
  countText,
  dueTime,
  expiresInText,
  formatDate,
  formatDateTime,
  formatFileSize,
  formatMoney,
  formatSize,
  relativeTime,
} from './format.ts';
import { setLanguage } from './words.ts';

// Clocks there went forward on 8 March 2026.
beforeEach(() => vi.stubEnv('TZ', 'America/New_York'));
afterEach(async () => {
  vi.unstubAllEnvs();
  await setLanguage('en');
});

/**
 * A text without a zone counts as local time, so calling this in a table, before `beforeEach` has
 * run, would use the machine's own zone.
 */
const at = (text: string) => new Date(text).getTime();

test('a time is written in the language in use and where the device is', async () => {
  const time = '2026-10-05T13:05:00.000Z';
  const shown = () => [formatDate(time), formatDateTime(time)];
  expect(shown()).toEqual(['Oct 5, 2026', 'Oct 5, 2026, 9:05 AM']);
  await setLanguage('de');
  expect(shown()).toEqual(['05.10.2026', '05.10.2026, 09:05']);
  expect(dueTime(time, at('2026-10-05T00:00'))).toBe('heute 09:05');
  expect(dueTime(time, at('2026-10-04T00:00'))).toContain('09:05');
  // The kept formats have to be made anew here although the language stays German: the offset in
  // their key goes from 240 to -120 minutes.
  vi.stubEnv('TZ', 'Europe/Berlin');
  expect(shown()).toEqual(['05.10.2026', '05.10.2026, 15:05']);
  await setLanguage('fa');
  expect(formatDate(time)).toBe('۱۳ مهر ۱۴۰۵');
});

// Whole days count, not hours: 00:00 is 23.5 hours past and still "today". From 5 to 12 March the
// midnights lie 167 hours apart, or 6.96 days; unless that is rounded to 7, the 12th would pass as
// a weekday.
test.each([
  ['2026-03-05T00:00', 'today 12:00 AM'],
  ['2026-03-05T23:59', 'today 11:59 PM'],
  ['2026-03-06T09:05', 'tomorrow 9:05 AM'],
  ['2026-03-07T09:05', 'Sat 9:05 AM'],
  ['2026-03-08T00:30', 'Sun 12:30 AM'],
  ['2026-03-09T00:30', 'Mon 12:30 AM'],
  ['2026-03-11T09:05', 'Wed 9:05 AM'],
  ['2026-03-12T09:05', 'Mar 12, 9:05 AM'],
  ['2026-03-04T09:05', 'Mar 4, 9:05 AM'],
])('on 5 March, %s is due %s', (time, words) => {
  expect(dueTime(new Date(time).toISOString(), at('2026-03-05T23:30'))).toBe(words);
});

// The three texts change at different ages. 45 minutes are already "1 hour ago" for
// `relativeTime`, which stops counting minutes at 2,700 seconds. 23 h 50 min round to 24 hours and
// give "Sun", yet the dot stays, because `agoWithTime` compares the unrounded age with a day.
test.each([
  ['2026-10-05T12:00:30', 'just now', 'just now · 12:00 PM', 'now'],
  ['2026-10-05T11:59:31', 'just now', 'just now · 11:59 AM', 'now'],
  ['2026-10-05T11:59:00', '1 min ago', '1 min ago · 11:59 AM', '1 minute ago'],
  ['2026-10-05T11:15:00', '45 min ago', '45 min ago · 11:15 AM', '1 hour ago'],
  ['2026-10-05T11:00:20', '1 h ago', '1 h ago · 11:00 AM', '1 hour ago'],
  ['2026-10-04T14:00:00', '22 h ago', '22 h ago · 2:00 PM', 'yesterday'],
  ['2026-10-04T12:10:00', 'Sun', 'Sun · 12:10 PM', 'yesterday'],
  ['2026-10-04T12:00:00', 'Sun', 'Sun, 12:00 PM', 'yesterday'],
  ['2026-09-29T12:00:01', 'Tue', 'Tue, 12:00 PM', '6 days ago'],
  ['2026-09-29T12:00:00', 'Sep 29', 'Sep 29, 12:00 PM', '6 days ago'],
  ['2026-05-05T12:00:00', 'May 5', 'May 5, 12:00 PM', '153 days ago'],
  ['2025-12-05T12:00:00', 'Dec 5, 2025', 'Dec 5, 2025, 12:00 PM', '304 days ago'],
  ['2026-10-05T12:05:00', 'just now', 'just now · 12:05 PM', 'in 5 minutes'],
  ['2026-10-06T12:00:00', 'just now', 'just now · 12:00 PM', 'tomorrow'],
])('at noon of 5 October, %s is %s', (time, ago, agoAtClock, relative) => {
  const now = at('2026-10-05T12:00');
  const iso = new Date(time).toISOString();
  expect([agoText(iso, now), agoWithTime(iso, now), relativeTime(iso, now)]).toEqual([
    ago,
    agoAtClock,
    relative,
  ]);
});

const GIGABYTE = 1_073_741_824;

// The unit is chosen before rounding, so one byte less than a megabyte reads "1,024 KB". A single
// byte is lifted to 1 KB, while zero and less give 0.
test.each<[number, Language, string]>([
  [0, 'en', '0 KB'],
  [-1, 'en', '0 KB'],
  [1, 'en', '1 KB'],
  [1535, 'en', '1 KB'],
  [1536, 'en', '2 KB'],
  [1_048_575, 'en', '1,024 KB'],
  [1_572_864, 'en', '2 MB'],
  [GIGABYTE, 'en', '1 GB'],
  [1.5 * GIGABYTE, 'de', '1,5 GB'],
  [1234.56 * GIGABYTE, 'en', '1,234.6 GB'],
])('%d bytes in %s: %s', async (bytes, language, words) => {
  await setLanguage(language);
  expect(formatSize(bytes)).toBe(words);
});

// Below 10 MB one decimal always shows, even ".0". One byte less than 10 MB still takes that
// branch and rounds up to "10,0".
test.each<[number, Language, string]>([
  [1023, 'en', '1,023 B'],
  [1536, 'en', '2 KB'],
  [5 * 1024 * 1024, 'en', '5.0 MB'],
  [10 * 1024 * 1024 - 1, 'de', '10,0 MB'],
  [12 * 1024 * 1024, 'en', '12 MB'],
])('a file of %d bytes in %s: %s', async (bytes, language, words) => {
  await setLanguage(language);
  expect(formatFileSize(bytes)).toBe(words);
});

// Each currency's own digits set the divisor: 1250 is 12.5 in dollars, 1.25 in dinars and 1250 in
// yen. Decimals vanish only when the result is a whole number.
test.each<[number, string, Language, string]>([
  [1200, 'usd', 'en', '$12'],
  [1250, 'usd', 'en', '$12.50'],
  [123_456_700, 'EUR', 'en', '€1,234,567'],
  [-5, 'usd', 'en', '-$0.05'],
  [1250, 'eur', 'de', '12,50 €'],
  [1250, 'usd', 'de', '12,50 $'],
  // No smaller coins, and thousandths.
  [1250, 'jpy', 'en', '¥1,250'],
  [1250, 'kwd', 'en', 'KWD 1.250'],
  [12_000, 'kwd', 'en', 'KWD 12'],
  [1250, 'cad', 'ar', '\u200f12.50 \u2066CA$\u2069'],
])('%d %s in %s: %s', async (minorUnits, currency, language, words) => {
  await setLanguage(language);
  // `Intl` puts no-break spaces between sign and number; they become plain ones so that the table
  // stays readable.
  expect(formatMoney(minorUnits, currency).replaceAll('\u00a0', ' ')).toBe(words);
});

test('counts stop at 99', () => {
  expect([0, 99, 100].map(countText)).toEqual(['0', '99', '99+']);
});

// Both steps round up: 59.5 minutes become 60 and so "1 h", and 61 minutes become "2 h". What is
// already over stays at "1 min".
test.each([
  [-5, '1 min'],
  [0.5, '1 min'],
  [59, '59 min'],
  [59.5, '1 h'],
  [61, '2 h'],
])('what still lasts %s minutes expires in %s', (minutes, text) => {
  const now = at('2026-03-05T09:00');
  expect(expiresInText(new Date(now + minutes * 60_000).toISOString(), now)).toBe(text);
});
