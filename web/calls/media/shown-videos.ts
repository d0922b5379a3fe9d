/** The elements in which a call's pictures show. Each picture comes as large as the largest of them, and not at all without one. */
import type { MediaRoom, RoomPerson, Size } from '../public/media-room.ts';
import { type RemoteVideoMode, wantsHighLayer } from './video-quality.ts';

type Picture = 'camera' | 'screen';
type Shown = { identity: string; source: Picture; element: HTMLVideoElement };

/**
 * Keeps an element that is paused again right after each start from being played in an endless
 * loop.
 */
const MOST_REPLAYS = 3;
const REPLAYS_ANEW_MS = 10_000;
/** What a warm phone gets. */
const SMALL: Size = { width: 320, height: 180 };
const FULL: Size = { width: 1920, height: 1080 };

export type ShownVideos = ReturnType<typeof createShownVideos>;

export function createShownVideos(
  room: Pick<MediaRoom, 'watch'>,
  { phone, density }: { phone: boolean; density: number },
) {
  const videos = new Set<Shown>();
  let mode: RemoteVideoMode = 'any';

  // The order matters: a hidden element wants nothing in any mode, and the modes go before the
  // size but hold for cameras only, so a shared screen stays as it is. At density 2, an element of
  // 300 by 200 asks for 600 by 400.
  const wantedSize = ({ source, element }: Shown): Size | null => {
    const { clientWidth: width, clientHeight: height } = element;
    if (width === 0 || height === 0) return null;
    if (source === 'camera' && mode === 'paused') return null;
    if (source === 'camera' && mode === 'low') return SMALL;
    if (wantsHighLayer(phone, width, height)) return FULL;
    return { width: Math.round(width * density), height: Math.round(height * density) };
  };
  // Largest means by area: 640 by 360 (230,400) wins over 320 by 640 (204,800). When no element
  // wants a size, null is passed on and the picture is not asked for.
  const watch = ({ identity, source }: Pick<Shown, 'identity' | 'source'>) => {
    const sizes = [...videos]
      .filter((video) => video.identity === identity && video.source === source)
      .flatMap((video) => wantedSize(video) ?? []);
    const largest = sizes.toSorted((one, other) => other.width * other.height - one.width * one.height)[0];
    room.watch(identity, source, largest ?? null);
  };

  return {
    /** Returns what takes it away again. */
    show: (person: RoomPerson, source: Picture, element: HTMLVideoElement): (() => void) => {
      const media = person.tracks[source]?.media;
      if (!media) return () => {};
      const video = { identity: person.identity, source, element };
      element.srcObject = new MediaStream([media]);
      const stopReplaying = keepPlaying(element);
      videos.add(video);
      // The observer also reports once when it starts on an element that has a size, which makes
      // the first request.
      const resizes = new ResizeObserver(() => watch(video));
      if (!person.isLocal) resizes.observe(element);
      return () => {
        stopReplaying();
        resizes.disconnect();
        // Has to be deleted before `watch`, so that only the remaining elements count.
        videos.delete(video);
        if (!person.isLocal) watch(video);
        element.srcObject = null;
      };
    },
    // An element that is out of the document, has no size or is paused by the mode does not count
    // as shown.
    isShown: (identity: string, source: Picture): boolean =>
      [...videos].some(
        (video) =>
          video.identity === identity &&
          video.source === source &&
          video.element.isConnected &&
          wantedSize(video) !== null,
      ),
    /** Answers whether anything changes. */
    setMode: (next: RemoteVideoMode): boolean => {
      if (next === mode) return false;
      mode = next;
      // Elements keep their size when the mode changes, so no observer would ask anew.
      for (const video of videos) watch(video);
      return true;
    },
    mode: () => mode,
    /** Those that the browser stopped while nobody looked. */
    replay: () => {
      for (const { element } of videos) if (element.paused) element.play().catch(() => {});
    },
  };
}

/** Browsers pause videos for reasons of their own. */
function keepPlaying(element: HTMLVideoElement): () => void {
  let replays = 0;
  let playedAt = 0;
  const play = async () => {
    try {
      await element.play();
      playedAt = Date.now();
    } catch {
      // The next event tries again.
    }
  };
  const playAgain = () => {
    const isSeen =
      element.isConnected &&
      document.visibilityState === 'visible' &&
      document.pictureInPictureElement !== element;
    // Nothing is played again in a hidden page or while the element is in picture-in-picture,
    // where a pause may well be the person's own wish.
    if (!element.paused || !isSeen) return;
    // The count starts over once the last successful start is ten seconds old, so pauses far apart
    // do not use up the three replays.
    if (Date.now() - playedAt >= REPLAYS_ANEW_MS) replays = 0;
    if (replays >= MOST_REPLAYS) return;
    replays += 1;
    void play();
  };
  const events = ['loadedmetadata', 'pause', 'stalled'] as const;
  for (const event of events) element.addEventListener(event, playAgain);
  void play();
  return () => {
    for (const event of events) element.removeEventListener(event, playAgain);
  };
}
