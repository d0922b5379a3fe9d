import { expect, test } from 'vitest';
import { translationFaults } from '../../../../scripts/words/faults.ts';
import { LANGUAGES } from '../languages.ts';
import { SERVER_TABLES } from './tables.ts';

const files = import.meta.glob<string>('./*.json', { query: '?raw', import: 'default', eager: true });

/** How a language closes what English closes with these. */
const LATIN = '.?:…';
const MARKS: Record<string, string> = {
  hi: '।?:…', pa: '।?:…', bn: '।?:…', ar: '.؟:…', fa: '.؟:…', ur: '۔؟:…', ja: '。？：…', zh: '。？：…',
}; // biome-ignore format: one look tells them apart

const NEVER: Record<string, RegExp[]> = {
  es: [/^[^¿]*\?/],
  // A space stands before these marks, and the apostrophe is the curly one.
  fr: [/\S[:;?]/, /'/],
  // An ending follows the vowels of its word, and nobody knows yet which word comes here.
  tr: [/\}['’\p{L}]/u],
  ja: [/[、。？：] /],
  zh: [/[，。？：] /],
  // ර and ය hang on a joiner under every letter but ර, and it stands nowhere else.
  si: [/(?<!ර)්[රය]/, /(?<!්)\u200d|ර්\u200d|\u200d(?![රය])/],
  fa: [
    // A non-joiner keeps verbs apart from their می, and plurals and endings from letters that would join them.
    /(?<!\p{L})ن?می(?: |\p{L}*(?:[نی]د|ود|یم)(?!\p{L}))/u,
    /[بپتجچخسشفقکگلمهی](?:های?|شده)(?!\p{L})|ه(?:اید|اند)(?!\p{L})/u,
    // Here it would do nothing.
    /(?:[ادذرزژو]|\P{L})\u200c|\u200c\P{L}/u,
  ],
};

function faults(language: string, key: string, text: string): string[] {
  const closing = (marks: string, text: string) => marks.indexOf(text.slice(-1));
  const found = translationFaults(key, text);
  if (closing(MARKS[language] ?? LATIN, text) !== closing(LATIN, key)) found.push('closes otherwise');
  if (text.includes('  ')) found.push('has two spaces in a row');
  // Mail programs would take a mark after an address for a part of it.
  if (/\{link\}./.test(text)) found.push('goes on after its link');
  for (const pattern of NEVER[language] ?? []) if (pattern.test(text)) found.push(`holds ${pattern}`);
  return found.map((fault) => `"${text}" ${fault}`);
}

const languages = LANGUAGES.filter((language) => language !== 'en');

test.each(languages)('the words of %s are whole and written as their readers write', (language) => {
  const table = SERVER_TABLES[language];
  const file = files[`./${language}.json`] ?? '';
  expect(table).toEqual(JSON.parse(file));
  expect(file, 'what nobody sees is written as an escape').not.toMatch(/\p{Cf}/u);
  expect(Object.keys(table)).toEqual(Object.keys(SERVER_TABLES.de));
  expect(Object.entries(table).flatMap(([key, text]) => faults(language, key, text))).toEqual([]);
});
