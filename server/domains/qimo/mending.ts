/**
 * Engines leave out what is empty, write "High" for "high" and say more than there is room for. One slip costs one thing: the
 * answer is put right where that is plain, and otherwise goes without the part in which it stands.
 */
import type { z } from 'zod';
import { applyRule, type Checked } from '#shared/rules/form.ts';

type Issue = z.core.$ZodIssue;
type Path = readonly PropertyKey[];
type Fields = Record<PropertyKey, unknown>;

const MOST_SLIPS = 200;
/** What is longer is no label but somebody's text, and nobody wants half of that. */
const LONGEST_LABEL = 1000;

export function readMended<Reply>(rule: z.ZodType<Reply>, answer: unknown): Checked<Reply> {
  const whole: Fields = { answer: structuredClone(answer) };
  const tried = new Set<string>();
  for (let slips = 0; slips < MOST_SLIPS; slips += 1) {
    const result = rule.safeParse(whole.answer);
    if (result.success) return { ok: true, value: result.data };
    const [issue] = result.error.issues;
    if (!issue || issue.path.length === 0) break;
    const path = ['answer', ...issue.path];
    if (putRight(whole, path, issue, tried)) continue;
    if (!leaveOut(whole, path, tried)) break;
  }
  return applyRule(rule, whole.answer);
}

const placeOf = (whole: Fields, path: Path) => ({
  // oxlint-disable-next-line unicorn/no-array-reduce -- it walks down
  within: path
    .slice(0, -1)
    .reduce<Fields | undefined>((value, key) => value?.[key] as Fields | undefined, whole),
  key: path.at(-1) ?? '',
});

/** Whether there was something else to try. */
function putRight(whole: Fields, path: Path, issue: Issue, tried: Set<string>): boolean {
  const { within, key } = placeOf(whole, path);
  if (typeof within !== 'object' || within === null) return false;
  const value = within[key];
  for (const [name, better] of Object.entries(betterFor(issue, value, key))) {
    const step = `${name} ${path.join('.')}`;
    if (better === undefined || tried.has(step)) continue;
    tried.add(step);
    within[key] = better;
    return true;
  }
  // What is left out may be null, and null may be left out.
  const step = `${value === undefined ? 'null' : 'gone'} ${path.join('.')}`;
  if ((value ?? null) !== null || tried.has(step) || Array.isArray(within)) return false;
  tried.add(step);
  if (value === undefined) within[key] = null;
  else delete within[key];
  return true;
}

/** Anything else may have meant more than that, such as "these" of tickets: taken for a no, it would be about all there are. */
const YES_OR_NO = new Map([
  ...['true', 'yes', '1'].map((word) => [word, true] as const),
  ...['false', 'no', '0', '', 'null', 'undefined'].map((word) => [word, false] as const),
]);

function betterFor(issue: Issue, value: unknown, key: PropertyKey): Record<string, unknown> {
  if (issue.code === 'too_big') {
    const most = Number(issue.maximum);
    if (Array.isArray(value)) return { fewer: value.slice(0, most) };
    if (typeof value === 'number') return { lower: key === 'limit' ? most : undefined };
    const isLabel = typeof value === 'string' && most <= LONGEST_LABEL;
    return { shorter: isLabel ? value.slice(0, most).toWellFormed().trim() : undefined };
  }
  if (issue.code === 'invalid_type') {
    if (issue.expected === 'array') return { list: (value ?? null) === null ? [] : [value] };
    if (issue.expected === 'boolean') return { yesOrNo: YES_OR_NO.get(String(value).toLowerCase()) };
    if (issue.expected === 'string' && typeof value === 'number') return { text: String(value) };
    const isNumber = typeof value === 'string' && /^-?\d+(?:\.\d+)?$/.test(value.trim());
    return { number: isNumber && /^(?:number|int)$/.test(issue.expected) ? Number(value) : undefined };
  }
  if (typeof value !== 'string') return {};
  return { spelt: wordsMeant(issue).find((word) => plain(word) === plain(value)) };
}

/** Those from which it could have chosen. */
function wordsMeant(issue: Issue): string[] {
  if (issue.code === 'invalid_value') return issue.values.filter((word) => typeof word === 'string');
  if (issue.code !== 'invalid_union') return [];
  return issue.errors.flat().flatMap((one) => (one.path.length === 0 ? wordsMeant(one) : []));
}

const plain = (word: string) => word.toLowerCase().replaceAll(/[\s_-]+/g, '_');

/**
 * One of several words or ids goes alone. Otherwise all goes that belongs together: an invoice without one of its lines, or a change
 * without one of its conditions, would be something that nobody meant.
 */
function leaveOut(whole: Fields, path: Path, tried: Set<string>): boolean {
  const takeFrom = (list: unknown[], key: PropertyKey) => {
    // What comes after it has another place now.
    tried.clear();
    return list.splice(Number(key), 1).length > 0;
  };
  const last = placeOf(whole, path);
  const words = last.within as unknown;
  if (Array.isArray(words) && words.length > 1 && typeof words[Number(last.key)] !== 'object') {
    return takeFrom(words, last.key);
  }
  for (let depth = 2; depth < path.length; depth += 1) {
    const { within, key } = placeOf(whole, path.slice(0, depth + 1));
    if (Array.isArray(within)) return takeFrom(within, key);
  }
  // A field of the answer itself: it may do without.
  const { within, key } = placeOf(whole, path.slice(0, 2));
  if (within?.[key] === undefined) return false;
  if (within[key] === null) delete within[key];
  else within[key] = null;
  return true;
}
