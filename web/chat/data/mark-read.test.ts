/*
 * Counts how often `markRead` posts its mark when the server fails or refuses.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { MARK_AGAIN_MS, markRead } from './mark-read.ts';

afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllGlobals();
});

test.each([
  ['that got lost goes again until it arrives', [502, 502, 200], 3],
  ['that the server refuses does not', [404, 200], 1],
])('a read mark %s', async (_, answers, count) => {
  vi.useFakeTimers();
  // Past the end of the list it answers 200, so a needless request shows in the count.
  const ask = vi.fn(async () => Response.json({ lastReadSeq: 7 }, { status: answers.shift() ?? 200 }));
  vi.stubGlobal('fetch', ask);
  markRead('tea', 7);
  await vi.advanceTimersByTimeAsync(5 * MARK_AGAIN_MS);
  expect(ask).toHaveBeenCalledTimes(count);
});
