import { type Word, wordKey } from '../words.ts';

/** Recordings of one person: the length of each, how many in ten minutes, and minutes a day. */
export const TRANSCRIBE_LIMITS = { seconds: 120, perTenMinutes: 30, minutesPerDay: 60 } as const;

/** Words on the team's list and on a person's own, how many of them may have a sound spelling, and their length. */
export const CUSTOM_WORD_LIMITS = {
  team: 500,
  mine: 100,
  chars: 60,
  teamSounds: 150,
  mineSounds: 50,
} as const;

export const POLISH_TONES = ['as_said', 'friendly', 'professional', 'firm'] as const;
export type PolishTone = (typeof POLISH_TONES)[number];

export const POLISH_TONE_LABELS: Record<PolishTone, Word> = {
  as_said: wordKey('As I said it'),
  friendly: wordKey('Friendly'),
  professional: wordKey('Professional'),
  firm: wordKey('Firm'),
};

export const POLISH_KINDS = [
  'none',
  'collection',
  'reminder',
  'follow_up',
  'thank_you',
  'birthday',
  'urgent',
] as const;
export type PolishKind = (typeof POLISH_KINDS)[number];

export const POLISH_KIND_LABELS: Record<PolishKind, Word> = {
  none: wordKey('Any message'),
  collection: wordKey('Collection (payment owed)'),
  reminder: wordKey('Reminder'),
  follow_up: wordKey('Follow-up'),
  thank_you: wordKey('Thank you'),
  birthday: wordKey('Birthday'),
  urgent: wordKey('Urgent'),
};

/** The longest text that is polished at a time. */
export const POLISH_MAX_CHARS = 8000;
