/**
 * How words are found inside others, also in scripts that put no spaces between them: an index knows each text by the parts of its
 * words, which are one to three characters long. Its tokenizer is `ascii`.
 */

/** Letters with and without capitals and accents are the same. */
export const folded = (text: string): string =>
  text
    .normalize('NFKD')
    .replace(/[\u0300-\u036F]/g, '')
    .normalize('NFC')
    .toLowerCase();

/** So many find what is meant. */
const MOST_WORDS = 10;

export const wordsOf = (search: string): string[] => [...new Set(splitted(search))].slice(0, MOST_WORDS);

const splitted = (text: string) =>
  folded(text)
    .split(/[\s\p{Cc}]+/u)
    .filter(Boolean);

export function partsOf(text: string): Set<string> {
  const parts = new Set<string>();
  for (const word of new Set(splitted(text))) {
    const letters = Array.from(word, asLetter);
    for (let at = 0; at < letters.length; at += 1) {
      for (let end = at + 1; end <= Math.min(at + 3, letters.length); end += 1) {
        parts.add(letters.slice(at, end).join(''));
      }
    }
  }
  return parts;
}

/** The longest parts alone: whoever has them all probably has the word. */
export function partsToFind(word: string): string[] {
  const letters = Array.from(word, asLetter);
  const length = Math.min(3, letters.length);
  return [...new Set(letters.slice(length - 1).map((_, at) => letters.slice(at, at + length).join('')))];
}

/** The index takes signs for gaps. They get a place among the letters that no text uses. */
const asLetter = (character: string): string =>
  /[!-/:-@[-`{-\u007F]/.test(character) ? mark(character.charCodeAt(0)) : character;
/** What is no word, and begins with what no word has: who wrote a text, for example. The codes 0 to 31 are free. */
export const mark = (code: number) => String.fromCharCode(0xe000 + code);
