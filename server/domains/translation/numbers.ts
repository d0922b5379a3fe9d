import { inPlainDigits } from '#shared/texts/plain-digits.ts';

/**
 * Whether a translation has the numbers of its text. Languages write them in their own ways: "1,234.50" is "1.234,50", and
 * "10:30" may become "10.30". So they count as the same when either their parts or their digits are.
 */
export function sameNumbers(written: string, translated: string): 'none' | 'ok' | 'mismatch' {
  const [one, other] = [plain(written), plain(translated)];
  if (!/\d/.test(one) && !/\d/.test(other)) return 'none';
  return areSame(one, other, PART) || areSame(one, other, WHOLE) ? 'ok' : 'mismatch';
}

const plain = (text: string) => inPlainDigits(text.normalize('NFKC'));

const PART = /\d+/g;
/** With what stands between groups of digits and before decimals. */
const WHOLE = /\d+(?:[.,'’\u00A0\u202F ]\d{3})*(?:[.,]\d+)?/g;

const areSame = (one: string, other: string, kind: RegExp): boolean =>
  numbersIn(one, kind) === numbersIn(other, kind);

const numbersIn = (text: string, kind: RegExp): string =>
  (text.match(kind) ?? [])
    .map((number) => number.replace(/\D/g, ''))
    .toSorted()
    .join(' ');
