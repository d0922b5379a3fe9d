/**
 * The words of the pages, for what the server lays out itself, such as PDFs and spreadsheets. Everything else goes out in English
 * and is translated where it is shown.
 */
import { readFile } from 'node:fs/promises';
import { join } from 'node:path';
import type { Language } from '#shared/languages.ts';
import { lookUp, type Word, type WordTable, type WordValues } from '#shared/words.ts';

const folder = join(import.meta.dirname, '../../web/words');

export type Say = (text: Word, values?: WordValues) => string;

/** In English where a language has no catalogue yet; English needs none, since its sentences are the keys. */
export async function wordsIn(language: Language): Promise<Say> {
  if (language === 'en') return (text, values) => lookUp({}, text, values);
  const table = await readFile(join(folder, `${language}.json`), 'utf8').then(
    (text) => JSON.parse(text) as WordTable,
    (): WordTable => ({}),
  );
  return (text, values) => lookUp(table, text, values);
}
