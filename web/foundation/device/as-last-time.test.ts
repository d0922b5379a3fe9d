/*
 * Opens a page four times in a row and checks that each begins with what was last known.
 */
import { renderHook } from '@testing-library/react';
import { beforeEach, expect, test } from 'vitest';
import { useAsLastTime } from './as-last-time.ts';

beforeEach(() => localStorage.clear());

/** Each opens the page anew, and is told a moment later, if at all. */
function opened(known?: boolean): boolean[] {
  const initialProps: { isThere: boolean | undefined } = { isThere: undefined };
  const { result, rerender, unmount } = renderHook(({ isThere }) => useAsLastTime('strip', isThere), {
    initialProps,
  });
  // Has to be read before the rerender, which replaces `result.current`.
  const begins = result.current;
  rerender({ isThere: known });
  const ends = result.current;
  unmount();
  return [begins, ends];
}

test('a page begins as it ended the last time, also after one that was told nothing', () => {
  // The runs share one storage, so their order counts: the second is told nothing and leaves the
  // first one's "yes" for the third.
  expect([opened(true), opened(), opened(false), opened()]).toEqual([
    [false, true],
    [true, true],
    [true, false],
    [false, false],
  ]);
});
