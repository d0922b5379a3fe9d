/** What is wrong with a translation. A text that is right gives nothing. */
import { shownText } from '#shared/words.ts';
import type { LanguageRules } from './language-rules.ts';

/** How words are joined in a line belongs to each language; some write no space there. */
const JOINERS = [' and ', ', ', '’s or '];

/** Names that no language translates. */
const NAMES =
  /Halvo (?:Varno|CRM|Account|Support|Qimo|Business Suite)|\b(?:Varno|Sibbo|Lumra|Quillmoor|Fenwa)\b/g;

/** Signs that mean the same in every language. */
const SIGNS = ['#', '@', '%', '×', '−', '★', '✓', '→', ' · '];

export function translationFaults(source: string, text: unknown, rules?: LanguageRules): string[] {
  if (typeof text !== 'string' || text.trim() === '') return ['has no text'];
  const key = shownText(source);
  const faults: string[] = [];
  if (placeholders(key) !== placeholders(text)) faults.push('has other placeholders than its English');
  if (lines(key) !== lines(text)) faults.push('has other line breaks than its English');
  if (!JOINERS.includes(key) && !keepsOuterSpaces(key, text)) faults.push('changed the space at its edge');
  if (/ {2}|\t/.test(text)) faults.push('has two spaces in a row');
  // What points on points to the left in text from right to left.
  const onwards = text.replaceAll('←', '→');
  const signs = SIGNS.filter((sign) => key.split(sign).length !== onwards.split(sign).length);
  if (signs.length > 0) faults.push(`has another number of ${signs.join(' ')} than its English`);
  const lost = [...new Set(key.match(NAMES))].filter((name) => !text.includes(name));
  if (lost.length > 0) faults.push(`lost the name ${lost.join(', ')}`);
  return rules && faults.length === 0 ? languageFaults(source, key, text, rules) : faults;
}

function languageFaults(source: string, key: string, text: string, rules: LanguageRules): string[] {
  const settled = Object.hasOwn(rules.settled, source) ? rules.settled[source] : undefined;
  if (settled !== undefined) return settled === text ? [] : [`is settled as “${settled}”`];
  if (rules.lookedAt.includes(source)) return [];
  const prose = text.replaceAll(/`[^`]*`/g, '``');
  const faults = rules.never.flatMap(([form, advice]) => {
    const found = form.exec(prose)?.[0];
    return found === undefined ? [] : [`has “${found}”: ${advice}`];
  });
  const ending = endOf(key);
  const expected = rules.endings?.[ending] ?? ending;
  const own = endOf(text);
  if (own !== expected && own !== '!') faults.push(`ends in “${own}” instead of “${expected}”`);
  if (rules.inOrder && order(key) !== order(text)) faults.push('has its placeholders in another order');
  if (/^\p{Lu}/u.test(key) && /^\p{Ll}/u.test(text)) faults.push('begins in lower case');
  // The names of values and pieces of code are no words.
  const said = key.replaceAll(/\{\w+\}|`[^`]*`/g, '{}');
  // Marks for vowels and doubled letters may stand inside a term.
  const letters = text
    .normalize('NFD')
    .replaceAll(/[\u064b-\u0652]/g, '')
    .normalize('NFC');
  for (const [english, term] of rules.terms) {
    const found = english.exec(said)?.[0];
    if (found && !term.test(letters)) faults.push(`has no ${term.source} for “${found}”`);
  }
  const foreign = leftovers(key, text, rules);
  if (foreign.length > 0) faults.push(`still has English: ${foreign.join(' ')}`);
  return faults;
}

/** English words nobody translated. Which words both languages share, the dictionary knows. */
function leftovers(key: string, text: string, { latin }: LanguageRules): string[] {
  const words = text.replaceAll(/\{\w+\}|`[^`]*`/g, ' ').replaceAll(NAMES, ' ');
  if (latin)
    return (words.match(/[A-Za-z][\w.@/:-]*/g) ?? [])
      .map((word) => word.replace(/[.:]$/, ''))
      .filter((word) => !latin.test(word));
  return (words.match(/\b(the|and|your?|with|from|this|that|are|is|of|has|have|not|for|to)\b/g) ?? []).filter(
    (word) => key.includes(word),
  );
}

/** Braces that belong to no placeholder count too: people would see them. */
const placeholders = (text: string): string => (text.match(/\{\w+\}|[{}]/g) ?? []).toSorted().join();

const order = (text: string): string => (text.match(/\{\w+\}/g) ?? []).join();

const lines = (text: string): number => text.split('\n').length;

/** Its last mark, also inside a quotation or brackets. */
const endOf = (text: string): string => /(\.\.\.|[.:?!…؟۔])["”“»)]*$/u.exec(text)?.[1] ?? '';

/**
 * Pieces of a line meet with one space. Beside a mark at the edge the language decides: "« " opens a quotation in
 * French, ", and" loses its comma in German, and a full-width colon brings its own space. What takes the place of a
 * mark brings a space, or it would stick to the word before it; only scripts without spaces need none.
 */
function keepsOuterSpaces(key: string, text: string): boolean {
  const afterMark = /^( ?[^\s\p{L}\p{N}{]| \S|[\p{Script=Han}\p{Script=Hiragana}\p{Script=Katakana}])/u;
  const start = key.startsWith(' ') ? /^ \S/ : /^[,.:)”]/.test(key) ? afterMark : /^\S/;
  const end = key.endsWith(' ') ? /\S $|[\u3000-\u303f\uff00-\uffef]$/ : key.endsWith('“') ? /\S ?$/ : /\S$/;
  return start.test(text) && end.test(text);
}
