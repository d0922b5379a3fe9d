/*
 * Pins the size estimate and the trimming to exact numbers.
 */
import { expect, test } from 'vitest';
import { clampTrimRange, estimateVideoBytes, fitsVideoLimit, longestFittingMs } from './video-size.ts';

test('four minutes do not fit, and 3:12 is the longest that does', () => {
  // 240 s × 4,130,000 bits / 8 = 123,900,000 bytes.
  expect([estimateVideoBytes(240_000), fitsVideoLimit(240_000), fitsVideoLimit(120_000)]).toEqual([
    123_900_000,
    false,
    true,
  ]);
  expect(longestFittingMs()).toBe(192_958);
});

// In the second case the moved end gives way itself: a start of 19,900 goes back to 20,000 − 1000,
// as the video ends there.
test.each([
  [{ startMs: 9500, endMs: 10_000 }, 20_000, 'start', { startMs: 9500, endMs: 10_500 }],
  [{ startMs: 19_900, endMs: 20_000 }, 20_000, 'start', { startMs: 19_000, endMs: 20_000 }],
  [{ startMs: 5000, endMs: 5200 }, 20_000, 'end', { startMs: 4200, endMs: 5200 }],
  [{ startMs: 400, endMs: 600 }, 600, 'start', { startMs: 0, endMs: 600 }],
] as const)('the ends of a part keep their distance: %#', (range, duration, moved, kept) => {
  expect(clampTrimRange(range, duration, moved)).toEqual(kept);
});
