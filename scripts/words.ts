/**
 * The texts that pages show, read out of the source.
 *
 *   npm run words                 writes web/words/en.json anew and lists what the other catalogues lack
 *   npm run words -- --check      fails when en.json is out of date or a translation is broken
 *   npm run words -- --unmarked   fails when a text would stay English in every language
 */
import { existsSync, globSync, mkdirSync, readFileSync, writeFileSync } from 'node:fs';
import { basename, join } from 'node:path';
import { translationFaults } from './catalogue-faults.ts';
import { readTexts } from './source-texts.ts';

process.chdir(join(import.meta.dirname, '..'));
const ENGLISH = 'web/words/en.json';

/** What only we read. */
const exclude = ['**/*.test.*', '**/testing.*', 'web/foundation/ui/kit-page/**'];
const files = globSync('{web,packages/varno-shared/src}/**/*.{ts,tsx}', { exclude });
const sources = files.toSorted().map((file) => ({ file, ...readTexts(file, readFileSync(file, 'utf8')) }));
/** In the order of their code units, which no alphabet changes. */
const keys = [...new Set(sources.flatMap(({ keys }) => keys))].toSorted((a, b) => (a < b ? -1 : 1));
const english = `{\n${keys.map((key) => `  ${JSON.stringify(key)}: ${JSON.stringify(key)}`).join(',\n')}\n}\n`;
const translations = globSync('web/words/*.json', { exclude: [ENGLISH] })
  .toSorted()
  .map((file) => ({ file, texts: JSON.parse(readFileSync(file, 'utf8')) as Record<string, unknown> }));

if (process.argv.includes('--unmarked')) {
  report(
    sources.flatMap(({ file, faults }) =>
      faults.map(({ line, text, advice }) => `${file}:${line} ${quote(text)} ${advice}`),
    ),
  );
} else if (process.argv.includes('--check')) {
  const fresh = existsSync(ENGLISH) && readFileSync(ENGLISH, 'utf8') === english;
  report([
    ...(fresh ? [] : [`${ENGLISH} is out of date: run npm run words`]),
    ...translations.flatMap(({ file, texts }) =>
      Object.entries(texts).flatMap(([key, text]) =>
        translationFaults(key, text).map((fault) => `${file} ${quote(key)} ${fault}`),
      ),
    ),
  ]);
} else {
  mkdirSync('web/words', { recursive: true });
  writeFileSync(ENGLISH, english);
  console.log(`${keys.length} texts`);
  for (const { file, texts } of translations) {
    list(
      `${basename(file)} lacks`,
      keys.filter((key) => !Object.hasOwn(texts, key)),
    );
    list(
      `${basename(file)} no longer needs`,
      Object.keys(texts).filter((key) => !keys.includes(key)),
    );
  }
}

function report(faults: string[]): void {
  for (const fault of faults) console.error(fault);
  if (faults.length > 0) process.exitCode = 1;
}

function list(title: string, keys: string[]): void {
  if (keys.length > 0) console.log(`\n${title}\n${keys.map((key) => `  ${quote(key)}`).join('\n')}`);
}

function quote(text: string): string {
  return JSON.stringify(text);
}
