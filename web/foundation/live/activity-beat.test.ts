/*
 * Drives the beat on a fake clock with page events and counts calls to a spied post.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { startActivityBeat } from './activity-beat.ts';

/**
 * Each post fails, so the beat must swallow the rejection and keep its rhythm.
 */
const post = vi.fn<() => Promise<void>>(() => Promise.reject(new Error('no network')));
let stop: () => void;

beforeEach(() => {
  vi.useFakeTimers();
  vi.spyOn(document, 'hasFocus').mockReturnValue(true);
  post.mockClear();
  stop = startActivityBeat(post);
});
afterEach(() => {
  stop();
  vi.useRealTimers();
  vi.restoreAllMocks();
});

test('posts at once, then every half minute while there is input, and rests two minutes after the last', () => {
  expect(post).toHaveBeenCalledTimes(1);
  for (let second = 0; second < 300; second += 1) {
    document.dispatchEvent(new Event('scroll'));
    vi.advanceTimersByTime(1000);
  }
  // With a gap of 29 seconds, posts fall at 0, 29, 58 and so on up to 290: eleven.
  expect(post.mock.calls.length).toBeGreaterThan(9);
  expect(post.mock.calls.length).toBeLessThan(12);
  vi.advanceTimersByTime(120_000);
  post.mockClear();
  vi.advanceTimersByTime(600_000);
  expect(post).not.toHaveBeenCalled();
  dispatchEvent(new Event('focus'));
  expect(post).toHaveBeenCalledTimes(1);
});

test('a hidden page never posts', () => {
  post.mockClear();
  vi.spyOn(document, 'visibilityState', 'get').mockReturnValue('hidden');
  document.dispatchEvent(new Event('keydown'));
  // Goes past the 29-second gap but stays within two minutes of the key press, so only visibility
  // holds the post back.
  vi.advanceTimersByTime(60_000);
  expect(post).not.toHaveBeenCalled();
});
