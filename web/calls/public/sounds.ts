/** Plays what the others say, in elements that nobody sees. */
import type { RoomPerson } from './media-room.ts';

export type Sounds = {
  /** Plays what is there now, and nothing else. */
  follow: (people: readonly RoomPerson[]) => void;
  canPlay: () => boolean;
  /** After the person has touched the page. */
  start: () => Promise<void>;
  close: () => void;
};

/**
 * Keeps one audio element for each track, keyed by the track object. When somebody's track is
 * replaced, the old element is stopped and a new one made, while unchanged tracks play on without
 * a break.
 */
export function createSounds(onBlocked: (isBlocked: boolean) => void): Sounds {
  const playing = new Map<MediaStreamTrack, HTMLAudioElement>();
  let isBlocked = false;
  const noteBlocked = (now: boolean) => {
    if (now === isBlocked) return;
    isBlocked = now;
    onBlocked(now);
  };

  async function play(sound: HTMLAudioElement): Promise<void> {
    try {
      await sound.play();
    } catch (error) {
      // Browsers refuse sound with this error before the person has touched the page. Other
      // errors, such as a play interrupted by removal, do not count as blocked.
      if ((error as Error).name === 'NotAllowedError') noteBlocked(true);
    }
  }
  const stop = (track: MediaStreamTrack, sound: HTMLAudioElement) => {
    sound.srcObject = null;
    sound.remove();
    playing.delete(track);
  };

  return {
    follow: (people) => {
      // One's own tracks are left out, or people would hear themselves.
      const tracks = new Set(
        people.flatMap(({ isLocal, tracks: { microphone, announcement } }) =>
          isLocal ? [] : [microphone?.media, announcement?.media].filter((track) => track != null),
        ),
      );
      for (const [track, sound] of playing) if (!tracks.has(track)) stop(track, sound);
      for (const track of tracks) {
        if (playing.has(track)) continue;
        const sound = new Audio();
        sound.srcObject = new MediaStream([track]);
        sound.hidden = true;
        document.body.append(sound);
        playing.set(track, sound);
        void play(sound);
      }
    },
    canPlay: () => !isBlocked,
    start: async () => {
      // Cleared before playing: if the browser refuses again, `play` sets it back and `onBlocked`
      // is told once more.
      noteBlocked(false);
      await Promise.all([...playing.values()].map(play));
    },
    close: () => {
      for (const [track, sound] of playing) stop(track, sound);
    },
  };
}
