/** Talking instead of typing. */
import type { PolishTone } from '../vocabulary/dictation.ts';

/** GET and PATCH /voice */
export type VoiceStatus = {
  /** This server can write down what people say. */
  available: boolean;
  /** The organization has switched it on. */
  enabled: boolean;
  enabledAt: string | null;
  /** The name of whoever did. */
  enabledBy: string | null;
};

/** What POST /voice/transcribe and /ketto-ai/voice answer, as `transcript`. */
export type Transcript = {
  text: string;
  seconds: number;
  /** `demo`: sample words, since no speech engine is set up. */
  engine: { model: string; demo: boolean };
};

/** POST /files/{id}/transcript */
export type NoteTranscript = { text: string; translated?: { text: string } };

export type VoiceWord = {
  id: string;
  /** As it should be written. */
  text: string;
  soundsLike: string | null;
};

/** The team's list or the person's own. */
export type VoiceWordScope = 'team' | 'mine';

/** GET /voice/words, and what every change of a word answers. */
export type VoiceWords = Record<VoiceWordScope, VoiceWord[]> & {
  /** How many words each list may hold, and how many of them with a sound. */
  limits: { team: number; teamSounds: number; mine: number; mineSounds: number };
  canManageTeam: boolean;
};

/** POST /voice/words */
export type AddedVoiceWord = VoiceWords & {
  /** `changed`: it was there, with another sound. */
  outcome: 'added' | 'changed' | 'already';
  /** In the person's other organizations: how many took it, and the names of those that did not. */
  elsewhere?: { done: number; skipped?: string };
};

/** POST /voice/words/starter: `added` words of the pack were not there yet. */
export type AddedWordPack = VoiceWords & { added: number };

/** GET and PUT /voice/polish */
export type PolishSettings = {
  available: boolean;
  /** What the person dictates is polished as soon as it is written down. */
  autoPolish: boolean;
  tone: PolishTone;
};
