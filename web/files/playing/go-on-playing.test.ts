/*
 * Drives goOnPlaying with a real video element whose error, load and play are replaced, and with
 * fake timers in place of the waits between tries. The first test breaks the line, fails once more
 * and then recovers; the second begins with an error that is not of the network.
 */
import { expect, test, vi } from 'vitest';
import { goOnPlaying } from './go-on-playing.ts';

const NETWORK = 2;
const UNKNOWN_KIND = 4;
vi.stubGlobal('MediaError', { MEDIA_ERR_NETWORK: NETWORK });

function film() {
  const video = document.createElement('video');
  const [load, play] = [vi.fn(), vi.fn(async () => {})];
  let code: number | null = null;
  Object.defineProperty(video, 'error', { get: () => code && { code } });
  Object.assign(video, { load, play });
  const tell = (event: string) => video.dispatchEvent(new Event(event));
  // The code is set before both events: the pause handler must find an error, or it would take the
  // pause for a wish and not play again.
  const fail = (error: number) => {
    code = error;
    tell('error');
    tell('pause');
  };
  return { video, load, play, tell, fail };
}

test('a film goes on where it was once its server is back', async () => {
  vi.useFakeTimers();
  const { video, load, play, tell, fail } = film();
  const goesOn = goOnPlaying(video, new AbortController().signal);
  tell('play');
  video.currentTime = 28;
  fail(NETWORK);
  expect(goesOn()).toBe(true);
  await vi.advanceTimersByTimeAsync(1000);
  expect(load).toHaveBeenCalledOnce();
  // A page that says so is no film.
  video.currentTime = 0;
  // One try is already counted, so this kind of error leads to another, and the place remembered
  // at the first error stays 28.
  fail(UNKNOWN_KIND);
  await vi.advanceTimersByTimeAsync(2000);
  expect([load.mock.calls.length, play.mock.calls.length, video.currentTime]).toEqual([2, 2, 28]);
  tell('canplay');
  expect(goesOn()).toBe(false);
  vi.useRealTimers();
});

test('a film that cannot be played is not loaded again', () => {
  const { video, fail } = film();
  const goesOn = goOnPlaying(video, new AbortController().signal);
  fail(UNKNOWN_KIND);
  expect(goesOn()).toBe(false);
});
