/*
 * Checks how often `insistOn` tries a step and when it gives up, on a clock that moves only when a
 * test moves it. Most of the tests begin with a step that is refused with a 503, move the clock,
 * and read the seconds noted at its tries or the error at the end.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { MINUTE_MS } from '#shared/vocabulary/durations.ts';
import { ApiError } from '#web/foundation/api.ts';
import { insistOn } from './insist.ts';

const busy = () => Promise.reject(new ApiError(503, 'busy', 'Too busy.'));

beforeEach(() => void vi.useFakeTimers({ now: 0 }));
afterEach(() => void vi.useRealTimers());

/** Notes the seconds at which a step is taken that never succeeds. */
function begin() {
  const stopping = new AbortController();
  const seconds: number[] = [];
  const step = () => {
    seconds.push(Date.now() / 1000);
    return busy();
  };
  // The failure becomes a value, since it can come while the clock is being moved and nobody
  // awaits it yet.
  const ending = insistOn((insist) => insist(step), stopping.signal).catch((error: unknown) => error);
  return { seconds, ending, stopping };
}

test('it waits longer and longer, and ends after ten minutes without progress', async () => {
  const { seconds, ending } = begin();
  await vi.advanceTimersByTimeAsync(2 * MINUTE_MS);
  expect(seconds).toEqual([0, 1, 3, 7, 15, 31, 61, 91]);
  await vi.advanceTimersByTimeAsync(9 * MINUTE_MS);
  expect(await ending).toMatchObject({ message: 'Upload stopped.' });
  // The waits have grown to 30 seconds. At 571 the stall is still under 600 seconds, at 601 it is
  // over, and that try ends the work.
  expect(seconds.at(-1)).toBe(601);
});

test('it goes on at once when the network is back, and its time begins anew', async () => {
  const { seconds, stopping } = begin();
  await vi.advanceTimersByTimeAsync(9.9 * MINUTE_MS);
  seconds.length = 0;
  dispatchEvent(new Event('online'));
  await vi.advanceTimersByTimeAsync(4000);
  expect(seconds).toEqual([594, 595, 597]);
  await vi.advanceTimersByTimeAsync(5 * MINUTE_MS);
  // Counted from the start, the try at 601 would have been the last.
  expect(seconds.length).toBeGreaterThan(10);
  stopping.abort();
});

test('nobody waits for a stop', async () => {
  const { ending, stopping } = begin();
  await vi.advanceTimersByTimeAsync(MINUTE_MS);
  stopping.abort(new Error('Enough'));
  expect(await ending).toMatchObject({ message: 'Enough' });
});

test('that the storage is full is told at once', async () => {
  const full = new ApiError(507, 'storage_full', 'An Owner can add storage.');
  const ending = insistOn((insist) => insist(() => Promise.reject(full)), new AbortController().signal);
  await expect(ending).rejects.toBe(full);
});
