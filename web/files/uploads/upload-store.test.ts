/*
 * Runs the upload store against hand-made roads and checks its entries after each step. A road
 * from `steps` tells of its dto at once and then waits for `go`, so a test decides when an upload
 * ends or notices that it was aborted. Uploads and listeners live in the module and outlast a
 * test, so what one test leaves behind is still there for the next.
 */
import { expect, test, vi } from 'vitest';
import type { FileInfo } from '#shared/records/files.ts';
import { ApiError, askAs } from '#web/foundation/api.ts';
import { isAnythingOwnAtStake, isAnythingWaiting } from '#web/foundation/device/ask-before-leaving.ts';
import {
  cancelUpload,
  findFileUpload,
  getUpload,
  type Road,
  retryUpload,
  startUpload,
  stopUpload,
  uploadProgressSummary,
} from './upload-store.ts';

const dto = { id: 'film' } as FileInfo;
const film = new File(['0123456789'], 'film.mp4');

/** A road that goes on when the test says so. */
function steps() {
  // Replaced by each `go`, so one call releases just the roads that wait at that moment; a retry
  // waits for the next.
  let step = Promise.withResolvers<void>();
  const road = vi.fn<Road>(async (tell, signal) => {
    // Happens before the first wait, so `startUpload` returns with the entry already `uploading`
    // at 5 of 10 bytes.
    tell({ dto, received: 5 });
    await step.promise;
    signal.throwIfAborted();
    return { dto };
  });
  const go = () => {
    step.resolve();
    step = Promise.withResolvers();
  };
  return { road, go };
}

test('what was stopped goes on when the person wants it, and not by itself', async () => {
  const { road, go } = steps();
  const key = startUpload(film, road);
  expect(findFileUpload('film')).toMatchObject({ key, state: 'uploading', received: 5 });
  expect(uploadProgressSummary()).toEqual({ active: 1, percent: 50 });
  const leaving = new Event('beforeunload', { cancelable: true });
  dispatchEvent(leaving);
  expect(leaving.defaultPrevented, 'the browser asks before the page goes').toBe(true);

  // This only aborts the signal; the road notices it after `go`.
  stopUpload(key);
  go();
  await vi.waitFor(() =>
    expect(getUpload(key)).toMatchObject({ state: 'failed', error: 'Sending stopped.', canRetry: true }),
  );
  retryUpload(key);
  // The dto from the first try is still there, so the entry goes straight to `uploading`, not
  // `preparing`.
  expect(getUpload(key)).toMatchObject({ state: 'uploading', error: undefined, stopped: false });
  go();
  await vi.waitFor(() => expect(getUpload(key)).toMatchObject({ state: 'ready', received: 10 }));
  // A finished upload has no job any more, so this starts nothing.
  retryUpload(key);
  expect(road).toHaveBeenCalledTimes(2);
  expect(uploadProgressSummary()).toEqual({ active: 0, percent: 0 });
});

test('a file goes to no other organization, and goes on once its person is back in its own', async () => {
  askAs('ann at the bakery');
  const { road, go } = steps();
  const key = startUpload(film, road);
  const refused = vi
    .fn<Road>()
    .mockRejectedValueOnce(new ApiError(401, 'other_member', 'Somebody else is at work.'))
    .mockResolvedValue({ dto });
  // Another window was quicker than this page.
  const early = startUpload(film, refused);
  await vi.waitFor(() => expect(getUpload(early)?.state).toBe('failed'));

  askAs('ann at the florist');
  const own = startUpload(film, steps().road);
  const voiceNote = vi.fn<Road>().mockResolvedValue({ dto });
  // Started for the bakery while the florist is shown: it is aborted before its road is called,
  // hence the 0 calls below.
  const late = startUpload(film, voiceNote, 'ann at the bakery');
  go();
  await vi.waitFor(() =>
    expect([key, late].map((one) => getUpload(one)?.state)).toEqual(['failed', 'failed']),
  );
  dispatchEvent(new Event('online'));
  expect([road, refused, voiceNote].map(({ mock }) => mock.calls.length)).toEqual([1, 1, 0]);
  expect([isAnythingWaiting(), isAnythingOwnAtStake()]).toEqual([true, true]);
  cancelUpload(own);
  expect([isAnythingWaiting(), isAnythingOwnAtStake()]).toEqual([true, false]);

  askAs('ann at the bakery');
  // Coming back has started the first road again, and that second call waits for a step of its
  // own.
  go();
  await vi.waitFor(() =>
    expect([key, early, late].map((one) => getUpload(one)?.state)).toEqual(['ready', 'ready', 'ready']),
  );
  for (const one of [key, early, late]) cancelUpload(one);
  askAs(undefined);
  expect(isAnythingWaiting()).toBe(false);
});

test('news of a cancelled upload change nothing', async () => {
  const { road, go } = steps();
  const key = startUpload(film, road);
  cancelUpload(key);
  go();
  // The road rejects because of the abort; its end has to be awaited before looking for late news.
  await road.mock.results[0]?.value.catch(() => {});
  expect(getUpload(key)).toBeUndefined();
});

test.each([
  [new ApiError(0, 'network', 'No connection.'), true],
  [new ApiError(500, 'internal', 'Something went wrong.'), true],
  [new ApiError(429, 'too_many', 'Slow down.'), true],
  [new ApiError(413, 'too_large', 'Too large.'), false],
])('%s can be tried again: %s', async (error, canRetry) => {
  // This road tells of no dto, so giving up after the 413 asks nothing of the server.
  const key = startUpload(film, vi.fn<Road>().mockRejectedValue(error));
  await vi.waitFor(() =>
    expect(getUpload(key)).toMatchObject({ state: 'failed', error: error.message, canRetry }),
  );
});

test('what ends for good is given up at the server, so that no reader waits for it', async () => {
  const asked: string[] = [];
  vi.stubGlobal('fetch', async (path: string, { method = '' }: RequestInit) => {
    asked.push(`${method} ${path}`);
    return new Response(null, { status: 204 });
  });
  const refused = startUpload(film, async (tell) => {
    tell({ dto });
    throw new ApiError(413, 'too_large', 'Too large.');
  });
  await vi.waitFor(() => expect(getUpload(refused)?.state).toBe('failed'));
  expect(asked).toEqual(['DELETE /api/v1/file-arrivals/film']);
  cancelUpload(refused);

  startUpload(film, async (tell) => {
    tell({ dto: { ...dto, id: 'second' } });
    return new Promise(() => {});
  });
  // Cancelling the failed upload gave up its dto once more, so the list is emptied before the page
  // leaves.
  asked.length = 0;
  // `persisted` means that the browser keeps the page, so its uploads may go on.
  const leave = (persisted: boolean) => dispatchEvent(Object.assign(new Event('pagehide'), { persisted }));
  leave(true);
  expect(asked).toEqual([]);
  leave(false);
  expect(asked).toContain('DELETE /api/v1/file-arrivals/second');
  vi.unstubAllGlobals();
});
