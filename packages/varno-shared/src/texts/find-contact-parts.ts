/**
 * Web addresses, e-mail addresses and North American phone numbers in what people write. Strangers write it too, and
 * reading it must not take longer than it is long: an expression starts only where such a thing can start, and goes
 * on over one kind of character at a time.
 */

/** `v` is what is shown. */
export type FoundPart =
  | { type: 'text'; v: string }
  | { type: 'link'; v: string; href: string }
  | { type: 'email'; v: string; mailto: string }
  | { type: 'phone'; v: string; tel: string };

export function findContactParts(text: string): FoundPart[] {
  const parts: FoundPart[] = [];
  let from = 0;
  for (const { 0: run, index } of text.matchAll(/\b(?:https?:\/\/|www\.)[^\s<>"'`]+/gi)) {
    const v = withoutClosingMarks(run, '.,;:!?]}');
    const isAddress = v.length >= 8 && !/^https?:\/\/$/i.test(v);
    if (!isAddress || /[\p{Script=Latin}@]/u.test(text.charAt(index - 1))) continue;
    const brackets = bracketsAround(text, index, index + v.length);
    addEmailsAndPhones(parts, text.slice(from, brackets.start));
    parts.push({ type: 'link', v, href: /^www\./i.test(v) ? `https://${v}` : v });
    from = brackets.end;
  }
  addEmailsAndPhones(parts, text.slice(from));
  return parts;
}

export function findEmailPhoneParts(text: string): FoundPart[] {
  const parts: FoundPart[] = [];
  addEmailsAndPhones(parts, text);
  return parts;
}

/** What ends a sentence (`marks`) or closes a bracket around the address is not part of it. */
export function withoutClosingMarks(run: string, marks: string): string {
  let unopened = run.split(')').length - run.split('(').length;
  let end = run.length;
  for (; end > 0; end--) {
    const last = run.charAt(end - 1);
    if (last === ')' && unopened > 0) unopened--;
    else if (!marks.includes(last)) break;
  }
  return run.slice(0, end);
}

const OPENED_BEFORE = /(?<=(<[ \t\u00a0]*(?:\r?\n[ \t\u00a0]*)?))/y;
const CLOSED_AFTER = /[ \t\u00a0]*(?:\r?\n[ \t\u00a0]*)?>/y;

/** Mail programs write addresses as `<https://…>`: where the brackets begin and end, or the address without any. */
function bracketsAround(text: string, start: number, end: number): { start: number; end: number } {
  OPENED_BEFORE.lastIndex = start;
  CLOSED_AFTER.lastIndex = end;
  const opened = OPENED_BEFORE.exec(text)?.[1];
  const closed = opened && CLOSED_AFTER.exec(text)?.[0];
  return closed ? { start: start - opened.length, end: end + closed.length } : { start, end };
}

/**
 * Only letters that could belong to an address keep it from being one: Chinese and Japanese texts have no spaces
 * around it, and Korean ones none after it.
 */
const EMAIL =
  /(?<![\p{Script=Latin}\d_.%+@-])[A-Za-z\d][\w.%+-]*(?<!\.)@(?:[A-Za-z\d](?:[A-Za-z\d-]*[A-Za-z\d])?\.)+[A-Za-z]{2,24}/gu;
const GOES_ON_AFTER_EMAIL = /[\p{Script=Latin}\d@]/u;

function addEmailsAndPhones(parts: FoundPart[], text: string): void {
  let from = 0;
  for (const { 0: v, index } of text.matchAll(EMAIL)) {
    const end = index + v.length;
    if (GOES_ON_AFTER_EMAIL.test(text.charAt(end))) continue;
    addPhones(parts, text.slice(from, index));
    parts.push({ type: 'email', v, mailto: `mailto:${v}` });
    from = end;
  }
  addPhones(parts, text.slice(from));
}

const GAP = String.raw`[ .\u00a0\u2010-\u2015-]?`;
const AREA = String.raw`(?:\( ?[2-9]\d\d ?\)|[2-9]\d\d)`;
const NUMBER = String.raw`(?:\+?1${GAP})?${AREA}${GAP}[2-9]\d\d${GAP}\d{4}`;
const EXTENSION = String.raw`[ \u00a0]*(?:,[ \u00a0]*)?(?:extension|ext\.?|x)[ \u00a0]*(\d{1,6})`;
/** `+1 (415) 555-2671, ext. 12`: the number, then its extension's digits. */
const PHONE = new RegExp(`(${NUMBER})(?:${EXTENSION})?`, 'gi');
/** Areas have no 9 in the middle; 211 to 911 are services, neither areas nor exchanges. */
const UNUSED_NUMBER = /^.(?:9|11)|^.{4}11/;
/** Prices, account numbers, longer numbers, parts of addresses, and numbers of other countries. */
const OTHER_NUMBER_BEFORE = /(?:[\p{L}\p{N}_#$+/@=]|\d[.,: \u00a0-]|\+\d{1,4}[ .\u00a0-]?)$/u;
const OTHER_NUMBER_AFTER = /^(?:[\p{L}\p{N}_@]|[./,:-]\d)/u;

function addPhones(parts: FoundPart[], text: string): void {
  let from = 0;
  PHONE.lastIndex = 0;
  for (let found = PHONE.exec(text); found; found = PHONE.exec(text)) {
    const { 0: v, 1: number = '', 2: extension, index } = found;
    const end = index + v.length;
    const digits = number.replaceAll(/\D/g, '').slice(-10);
    if (
      UNUSED_NUMBER.test(digits) ||
      OTHER_NUMBER_BEFORE.test(text.slice(Math.max(0, index - 7), index)) ||
      OTHER_NUMBER_AFTER.test(text.slice(end, end + 2))
    ) {
      // A number may begin within what was none.
      PHONE.lastIndex = index + 1;
      continue;
    }
    if (index > from) parts.push({ type: 'text', v: text.slice(from, index) });
    parts.push({ type: 'phone', v, tel: `tel:+1${digits}${extension ? `,${extension}` : ''}` });
    from = end;
  }
  if (from < text.length) parts.push({ type: 'text', v: text.slice(from) });
}
