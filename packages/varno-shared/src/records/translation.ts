import type { Language } from '../languages.ts';

/** GET /translations/status */
export type TranslationStatus = { available: boolean };

/** What people can have translated: a message of team chat, or a customer's e-mail. */
export type TranslatableKind = 'chat' | 'email';

/** One of what POST /translations answers. */
export type Translation = {
  kind: TranslatableKind;
  id: string;
  /**
   * `left_alone`: there is nothing to translate in it. `waiting`: the translator is still at it, ask again. `failed`: the
   * translator did not answer.
   */
  state: 'translated' | 'left_alone' | 'waiting' | 'failed';
  text: string | null;
  /** The language in which it was written, as the translator names it. */
  from: Language | (string & {}) | null;
  /** Whether its numbers are those that were written; absent where there are none. */
  numbers?: 'ok' | 'mismatch';
};

/** POST /translations/draft */
export type TranslatedDraft = { text: string; numbers: 'none' | 'ok' | 'mismatch' };
