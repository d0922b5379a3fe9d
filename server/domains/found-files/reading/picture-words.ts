/** What stands in pictures, as far as a program can read it. */
import { readFile } from 'node:fs/promises';
import { join } from 'node:path';
import { all, sql } from '#server/core/database.ts';
import { runProgram } from '#server/core/files/programs.ts';
import type { Language } from '#shared/languages.ts';

/** Larger ones take longer, and less of them is read. */
export const READ_SIDE = 2000;
const MOST_MS = 2 * 60_000;
/** Each further language takes as long as the first one. */
const MOST_LANGUAGES = 3;
/** From 0 to 100. What the program is less sure of is mostly a pattern, and no word. */
const SURE_ENOUGH = 50;

const PACKAGES: Record<Language, string> = {
  en: 'eng',
  es: 'spa',
  fr: 'fra',
  pt: 'por',
  de: 'deu',
  it: 'ita',
  pl: 'pol',
  tr: 'tur',
  hi: 'hin',
  pa: 'pan',
  ur: 'urd',
  ta: 'tam',
  si: 'sin',
  bn: 'ben',
  tl: 'fil',
  vi: 'vie',
  zh: 'chi_sim',
  ja: 'jpn',
  ko: 'kor',
  ar: 'ara',
  fa: 'fas',
  ml: 'mal',
};

type Running = { most: number; signal: AbortSignal; folder: string };

let installed: Promise<string[]> | undefined;

/** Most papers have some of it, in most countries. */
const USUAL = 'eng';

/** Of those that are installed, the ones in which people there read: with each other one it takes more words for what they are not. */
async function languagesOf(organizationId: string, running: Running): Promise<string> {
  installed ??= installedLanguages(running);
  const there = await installed.catch((error: unknown) => {
    // The next picture asks again.
    installed = undefined;
    throw error;
  });
  const chosen = all<{ language: Language }>(
    sql`select coalesce(users.language, deviceLanguage) as language from members join users on users.id = userId
        where organizationId = ${organizationId} and coalesce(users.language, deviceLanguage) is not null
        group by 1 order by count(*) desc`,
  ).map(({ language }) => PACKAGES[language]);
  const known = [...new Set([...chosen, USUAL])].filter((code) => there.includes(code));
  return (known.length > 0 ? known : there).slice(0, MOST_LANGUAGES).join('+');
}

async function installedLanguages(running: Running): Promise<string[]> {
  const parts: Uint8Array[] = [];
  await runProgram('tesseract', ['--list-langs'], { ...running, take: (bytes) => parts.push(bytes) });
  const codes = Buffer.concat(parts).toString().split('\n').slice(1);
  return codes.map((code) => code.trim()).filter((code) => code !== '' && code !== 'osd');
}

/** `name`: a picture in the folder. */
export async function readPicture(
  name: string,
  { folder, organizationId, signal }: { folder: string; organizationId: string; signal: AbortSignal },
): Promise<string> {
  const running = { most: MOST_MS, signal, folder };
  const languages = await languagesOf(organizationId, running);
  await runProgram('tesseract', [name, name, '-l', languages, 'tsv'], {
    ...running,
    settings: { OMP_THREAD_LIMIT: '1' },
  });
  return sureWords(await readFile(join(folder, `${name}.tsv`), 'utf8'));
}

/** Each line has a word, its place, and how sure the program is of it. */
function sureWords(table: string): string {
  const lines = new Map<string, string[]>();
  for (const row of table.split('\n').slice(1)) {
    const [, page, block, paragraph, line, , , , , , sure, word = ''] = row.split('\t');
    if (Number(sure) < SURE_ENOUGH || word.trim() === '') continue;
    const place = `${page} ${block} ${paragraph} ${line}`;
    lines.set(place, [...(lines.get(place) ?? []), word.trim()]);
  }
  return [...lines.values()].map((words) => words.join(' ')).join('\n');
}
