import { readFileSync } from 'node:fs';
import { type Language, writingDirection } from '#shared/languages.ts';
import { lookUp, SIGNED_WORD, type WordTable } from '#shared/words.ts';

/**
 * What pages show for an English text in a language: its translation as far as there is one. On pages from right to
 * left each value stands between two marks that keep it in its own order.
 */
export function wordsOf(language: Language): (key: string, values?: Record<string, string>) => string {
  const table: WordTable =
    language === 'en' ? {} : JSON.parse(readFileSync(`web/words/${language}.json`, 'utf8'));
  if (writingDirection(language) === 'ltr') return (key, values) => lookUp(table, key, values);
  return (key, values = {}) => {
    const written = lookUp(table, key).replace(SIGNED_WORD, (word) => `\u2068${word}\u2069`);
    const text = written.replace(
      /([#@/]?)\{(\w+)\}/g,
      (_, sign, name) => `\u2068${sign}${values[name]}\u2069`,
    );
    return Object.hasOwn(table, key) || !/\W/.test(text) ? text : `\u2066${text}\u2069`;
  };
}
