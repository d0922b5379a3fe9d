/** Ties the voice notes on the page together: one plays at a time, and the next one that nobody has heard follows. */

import { keepOnDevice, PERSONAL, readFromDevice } from '#web/foundation/device/device-storage.ts';
import { keptTexts } from '#web/foundation/device/kept-json.ts';
import { createStore, useStore } from '#web/foundation/store.ts';
import type { VoiceNoteOwner } from './voice-note-owner.ts';

/** One player. A note that shows in a conversation and in its thread has two. */
export type VoiceNote = {
  fileId: string;
  owner: VoiceNoteOwner | null;
  /** Where it stands on the page. */
  place: () => Element | null;
  play: () => void;
  pause: () => void;
  stop: () => void;
  setSpeed: (speed: number) => void;
};

type NowPlaying = {
  note: VoiceNote;
  author: string;
  isPlaying: boolean;
  /** Both in seconds. */
  time: number;
  duration: number;
};

const SPEEDS = [1, 1.5, 2] as const;
const HEARD = `${PERSONAL}voice-heard`;
const MOST_HEARD = 2000;

const notes = new Set<VoiceNote>();
const nowPlaying = createStore<NowPlaying | null>(null);
const speed = createStore<number>(SPEEDS[0]);
const heard = createStore<ReadonlySet<string>>(new Set(keptTexts(readFromDevice(HEARD))));

export const voiceNoteRegistry = {
  /** Returns what takes it away again. */
  register: (note: VoiceNote) => {
    notes.add(note);
    return () => void notes.delete(note);
  },
  /** For a call, for instance. */
  pauseAll: () => {
    for (const note of notes) note.pause();
  },
  pauseOthers: (playing: VoiceNote) => {
    for (const note of notes) if (note !== playing) note.pause();
  },
  /** The next one of the conversation that the person has not heard, in the order of the messages. */
  nextUnheard: ({ owner, place }: VoiceNote): VoiceNote | undefined => {
    if (!owner) return undefined;
    const isLater = (other: VoiceNote) =>
      other.owner !== null &&
      (other.owner.seq > owner.seq || (other.owner.seq === owner.seq && follows(other.place(), place())));
    return [...notes]
      .filter(
        (other) =>
          other.owner?.conversationId === owner.conversationId &&
          !other.owner.mine &&
          !heard.get().has(other.fileId) &&
          isLater(other),
      )
      .toSorted((one, other) => {
        const bySeq = (one.owner?.seq ?? 0) - (other.owner?.seq ?? 0);
        return bySeq || (follows(one.place(), other.place()) ? 1 : -1);
      })[0];
  },
  nowPlaying,
  speed,
  /** The next one, for all notes. */
  changeSpeed: () => {
    speed.set((now) => SPEEDS[(SPEEDS.indexOf(now as 1) + 1) % SPEEDS.length] ?? SPEEDS[0]);
    for (const note of notes) note.setSpeed(speed.get());
  },
  markHeard: (fileId: string) => {
    if (heard.get().has(fileId)) return;
    heard.set((before) => new Set([...before, fileId].slice(-MOST_HEARD)));
    keepOnDevice(HEARD, JSON.stringify([...heard.get()]));
  },
};

export const useIsHeard = (fileId: string): boolean => useStore(heard).has(fileId);
export const useVoiceSpeed = (): number => useStore(speed);

/** Whether the first one stands after the second one on the page. */
const follows = (one: Element | null, other: Element | null): boolean =>
  one !== null &&
  other !== null &&
  (other.compareDocumentPosition(one) & Node.DOCUMENT_POSITION_FOLLOWING) !== 0;
