/**
 * Every word that pages show, in the person's language: `translate('Save')`. Tables of labels hold `wordKey('Save')`. Both take
 * literal texts only, or the translators would never see them.
 *
 * - What stays English in every language, such as names of themes, is marked `inEnglish('…')`.
 * - What the server says goes through `translateSaid`; messages of request rules are shown as they are. Pages tell answers apart by
 *   their codes, never by their words.
 * - A text about a number is two texts: `n === 1 ? translate('1 ticket') : translate('{n} tickets', { n })`.
 * - Parts of a line are joined by `withDots` and `withCommas`, not in a template: other languages have other marks.
 * - Where one text means two things, the second has a key of its own: `translate('Open|channel')` reads "Open".
 * - File names and words that leave the page go through `unmarked`.
 */
import {
  isLanguage,
  LANGUAGE_NAMES,
  LANGUAGES,
  type Language,
  languageFromTags,
  writingDirection,
} from '#shared/languages.ts';
import {
  type LiteralText,
  labelWithin,
  lookUp,
  SIGNED_WORD,
  type Word,
  type WordTable,
  type WordValues,
} from '#shared/words.ts';
import { keepOnDevice, readFromDevice } from './device/device-storage.ts';
import { sentencesOf } from './sentences.ts';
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
let sentenceLike = sentencesOf(words);
let isFromTheRight = false;
/** Puts nouns right for the numbers before them, where a language asks for it. */
let withNouns = (text: string, _values: WordValues): string => text;
const languageInUse = createStore<Language>('en');

/**
 * The text of an English sentence in the language in use. On pages from right to left each value keeps to itself, or
 * "+44 20 7946 0018" would be read backwards; in file names and in what people send, `unmarked` takes the marks out.
 */
export const translate = <const Text extends string>(
  key: LiteralText<Text> | Word,
  values?: WordValues,
): string => noted(textOf(key, values), key, values);

/**
 * The text of a sentence that the server wrote. It comes in English with its values filled in, and `npm run words` finds
 * it in the server's source. What no catalogue has, such as people's own words, stays as it came.
 */
export function translateSaid(said: string): string {
  const { key, values } = Object.hasOwn(words, said) ? { key: said } : (sentenceLike(said) ?? {});
  return key === undefined ? noted(apart(said), said) : noted(textOf(key, values), key, values);
}

/** The same for several sentences, each on a line of its own. */
export const translateLines = (said: string): string =>
  said
    .split('\n')
    .map((line) => line && translateSaid(line))
    .join('\n');

/** The English of a text of ours that somebody typed in the language in use; nothing for words of their own. */
export function englishOf(said: string): string | undefined {
  const { compare } = new Intl.Collator(undefined, { sensitivity: 'accent', ignorePunctuation: true });
  const plain = unmarked(said).trim();
  const [key] = Object.entries(words).find(([, text]) => compare(text, plain) === 0) ?? [];
  return key === undefined ? undefined : lookUp(NO_WORDS, key);
}

/** The same in two pieces, for a value that a screen sets between them, such as a name in bold. */
export function translateAround<const Text extends string>(
  key: LiteralText<Text> | Word,
  name: string,
  values?: WordValues,
): [before: string, after: string] {
  const around = { ...values, [name]: GAP };
  const [before = '', after = ''] = textOf(key, around).split(GAP);
  return [
    noted(before.replace(/\u2068$/, ''), key, around, 0),
    noted(after.replace(/^\u2069/, ''), key, around, 1),
  ];
}

/** No text holds it. */
const GAP = '\0';

/**
 * Sees each text on its way to the screen, and may mark it. Browser tests alone set it, to look at every screen in
 * every language (`tests/support/every-language/`). `piece`: which one of `translateAround`.
 */
export type NoteText = (text: string, key: string, values?: WordValues, piece?: 0 | 1) => string;

const noted: NoteText = (globalThis as { varnoNoteText?: NoteText }).varnoNoteText ?? ((text) => text);

function textOf(key: string, values: WordValues | undefined): string {
  if (!isFromTheRight) return lookUp(words, key, values);
  const inOrder = lookUp(words, key).replace(SIGNED_WORD, (word) => apart(word));
  const written = values ? withNouns(inOrder, values) : inOrder;
  const text = written.replace(/[#@/]?\{(\w+)\}/g, (place, name: string) => {
    const value = values && Object.hasOwn(values, name) ? values[name] : undefined;
    if (value === undefined) return place;
    const filled = place.replace(`{${name}}`, () => String(value));
    return typeof value === 'number' ? filled : apart(filled);
  });
  return Object.hasOwn(words, key) ? text : asEnglish(text);
}

/** For what stays English on pages from right to left, where its full stop would stand before it. */
export const asEnglish = (text: string): string =>
  isFromTheRight && /\W/.test(text) ? `\u2066${text}\u2069` : text;

/**
 * Keeps its own direction and order, whatever stands beside it on pages from right to left. What was put together
 * here of such parts runs from right to left itself, although it may hold nothing but names and commas.
 */
function apart(text: string): string {
  if (!isFromTheRight || text === '') return text;
  return `${/\u2069/.test(text) ? '\u2067' : '\u2068'}${text}\u2069`;
}

/** An English message beside texts of ours: its full stop would stand before it. */
export const inOwnOrder = (text: string): string => (/[\u0590-\u08ff]/.test(text) ? text : asEnglish(text));

/** Without the marks that keep values in their order: for file names, and for words that leave the page. */
export const unmarked = (text: string): string => text.replaceAll(/[\u2066-\u2069]/g, '');

type Parts = readonly (string | number | false | null | undefined)[];

/** "Ann, Ben": those of the parts that are there, with the language's own comma. */
export const withCommas = (parts: Parts): string => joined(parts, translate(', '));

/** "Ann · 5 min ago" */
export const withDots = (parts: Parts): string => joined(parts, ' · ');

const joined = (parts: Parts, mark: string): string =>
  parts
    .filter((part) => part || part === 0)
    .map((part) => (typeof part === 'string' ? apart(part) : part))
    .join(mark);

export const withinSentence = (label: string): string => labelWithin(label, currentLanguage());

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
  const [loaded, nouns] = await Promise.all([
    WORD_LOADERS[`./${language}.json`](),
    language === 'ar' ? import('./arabic-nouns.ts') : undefined,
  ]);
  // A language chosen later is already there.
  if (turn < shown) return;
  shown = turn;
  words = loaded;
  sentenceLike = sentencesOf(words);
  withNouns = nouns?.withCountedNouns ?? ((text) => text);
  isFromTheRight = writingDirection(language) === 'rtl';
  document.documentElement.lang = language;
  document.documentElement.dir = writingDirection(language);
  keepOnDevice(REMEMBERED, choice);
  languageInUse.set(language);
}

/** Changes with every language that is asked for. */
export const languageTurn = (): number => asked;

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
