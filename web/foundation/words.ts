/** Every word that pages show, in the person's language. */
import {
  isLanguage,
  LANGUAGE_NAMES,
  LANGUAGES,
  type Language,
  languageFromTags,
  writingDirection,
} from '#shared/languages.ts';
import { type LiteralText, lookUp, type Word, type WordTable, type WordValues } from '#shared/words.ts';
import { keepOnDevice, readFromDevice } from './device/device-storage.ts';
import { createStore, useStore } from './store.ts';

const NO_WORDS: WordTable = {};

const catalogues = import.meta.glob<WordTable>(['../words/*.json', '!../words/en.json'], {
  import: 'default',
});

/**
 * Fetches the catalogue of a language. English needs none, since its sentences are the keys; a language whose
 * catalogue is not written yet shows them too, with its own writing direction, dates and numbers.
 */
export const WORD_LOADERS = Object.fromEntries(
  LANGUAGES.map((code) => [`./${code}.json`, catalogues[`../words/${code}.json`] ?? (async () => NO_WORDS)]),
) as Record<`./${Language}.json`, () => Promise<WordTable>>;

let words = NO_WORDS;
let isFromTheRight = false;
const languageInUse = createStore<Language>('en');

/** The text of an English sentence in the language in use. */
export function translate<const Text extends string>(
  key: LiteralText<Text> | Word,
  values?: WordValues,
): string {
  const text = lookUp(words, key, values);
  const isEnglish = isFromTheRight && !Object.hasOwn(words, key) && /\W/.test(text);
  // Marked as a text of its own direction, or its full stop would stand before it.
  return isEnglish ? `\u2066${text}\u2069` : text;
}

export const currentLanguage = languageInUse.get;

/** For the top of the page, whose screens are made anew (`key`) when the language changes. */
export const useLanguage = (): Language => useStore(languageInUse);

export const deviceLanguage = (): Language => languageFromTags(navigator.languages);

let asked = 0;
let shown = 0;

/**
 * Shows the page in a language, or in the device's own (null), as soon as its words are there. When they do not
 * come it fails and the language in use stays.
 */
export async function setLanguage(choice: Language | null): Promise<void> {
  const language = choice ?? deviceLanguage();
  const turn = ++asked;
  const loaded = await WORD_LOADERS[`./${language}.json`]();
  // A language chosen later is already there.
  if (turn < shown) return;
  shown = turn;
  words = loaded;
  isFromTheRight = writingDirection(language) === 'rtl';
  document.documentElement.lang = language;
  document.documentElement.dir = writingDirection(language);
  keepOnDevice(REMEMBERED, choice);
  languageInUse.set(language);
}

const REMEMBERED = 'varno.language';

/** What this device showed last, until the account tells the person's own choice. */
export function startLanguage(): Language | null {
  const code = readFromDevice(REMEMBERED);
  return isLanguage(code) ? code : null;
}

/** A language's name in the language in use. */
export function languageName(code: string): string {
  const inUse = currentLanguage();
  if (isLanguage(code)) {
    if (code === inUse) return LANGUAGE_NAMES[code].own;
    if (inUse === 'en') return LANGUAGE_NAMES[code].english;
  }
  return new Intl.DisplayNames([inUse], { type: 'language' }).of(code) ?? code;
}
