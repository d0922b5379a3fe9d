/** Whole words in what people dictate: finding them, and putting the right ones in their place. */

/** Vowel signs of many scripts are marks: a word goes on with them. */
const IN_WORD = String.raw`[\p{L}\p{N}\p{M}]`;
const NOT_IN_WORD_AT_START = /^[^\p{L}\p{N}]+/u;
const NOT_IN_WORD_AT_END = /[^\p{L}\p{N}\p{M}]+$/u;

export const sameWord = (one: string, other: string): boolean =>
  one.trim().toLowerCase() === other.trim().toLowerCase();

/** Any space between the parts of a word is as good as another. */
const sourceOf = (word: string) =>
  word
    .trim()
    .split(/\s+/)
    .map((part) => part.replace(/[\\^$.*+?()[\]{}|]/g, String.raw`\$&`))
    .join(String.raw`\s+`);

function patternOf(words: readonly string[]): RegExp {
  const anyOfThem = words.map(sourceOf).join('|');
  return new RegExp(`(?<!${IN_WORD})(?:${anyOfThem})(?!${IN_WORD})`, 'giu');
}

/** Finds the word wherever it stands by itself, in capitals or not. Accents count. */
export const wholeWordPattern = (word: string): RegExp => patternOf([word]);

const isBlank = (word: string) => word.trim() === '';

export const hasWholeWord = (text: string, word: string): boolean =>
  !isBlank(word) && wholeWordPattern(word).test(text);

export const countWholeWord = (text: string, word: string): number =>
  isBlank(word) ? 0 : (text.match(wholeWordPattern(word))?.length ?? 0);

export const replaceWordEverywhere = (text: string, word: string, right: string): string =>
  isBlank(word) ? text : text.replace(wholeWordPattern(word), () => right);

/** Replaces the word where it is selected, or else, if the text has changed since, where it first stands. */
export function replaceSelectedWord(
  text: string,
  start: number,
  end: number,
  word: string,
  right: string,
): string {
  if (isBlank(word)) return text;
  if (text.slice(start, end).toLowerCase() === word.trim().toLowerCase()) {
    return text.slice(0, start) + right + text.slice(end);
  }
  let isFirst = true;
  return text.replace(wholeWordPattern(word), (found) => {
    const by = isFirst ? right : found;
    isFirst = false;
    return by;
  });
}

/** Voice wrote `heard`. Where that was only a part of what it made of the word, `sound` has the whole. */
export const replaceHeardWord = (text: string, heard: string, sound: string, right: string): string =>
  replaceWordEverywhere(text, hasWholeWord(text, sound) ? sound : heard, right);

const bare = (piece: string) => piece.replace(NOT_IN_WORD_AT_START, '').replace(NOT_IN_WORD_AT_END, '');

/** The words that somebody may want to put right, each once. */
export function heardWords(heard: string): string[] {
  const words = new Map<string, string>();
  for (const piece of heard.split(/\s+/)) {
    const word = bare(piece);
    const known = word.toLowerCase();
    if (word.length >= 2 && !words.has(known)) words.set(known, word);
  }
  return [...words.values()];
}

/** Those that the text still has. It is asked after every letter, so it looks at most words only once. */
export function wordsStillIn(text: string, words: readonly string[]): string[] {
  const lower = text.toLowerCase();
  const standing = new Set(lower.split(/\s+/).map(bare));
  return words.filter((word) => {
    const known = word.toLowerCase();
    return standing.has(known) || (lower.includes(known) && hasWholeWord(text, word));
  });
}

/** Longer ones are no words. */
const LOOK_AROUND = 100;

/** The whole word of which a part is selected, without what stands around it. Empty where there is none. */
export function expandToWord(text: string, start: number, end: number): { start: number; end: number } {
  const before = text.slice(Math.max(0, start - LOOK_AROUND), start);
  const after = text.slice(end, end + LOOK_AROUND);
  const from = start - (/[\p{L}\p{N}\p{M}'’-]*$/u.exec(before)?.[0].length ?? 0);
  const to = end + (/^[\p{L}\p{N}\p{M}'’-]*/u.exec(after)?.[0].length ?? 0);
  const found = text.slice(from, to);
  const first = from + (NOT_IN_WORD_AT_START.exec(found)?.[0].length ?? 0);
  return { start: first, end: Math.max(first, to - (NOT_IN_WORD_AT_END.exec(found)?.[0].length ?? 0)) };
}

type SpelledWord = { text: string; soundsLike: string | null };

const folded = (word: string) => word.trim().replace(/\s+/g, ' ').toLowerCase();

/**
 * Writes the right word for everything that only sounds like it. Of two words for one sound the first counts. A right word that
 * holds the sound of another stays.
 */
export function spellBySound(text: string, words: readonly SpelledWord[]): string {
  const bySound = new Map<string, string>();
  for (const { text: right, soundsLike } of words) {
    if (soundsLike && !bySound.has(folded(soundsLike))) bySound.set(folded(soundsLike), right);
  }
  if (bySound.size === 0) return text;
  const rightOnes = [...bySound.values()].filter((right) => !bySound.has(folded(right)));
  const longestFirst = [...bySound.keys(), ...rightOnes].toSorted((one, other) => other.length - one.length);
  return text.replace(patternOf(longestFirst), (found) => rightWord(bySound, folded(found)) ?? found);
}

/** People put right what they read, which may have been put right before: by their team's words, or by a slip of their own. */
function rightWord(bySound: ReadonlyMap<string, string>, sound: string): string | undefined {
  const first = bySound.get(sound);
  const passed = new Set([sound]);
  let right = first;
  while (right !== undefined && bySound.has(folded(right))) {
    // Two words that are taken for each other.
    if (passed.has(folded(right))) return first;
    passed.add(folded(right));
    right = bySound.get(folded(right));
  }
  return right;
}
