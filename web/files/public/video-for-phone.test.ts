/*
 * Checks how a video is cut into pieces and reported, how a silent phone is given up, and which
 * file ending a video gets. The watchdog runs on fake timers, so its waits pass at once.
 */
import { afterEach, expect, test, vi } from 'vitest';
import { CancelledError, sendVideoInPieces, videoExtension, videoStallWatchdog } from './video-for-phone.ts';

// Runs after a failed test too, so fake timers never leak into the next one.
afterEach(() => void vi.useRealTimers());

test('a video goes over piece by piece, until nobody wants it', async () => {
  const taken: [string, boolean][] = [];
  const told: number[] = [];
  const sink = async (piece: string, isFirst: boolean) => void taken.push([atob(piece), isFirst]);
  const send = (text: string, signal?: AbortSignal) =>
    sendVideoInPieces(new Blob([text]), sink, {
      pieceSize: 3,
      signal,
      onProgress: (done) => told.push(done),
    });
  await send('1234567');
  expect(taken).toEqual([
    ['123', true],
    ['456', false],
    ['7', false],
  ]);
  // The last offset is 9 of 7 bytes, which is capped at 1.
  expect(told).toEqual([3 / 7, 6 / 7, 1]);
  // An empty file still sends one empty first piece and reports 1.
  await send('');
  expect([taken.at(-1), told.at(-1)]).toEqual([['', true], 1]);
  await expect(send('123', AbortSignal.abort())).rejects.toThrow(CancelledError);
});

test('a phone that tells nothing any more is given up', async () => {
  vi.useFakeTimers();
  const onStall = vi.fn();
  const { touch, done, stalled } = videoStallWatchdog(1000, onStall);
  vi.advanceTimersByTime(900);
  touch();
  // 1800 ms have gone by, but only 900 since the touch.
  vi.advanceTimersByTime(900);
  expect(onStall).not.toHaveBeenCalled();
  vi.advanceTimersByTime(100);
  await expect(stalled).rejects.toThrow('taking too long');

  const finished = videoStallWatchdog(1000, onStall);
  finished.done();
  finished.touch();
  vi.advanceTimersByTime(5000);
  // The one call is from the first watchdog: a touch after `done` starts no timer.
  expect(onStall).toHaveBeenCalledOnce();
  done();
});

test.each([
  ['IMG_1.MOV', '', 'mov'],
  ['film', 'video/mp4', 'mp4'],
  ['film', 'video/quicktime', 'mov'],
])('"%s" of type "%s" is called .%s', (name, type, ending) => {
  expect(videoExtension(name, type)).toBe(ending);
});
