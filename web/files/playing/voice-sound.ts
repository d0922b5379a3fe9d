/** The sound behind one player of a voice note. It is made when somebody first plays it or looks for a place in it. */
import type { FileInfo } from '#shared/records/files.ts';
import { nativeHost } from '#web/foundation/host.ts';
import { createStore, type Store } from '#web/foundation/store.ts';
import { clamp } from '../numbers.ts';
import { fileUrl } from '../public/file-addresses.ts';
import { keptExtension, playedEnough } from '../public/kept-media.ts';
import type { VoiceNoteOwner } from '../public/voice-note-owner.ts';
import { type VoiceNote, voiceNoteRegistry } from '../public/voice-note-registry.ts';
import { cachedWaveform, cacheWaveform, decodeWaveform, FLAT, WAVE_BARS } from './waveform.ts';

type SoundState = {
  isLoading: boolean;
  isPlaying: boolean;
  /** Somebody is in the middle of it. */
  hasStarted: boolean;
  /** Both in seconds; 0 while the length is not known. */
  position: number;
  length: number;
  bars: readonly number[];
};

export type VoiceSound = {
  state: Store<SoundState>;
  note: VoiceNote;
  seek: (seconds: number) => Promise<void>;
  /** To a part of the whole, from 0 to 1. */
  seekPart: (part: number) => Promise<void>;
  /** Its player is on the page. Returns what ends the sound when the player goes. */
  attach: (player: Element) => () => void;
};

/**
 * Above this size (5 MiB) the file is not downloaded a second time just to draw its bars.
 */
const WAVE_MAX_BYTES = 5 * 1024 * 1024;

export function createVoiceSound(
  file: FileInfo,
  owner: VoiceNoteOwner | null,
  onFailure: () => void,
): VoiceSound {
  const address = fileUrl(file, true);
  // A wave kept on the device gives the bars at once, and the length too if the file's record has
  // none: 12500 ms there becomes 12.5 seconds and wins over the kept value.
  const wave = cachedWaveform(file.id);
  const state = createStore<SoundState>({
    isLoading: false,
    isPlaying: false,
    hasStarted: false,
    position: 0,
    length: file.play?.durationMs ? file.play.durationMs / 1000 : (wave?.seconds ?? 0),
    bars: wave?.bars ?? FLAT,
  });
  const tell = (news: Partial<SoundState>) => state.set((old) => ({ ...old, ...news }));
  // `making` is set as soon as loading begins, `sound` only when the element exists. The failure
  // handling below tells the cases apart by these two.
  let making: Promise<HTMLAudioElement> | undefined;
  let sound: HTMLAudioElement | undefined;
  // True means there is nothing to fetch: the kept wave has the current number of bars, or the
  // file is too large. A kept wave with another number of bars is shown until a new one replaces
  // it.
  let hasWave = wave?.bars.length === WAVE_BARS || file.size > WAVE_MAX_BYTES;
  let isKept = false;
  let place: Element | null = null;

  /** The page's record of what plays, when it is this note or becomes it. */
  function tellAll(begins = false): void {
    const { nowPlaying } = voiceNoteRegistry;
    // Pause events arrive late. Without this check, a note that was just paused for another one
    // would write itself over the note that now plays.
    if (!begins && nowPlaying.get()?.note !== note) return;
    const { isPlaying, position, length } = state.get();
    nowPlaying.set({ note, author: owner?.author ?? file.name, isPlaying, time: position, duration: length });
  }
  function forget(): void {
    voiceNoteRegistry.nowPlaying.set((now) => (now?.note === note ? null : now));
  }

  async function make(): Promise<HTMLAudioElement> {
    tell({ isLoading: true });
    // Under a native host the address first goes through the host's own lookup, mediaUrl before
    // localUrl; elsewhere it is used as it is.
    const find = nativeHost?.mediaUrl ?? nativeHost?.localUrl;
    const made = new Audio(find ? await find(address) : address);
    made.preload = 'metadata';
    // After a failure it goes on where it was.
    made.currentTime = state.get().position;
    made.preservesPitch = true;
    made.playbackRate = voiceNoteRegistry.speed.get();
    made.addEventListener('timeupdate', () => {
      // The store comes first, because tellAll copies the position from it.
      tell({ position: made.currentTime });
      tellAll();
      keepIfPlayed(made);
    });
    made.addEventListener('durationchange', () => {
      // An element may report NaN or Infinity while it does not know its length; the length known
      // so far then stays.
      if (Number.isFinite(made.duration) && made.duration > 0) tell({ length: made.duration });
    });
    made.addEventListener('play', () => {
      tell({ isPlaying: true });
      void fetchWave();
    });
    made.addEventListener('pause', () => {
      tell({ isPlaying: false });
      tellAll();
    });
    // An element that has been let go is no longer `sound`, so its late errors are ignored.
    made.addEventListener('error', () => sound === made && fail());
    made.addEventListener('ended', () => end(made));
    sound = made;
    tell({ isLoading: false });
    return made;
  }

  /** The next press loads it anew. */
  function fail(): void {
    sound = undefined;
    making = undefined;
    tell({ isLoading: false, isPlaying: false });
    forget();
    onFailure();
  }

  // A play and a seek that come while the sound loads wait for the same promise, so only one
  // element is made. After fail() or a detach, `making` is empty and the next call starts again.
  const need = () => {
    making ??= make();
    return making;
  };

  function keepIfPlayed(made: HTMLAudioElement): void {
    const extension = keptExtension(file.kind, false);
    // timeupdate comes several times a second, so `isKept` is set before the request and one sound
    // asks the host once, even if that request fails.
    if (isKept || !extension || !playedEnough(made.currentTime, made.duration, made.ended)) return;
    isKept = true;
    nativeHost?.keepMedia(address, extension).catch(() => {});
  }

  function end(made: HTMLAudioElement): void {
    // Must come before the rewind, which resets the currentTime and ended values this check reads.
    keepIfPlayed(made);
    made.currentTime = 0;
    tell({ position: 0, hasStarted: false, isPlaying: false });
    forget();
    // This note has left the page's record by now, so the next unheard one can take its place and
    // be scrolled into view.
    const next = voiceNoteRegistry.nextUnheard(note);
    next?.play();
    next?.place()?.scrollIntoView({ block: 'nearest', behavior: 'smooth' });
  }

  async function fetchWave(): Promise<void> {
    if (hasWave) return;
    // Set before the first await, so that pausing and playing again during the download does not
    // start a second one.
    hasWave = true;
    const answer = await fetch(address, { credentials: 'same-origin' }).catch(() => null);
    const decoded = answer?.ok && (await decodeWaveform(await answer.arrayBuffer()));
    if (!decoded) return;
    // A length already known wins; the decoded one only fills in for 0.
    tell({ bars: decoded.bars, length: state.get().length || decoded.seconds });
    cacheWaveform(file.id, decoded);
  }

  async function play(): Promise<void> {
    try {
      const made = await need();
      voiceNoteRegistry.pauseOthers(note);
      // Read again, because setSpeed does not reach a sound that is still being made.
      made.playbackRate = voiceNoteRegistry.speed.get();
      await made.play();
    } catch (error) {
      // A browser that refuses to start has told the person why, and a pause may come before the start.
      const isRefused =
        error instanceof DOMException && ['NotAllowedError', 'AbortError'].includes(error.name);
      // An error event runs fail() first and empties `making`, so the person is told once and not
      // a second time when play() rejects.
      if (!isRefused && making) fail();
      return;
    }
    tell({ hasStarted: true });
    // Only reached once playback has really begun; a refused start leaves the note unheard.
    voiceNoteRegistry.markHeard(file.id);
    tellAll(true);
  }

  async function seekWith(find: (length: number) => number): Promise<void> {
    try {
      const made = await need();
      // At readyState 0 the element knows no length yet, so a part of the whole could not be
      // turned into seconds. An error ends the wait and leads to the catch, where only a failure
      // to make the element is still to be reported.
      if (made.readyState === 0) {
        await new Promise((resolve, reject) => {
          made.addEventListener('loadedmetadata', resolve, { once: true });
          made.addEventListener('error', reject, { once: true });
        });
      }
      // Read after the wait, so it can hold the element's own length. For 60 seconds, part 0.5
      // gives 30 and part 1 gives 59.95 instead of 60. With no known length there is no upper
      // limit.
      const { length } = state.get();
      // Just before the end, or it would be over.
      const position = clamp(find(length), 0, length > 0 ? length - 0.05 : Number.POSITIVE_INFINITY);
      made.currentTime = position;
      tell({ position, hasStarted: true });
      tellAll();
    } catch {
      // One of the sound itself has been told.
      if (making && !sound) fail();
    }
  }

  // The handle the registry and the page use for this note. Its functions do not rely on `this`,
  // so the player can pass play and pause straight to a button.
  const note: VoiceNote = {
    fileId: file.id,
    owner,
    place: () => place,
    play: () => void play(),
    pause: () => sound?.pause(),
    // Unlike pause, this gives up the place in the note and leaves the page's record, but the
    // loaded element stays for the next play.
    stop: () => {
      sound?.pause();
      if (sound) sound.currentTime = 0;
      tell({ position: 0, hasStarted: false });
      forget();
    },
    setSpeed: (speed) => {
      if (sound) sound.playbackRate = speed;
    },
  };
  return {
    state,
    note,
    seek: (seconds) => seekWith(() => seconds),
    seekPart: (part) => seekWith((length) => part * length),
    attach: (player) => {
      place = player;
      const unregister = voiceNoteRegistry.register(note);
      return () => {
        unregister();
        // Both variables are emptied before the pause, so the old element no longer counts as
        // current and a later play builds a new one. Removing `src` detaches it from its media.
        const gone = sound;
        sound = undefined;
        making = undefined;
        gone?.pause();
        gone?.removeAttribute('src');
        forget();
      };
    },
  };
}
