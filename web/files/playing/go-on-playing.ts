import { untilNextTry } from '#web/foundation/next-try.ts';

/** About two minutes. */
const MOST_TRIES = 8;

/**
 * A film whose line broke, or whose server starts anew, is loaded again and goes on where it was. Returns whether that is under
 * way: an error of the film is none for the person then.
 */
export function goOnPlaying(film: HTMLVideoElement, signal: AbortSignal): () => boolean {
  let tries = 0;
  let before = { place: 0, speed: 1 };
  /** An error stops it too, and is no wish of the person. */
  let isWanted = false;

  async function loadAgain() {
    await untilNextTry(tries - 1, { signal });
    if (signal.aborted) return;
    film.load();
    film.currentTime = before.place;
    film.playbackRate = before.speed;
    if (isWanted) film.play().catch(() => {});
  }
  film.addEventListener(
    'error',
    () => {
      // A server that is not back yet looks like a film that cannot be played.
      if (tries === 0 && film.error?.code !== MediaError.MEDIA_ERR_NETWORK) return;
      if (tries === 0) before = { place: film.currentTime, speed: film.playbackRate };
      tries += 1;
      if (tries <= MOST_TRIES) void loadAgain();
    },
    { signal },
  );
  film.addEventListener('play', () => (isWanted = true), { signal });
  film.addEventListener('pause', () => (isWanted &&= film.error !== null), { signal });
  film.addEventListener('canplay', () => (tries = 0), { signal });
  return () => tries > 0 && tries <= MOST_TRIES;
}
