/** The files of `web/words/`: one row for each text, in the order of their code units, which no alphabet changes. */
import { existsSync, globSync, readFileSync, writeFileSync } from 'node:fs';
import { basename } from 'node:path';
import { shownText, type WordTable } from '#shared/words.ts';

const fileOf = (language: string): string => `web/words/${language}.json`;

export function readCatalogue(language: string): Record<string, string> {
  return existsSync(fileOf(language)) ? JSON.parse(readFileSync(fileOf(language), 'utf8')) : {};
}

export function writeCatalogue(language: string, texts: WordTable): void {
  writeFileSync(fileOf(language), inOrder(texts));
}

export const inEnglish = (keys: readonly string[]): WordTable =>
  Object.fromEntries(keys.map((key) => [key, shownText(key)]));

/** Those that somebody began, without English. */
export const translatedLanguages = (): string[] =>
  globSync('web/words/*.json')
    .map((file) => basename(file, '.json'))
    .filter((language) => language !== 'en')
    .toSorted();

export const quote = (text: string): string => JSON.stringify(text);

function inOrder(texts: WordTable): string {
  const rows = Object.entries(texts).toSorted(([a], [b]) => (a < b ? -1 : 1));
  return `{\n${rows.map((row) => `  ${row.map((text) => JSON.stringify(text)).join(': ')}`).join(',\n')}\n}\n`;
}
