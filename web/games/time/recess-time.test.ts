/*
 * Runs the heartbeat hook on fake timers with a stubbed `fetch`, and counts the requests while the
 * page is hidden, visible and finally unmounted.
 */
import { renderHook } from '@testing-library/react';
import { afterEach, expect, test, vi } from 'vitest';
import { useRecessHeartbeat } from './recess-time.tsx';

afterEach(() => {
  vi.useRealTimers();
  vi.restoreAllMocks();
  vi.unstubAllGlobals();
});

test('a puzzle that nobody looks at uses up no time', async () => {
  vi.useFakeTimers();
  const beats = vi.fn(async () => Response.json({ limitMinutes: 15, leftSeconds: 600 }));
  vi.stubGlobal('fetch', beats);
  const visibility = vi.spyOn(document, 'visibilityState', 'get').mockReturnValue('hidden');
  const { unmount } = renderHook(() => useRecessHeartbeat(true));
  await vi.advanceTimersByTimeAsync(600_000);
  expect(beats).not.toHaveBeenCalled();
  visibility.mockReturnValue('visible');
  await vi.advanceTimersByTimeAsync(60_000);
  // The timer went on ticking while the page was hidden, so 60 seconds at one beat every 30 make
  // two requests, with no extra one for becoming visible.
  expect(beats).toHaveBeenCalledTimes(2);
  unmount();
  await vi.advanceTimersByTimeAsync(60_000);
  expect(beats).toHaveBeenCalledTimes(2);
});
