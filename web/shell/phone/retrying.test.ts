/*
 * Fake timers drive `retrying` with tasks that fail or stay open, and the number of runs shows
 * when it tries again.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { retrying } from './retrying.ts';

beforeEach(() => void vi.useFakeTimers());
afterEach(() => void vi.useRealTimers());

test('a failure is tried again after 5, 30 and 120 seconds, and then when somebody asks', async () => {
  const task = vi.fn<() => Promise<boolean>>().mockResolvedValue(false);
  const ask = retrying(task);
  ask();
  // Seconds count from the row before, so the runs fall at 0, 5, 35 and 155; the last row shows
  // that no fifth follows by itself.
  for (const [seconds, runs] of [
    [0, 1],
    [5, 2],
    [30, 3],
    [120, 4],
    [9999, 4],
  ] as const) {
    await vi.advanceTimersByTimeAsync(seconds * 1000);
    expect(task).toHaveBeenCalledTimes(runs);
  }
  ask();
  expect(task).toHaveBeenCalledTimes(5);
});

test('whoever asks during a run gets one more, and only one', async () => {
  const { promise, resolve } = Promise.withResolvers<boolean>();
  const task = vi.fn<() => Promise<boolean>>().mockReturnValueOnce(promise).mockResolvedValue(true);
  const ask = retrying(task);
  ask();
  ask();
  ask();
  expect(task).toHaveBeenCalledOnce();
  resolve(false);
  // Long enough for the 5 second retry too: the run that was asked for replaces it.
  await vi.advanceTimersByTimeAsync(60_000);
  expect(task).toHaveBeenCalledTimes(2);
});
