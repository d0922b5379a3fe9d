/*
 * Checks what the hook does where the device cannot listen: it asks the server to take over and
 * keeps its own status null, and it turns to 'failed' when that request is refused. The API is
 * replaced by spies, so nothing is sent by `add`.
 */
import { renderHook, waitFor } from '@testing-library/react';
import { expect, test, vi } from 'vitest';
import type { SibboInCall } from '#shared/records/listening.ts';
import { ApiError } from '#web/foundation/api.ts';
import { listenApi } from './queries.ts';
import { useSibboListener } from './use-sibbo-listener.ts';

const sibbo: SibboInCall = {
  state: 'live',
  mine: true,
  listen: 'app',
  meetingId: 'm',
  announcement: '',
  notes: [],
  host: { name: 'Ann' },
};
/**
 * Kept outside the render callbacks because the hook's effect depends on it: a new function at
 * each render would run the effect, and its request, again.
 */
const room = () => null;

test('a host who goes on with a device that cannot listen has the server do it', async () => {
  // Test pages have no sound.
  const add = vi.spyOn(listenApi, 'add').mockResolvedValueOnce({ sibbo, canAdd: false });
  const listen = vi.spyOn(listenApi, 'listen');
  const path = '/calls/1/sibbo';
  const { result, unmount } = renderHook(() => useSibboListener(path, sibbo, room));
  expect(add).toHaveBeenCalledExactlyOnceWith(path, expect.objectContaining({ canListen: false }));
  expect([result.current, listen.mock.calls]).toEqual([null, []]);
  unmount();
  add.mockRejectedValueOnce(new ApiError(409, 'busy', 'Sibbo already listens for two others.'));
  const again = renderHook(() => useSibboListener(path, sibbo, room));
  // The call tells its host to add it anew.
  await waitFor(() => expect(again.result.current).toBe('failed'));
});
