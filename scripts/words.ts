/**
 * The texts that pages show, read out of the source of the pages and the server, and their translations.
 *
 *   npm run words                          counts the texts and what the other languages lack, and writes web/words/en.json,
 *                                          as each build does: it is not in git
 *   npm run words -- todo de [300] [chat]  lists what is to be translated: so many texts, of screens in such a folder;
 *                                          --done lists the finished ones, for another look
 *   npm run words -- take de FILE          takes translations in, and tells why it refuses others
 *   npm run words -- sheets                puts the pictures together that browser tests took in every language
 *   npm run words -- --rename OLD NEW      takes the translations along when an English text changes
 *   npm run words -- --tidy                forgets the translations of texts that are gone
 *   npm run words -- --check               fails when a translation is broken
 *   npm run words -- --complete            fails when a translation is missing, too
 *   npm run words -- --unmarked            fails when a text would stay English in every language
 *
 * `web/words/` has a catalogue for each language, one text a row; `scripts/words/languages/` its rules: terms, marks, settled
 * wordings, and words that the dictionary lacks.
 *
 * - `todo` gives each text with a number, what people take it for, what fills its placeholders and the line it is part of.
 * - `take` takes lines of a number, a tab and the translation. It refuses what breaks a rule, has no place for a value or is
 *   misspelt, and says why; take the same file again once it is mended.
 * - Where an English text changes without `--rename`, its translations are lost.
 * - What the server says is gathered by itself. What it makes for one reader, such as PDFs and spreadsheets, takes its words from
 *   the same catalogues: `wordsIn(language)` (`server/core/words.ts`).
 * - Arabic nouns take another form after 3 to 10, after 11 and after 100: `web/foundation/arabic-nouns.ts` puts it in, and a new
 *   noun is added there.
 * - To see the texts where they stand: `VARNO_LANGUAGES="de ar" npx playwright test tests/chat --timeout=900000` after
 *   `npm run build`. Where a test checks a screen with `expectAccessible`, its texts are exchanged, measured and photographed, as
 *   wide as the test has them and as on a phone. `sheets` puts the pictures of all such runs together in
 *   `.cache/languages/sheets/`: `phone-03-de.jpg` shows the same screens as `phone-03-en.jpg`, with a red frame around what does
 *   not fit. Beside them stand the texts that no test ever showed, and those of the source that nobody marked. Times and names of
 *   people stay as they are.
 */
import { existsSync, mkdirSync, readFileSync, writeFileSync } from 'node:fs';
import { join } from 'node:path';
import { isLanguage } from '#shared/languages.ts';
import { readAllTexts } from './words/all-texts.ts';
import { inEnglish, quote, readCatalogue, translatedLanguages, writeCatalogue } from './words/catalogues.ts';
import { translationFaults } from './words/faults.ts';
import { rulesOf } from './words/language-rules.ts';
import { readPlaces } from './words/places.ts';
import { misspelt } from './words/spelling.ts';
import { plain, workList } from './words/work-list.ts';

process.chdir(join(import.meta.dirname, '..'));
const NUMBERS = '.cache/word-numbers.json';

const { files, sources, said, keys } = readAllTexts();
const known = new Set(keys);

const [command = '', ...rest] = process.argv.slice(2);
const commands: Record<string, () => void | Promise<void>> = {
  '': gather,
  todo: () => list(languageNamed(rest[0]), rest.slice(1)),
  take: () => take(languageNamed(rest[0]), rest[1] ?? ''),
  sheets: async () => (await import('./words/sheets.ts')).makeSheets(sources),
  '--rename': () => rename(rest[0] ?? '', rest[1] ?? ''),
  '--tidy': tidy,
  '--check': () => check(false),
  '--complete': () => check(true),
  '--unmarked': unmarked,
};
await (commands[command] ?? (() => report([`There is no ${command}: see the head of scripts/words.ts`])))();

function gather(): void {
  mkdirSync('web/words', { recursive: true });
  writeCatalogue('en', inEnglish(keys));
  console.log(`${keys.length} texts`);
  for (const language of translatedLanguages()) {
    const missing = missingIn(language);
    if (missing.length > 0)
      console.log(`${language} lacks ${missing.length}: npm run words -- todo ${language}`);
  }
}

function unmarked(): void {
  report(
    sources.flatMap(({ file, faults }) =>
      faults.map(({ line, text, advice }) => `${file}:${line} ${quote(text)} ${advice}`),
    ),
  );
}

async function check(isComplete: boolean): Promise<void> {
  const languages = translatedLanguages();
  const checked = await Promise.all(
    languages.map((language) => faultsOf(language, Object.entries(readCatalogue(language)))),
  );
  for (const [index, language] of languages.entries()) {
    const faults = checked[index] ?? [];
    report([...faults].map(([key, why]) => `web/words/${language}.json ${quote(key)} ${why.join('; ')}`));
    const missing = missingIn(language);
    if (missing.length === 0) continue;
    const some = missing.slice(0, 20).map((key) => `  ${quote(key)}`);
    console.log(`${language} lacks ${missing.length} of ${keys.length} texts, such as\n${some.join('\n')}`);
    if (isComplete) process.exitCode = 1;
  }
}

function list(language: string, wishes: readonly string[]): void {
  const texts = readCatalogue(language);
  const withTexts = wishes.includes('--done');
  const most = Number(wishes.find((wish) => /^\d+$/.test(wish)) ?? Infinity);
  const folder = wishes.find((wish) => /^[a-z]/.test(wish)) ?? '';
  const places = readPlaces(files);
  for (const { file, key } of said) {
    const place = { file, role: 'told by the server', line: '', values: [], forOne: '', forMany: '' };
    if (!places.has(key)) places.set(key, [place]);
  }
  const numbers = readNumbers();
  const wanted = keys.filter(
    (key) =>
      Object.hasOwn(texts, key) === withTexts &&
      (places.get(key) ?? []).some(({ file }) => file.includes(folder)),
  );
  const whole = workList({
    keys: wanted,
    places,
    texts,
    known,
    numberOf: (key) => numbers.indexOf(key) + 1 || numbers.push(key),
    withTexts,
  });
  writeNumbers(numbers);
  let rows = 0;
  const shown = whole.split('\n').filter((line) => rows < most && (/^\d/.test(line) ? ++rows <= most : true));
  console.log(shown.join('\n'));
  console.log(`# ${Math.min(rows, most)} of ${wanted.length} texts`);
}

async function take(language: string, file: string): Promise<void> {
  const numbers = readNumbers();
  const refused: string[] = [];
  const given = new Map<string, string>();
  for (const line of readFileSync(file, 'utf8').split(/\r?\n/)) {
    if (line.trim() === '' || line.startsWith('#')) continue;
    const [number = '', text = '', ...more] = line.split('\t');
    const key = numbers[Number(number) - 1];
    if (key === undefined || !known.has(key) || text === '' || more.length > 0) {
      refused.push(`${line}\n  is no number of the list, a tab and a translation`);
    } else {
      given.set(key, plain(text));
    }
  }
  const faults = await faultsOf(language, [...given]);
  for (const [key, why] of faults) {
    refused.push(`${numbers.indexOf(key) + 1}\t${given.get(key)}\n  for ${quote(key)} ${why.join('; ')}`);
    given.delete(key);
  }
  const settled = Object.entries((await rulesOf(language))?.settled ?? {}).filter(([key]) => known.has(key));
  writeCatalogue(language, {
    ...readCatalogue(language),
    ...Object.fromEntries(given),
    ...Object.fromEntries(settled),
  });
  report(refused);
  const left = missingIn(language).length;
  console.log(`Took ${given.size} texts, refused ${refused.length}. ${left} are left.`);
}

/** What is wrong with these rows of a catalogue, by their English. */
async function faultsOf(
  language: string,
  rows: readonly (readonly [key: string, text: string])[],
): Promise<Map<string, string[]>> {
  const rules = await rulesOf(language);
  const doubted =
    rules &&
    misspelt(
      rows.map(([, text]) => text),
      rules,
    );
  if (rules && !doubted)
    console.log(`Nobody checked the spelling: hunspell has no ${rules.dictionary} here.`);
  const faults = rows.map(([key, text]): [string, string[]] => {
    const words = rules?.settled[key] === text ? [] : (doubted?.get(text) ?? []);
    const advice = `no dictionary has ${words.join(', ')}: mend it, or add it in scripts/words/languages/${language}.ts`;
    return [key, [...translationFaults(key, text, rules), ...(words.length > 0 ? [advice] : [])]];
  });
  return new Map(faults.filter(([, why]) => why.length > 0));
}

function rename(from: string, to: string): void {
  if (!known.has(to)) {
    report([`No screen shows ${quote(to)}: change it in the source first`]);
    return;
  }
  for (const language of translatedLanguages()) {
    const { [from]: text, ...texts } = readCatalogue(language);
    if (text !== undefined) writeCatalogue(language, { [to]: text, ...texts });
    console.log(`${language}: ${text === undefined ? 'had no translation' : quote(text)}`);
  }
  gather();
}

function tidy(): void {
  for (const language of translatedLanguages()) {
    const rows = Object.entries(readCatalogue(language));
    const needed = rows.filter(([key]) => known.has(key));
    writeCatalogue(language, Object.fromEntries(needed));
    console.log(`${language}: ${rows.length - needed.length} forgotten`);
  }
}

function missingIn(language: string): string[] {
  const texts = readCatalogue(language);
  return keys.filter((key) => !Object.hasOwn(texts, key));
}

/** Each text keeps the number by which a list named it first, whatever comes and goes meanwhile. */
function readNumbers(): string[] {
  return existsSync(NUMBERS) ? JSON.parse(readFileSync(NUMBERS, 'utf8')) : [];
}

function writeNumbers(numbers: readonly string[]): void {
  mkdirSync('.cache', { recursive: true });
  writeFileSync(NUMBERS, JSON.stringify(numbers));
}

function languageNamed(code = ''): string {
  if (isLanguage(code) && code !== 'en') return code;
  throw new Error(`Which language? ${quote(code)} is none that is translated.`);
}

function report(faults: string[]): void {
  for (const fault of faults) console.error(fault);
  if (faults.length > 0) process.exitCode = 1;
}
