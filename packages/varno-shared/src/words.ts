/**
 * The texts that pages show are written in English where they are used; the English sentence is the key of
 * its translations. These marks tell `npm run words` which texts those are.
 */
import type { Language } from './languages.ts';

/**
 * An English sentence that has its place in the word catalogues. Where one text means two things, the second has a
 * key of its own, such as "Open|channel": people see what stands before the bar.
 */
export type Word = string & { readonly __word: true };

/**
 * Accepts a literal text only: a text put together at run time would never be found in a catalogue. Any text fits
 * the keys of a record of `string` or `a${string}`, so an empty record does too; a literal is a member it lacks.
 */
export type LiteralText<Text extends string> = Text extends string
  ? {} extends Record<Text, true>
    ? never
    : Text
  : never;

/** Marks a text of a table of labels, to be translated when it is shown. */
export function wordKey<const Text extends string>(text: LiteralText<Text>): Word {
  return text as string as Word;
}

/** Marks a text that stays English in every language. */
export function inEnglish<const Text extends string>(text: Text): Text {
  return text;
}

export type WordValues = Readonly<Record<string, string | number>>;

/** Fills `{name}` with the value of that name. One pass, so a value that holds "{n}" or "$1" stays as it is. */
export function fillPlaceholders(text: string, values: WordValues): string {
  return text.replace(/\{(\w+)\}/g, (placeholder, name: string) =>
    Object.hasOwn(values, name) ? String(values[name]) : placeholder,
  );
}

/** A label inside a sentence, where only German keeps its capital. */
export const labelWithin = (label: string, language: Language): string =>
  language === 'de' ? label : label.replace(/\p{L}/u, (first) => first.toLocaleLowerCase(language));

/** Texts in one language, by their English sentence. */
export type WordTable = Readonly<Record<string, string>>;

/** What people see of a key in English. */
export function shownText(key: string): string {
  const bar = key.lastIndexOf('|');
  return bar < 0 ? key : key.slice(0, bar);
}

/**
 * "#sales", "/recess", "[#1042]", ".zip", "info@", "https://": in a text from right to left their sign would stand at their
 * other end.
 */
export const SIGNED_WORD =
  /(?<![\w:/.])(?:\[?[#@/]\w[\w-]*\]?|\.[a-z]+|[\w-]+@(?![\w{])|https?:\/\/(?![\w{]))/g;

/** What the table says for an English sentence, or that sentence where it says nothing, with its values filled in. */
export function lookUp(table: WordTable, key: string, values?: WordValues): string {
  const text = (Object.hasOwn(table, key) && table[key]) || shownText(key);
  return values ? fillPlaceholders(text, values) : text;
}
