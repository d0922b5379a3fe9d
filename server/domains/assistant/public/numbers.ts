/** Calculations that people write, worked out anew: "12 x 40 = 480", "3 jobs at $450 plus 5% GST". */
import { inPlainDigits } from '#shared/texts/plain-digits.ts';
import { decimalsOf, type Fraction, roundedTo, SumError, workOut } from '#shared/texts/sums.ts';
import { SIBBO_ASK_LIMITS as limits } from '#shared/vocabulary/sibbo.ts';

/** `told`: they said what comes out. */
export type CheckedNumber = { said: string; working: string; answer: string; ok: boolean; told: boolean };

const CURRENCY = '[$€£¥]';
const NUMBER = String.raw`(?:${CURRENCY}\s?)?(?:\d{1,3}(?:,\d{3})+(?!\d)|\d+)(?:\.\d+)?(?:\s?${CURRENCY})?`;
const SIGN = String.raw`[-−+*/x×÷]`;
const RESULT = String.raw`[-−]?\s*${NUMBER}`;
const VALUE = String.raw`(?:\(\s*)*${NUMBER}(?:\s?%)?(?:\s*\))*`;
const SUM = new RegExp(
  String.raw`(?<![\d.,])(${VALUE}(?:\s*${SIGN}\s*${VALUE})+)(?:\s*=\s*(${RESULT}))?`,
  'g',
);
const SALE = new RegExp(
  String.raw`(\d+)\s+[\p{L} ]{1,40}?\s(?:at|@|for)\s+(${NUMBER})(?:\s+each)?(?:\s+(plus|less|minus)\s+(\d+(?:\.\d+)?)%(?:\s+[A-Z]{2,5}\b)?)?(?:[\p{L} ]{0,20}?=\s*(${NUMBER}))?`,
  'gu',
);

/** Those that plain rules find. */
export function checkNumbers(text: string): CheckedNumber[] {
  const typed = inPlainNumbers(text);
  if (hasDecimalCommas(typed)) return withDecimalCommas(typed);
  const checked = withDecimalPoints(typed);
  if (!mayHaveDecimalCommas(typed) || checked.every(({ ok }) => ok)) return checked;
  // Whoever writes 1.200 + 300 = 1.500 means thousands.
  const otherwise = withDecimalCommas(typed);
  return otherwise.every(({ ok }) => ok) ? otherwise : checked;
}

const inPlainNumbers = (text: string): string =>
  inPlainDigits(text).replaceAll('٫', '.').replaceAll('٬', ',');

/** 40,5 and 1.234,50 and 1.234.567: a comma before anything but three digits, or points where commas stand elsewhere. */
const hasDecimalCommas = (text: string): boolean =>
  /\d,(?!\d{3}(?!\d))\d|(?<!\d)0,\d|\d\.\d{3}[.,]\d/.test(text);
const mayHaveDecimalCommas = (text: string): boolean =>
  /\d\.\d/.test(text) && !/\d\.(?!\d{3}(?!\d))\d/.test(text);

const swapped = (text: string): string => text.replaceAll(/[.,]/g, (mark) => (mark === '.' ? ',' : '.'));

const withDecimalCommas = (text: string): CheckedNumber[] =>
  withDecimalPoints(swapped(text)).map(({ said, working, answer, ...check }) => ({
    ...check,
    said: swapped(said),
    working: swapped(working),
    answer: swapped(answer),
  }));

function withDecimalPoints(text: string): CheckedNumber[] {
  const sales = [...text.matchAll(SALE)].flatMap(([said, count = '', price = '', sign, rate = '0', told]) => {
    const tax = sign === undefined ? '' : ` ${sign === 'plus' ? '+' : '−'} ${rate}%`;
    return checkedNumber({ said, working: `${count} × ${price}${tax}`, told }) ?? [];
  });
  const sums = [...text.replaceAll(SALE, ' ').matchAll(SUM)].flatMap(
    ([said, working = '', told]) => checkedNumber({ said, working, told }) ?? [],
  );
  // As they stand in the text.
  return [...sales, ...sums]
    .toSorted((one, other) => text.indexOf(one.said) - text.indexOf(other.said))
    .slice(0, limits.numbers);
}

/** What somebody says comes out: "470", "about $470". `said`: all their words, which show how they write numbers. */
export function resultIn(text: string, said: string): string | undefined {
  const typed = inPlainNumbers(text);
  const hasCommas = mayHaveDecimalCommas(typed) || !typed.includes('.');
  const plain = hasCommas && hasDecimalCommas(`${typed} ${said}`) ? swapped(typed) : typed;
  return new RegExp(RESULT).exec(plain)?.[0];
}

const DECIMALS = { money: 2, most: 6 };

/** `working`: the calculation alone. `told`: what they said comes out. Nothing where that is no calculation. */
export function checkedNumber(given: {
  said: string;
  working: string;
  told?: string | undefined;
}): CheckedNumber | undefined {
  const [said, working] = [given.said.trim(), given.working.trim()];
  try {
    const value = workOut(working);
    const [currency = ''] = /[$€£¥]/.exec(working) ?? /[$€£¥]/.exec(said) ?? [];
    const digits = currency ? DECIMALS.money : (decimalsOf(value, DECIMALS.most) ?? DECIMALS.money);
    const plain = shown(roundedTo(digits, value), digits, currency);
    const answer = hasDecimalCommas(said) ? swapped(plain) : plain;
    // Half a number is a wrong one.
    if (answer.length > limits.answer || working.length > limits.working) return undefined;
    return {
      said: said.slice(0, limits.said).toWellFormed(),
      working,
      answer,
      ok: given.told === undefined || isRight(given.told, value),
      told: given.told !== undefined,
    };
  } catch (error) {
    if (error instanceof SumError) return undefined;
    throw error;
  }
}

/** Nobody writes down all of 10 / 3: two decimals are enough, and as many as they wrote. */
function isRight(told: string, value: Fraction): boolean {
  const theirs = workOut(told);
  const digits = Math.max(DECIMALS.money, decimalsOf(theirs, DECIMALS.most) ?? DECIMALS.most);
  return roundedTo(digits, theirs) === roundedTo(digits, value);
}

function shown(rounded: bigint, digits: number, currency: string): string {
  const size = String(rounded < 0n ? -rounded : rounded).padStart(digits + 1, '0');
  const whole = BigInt(size.slice(0, size.length - digits)).toLocaleString('en');
  const decimals = digits > 0 ? `.${size.slice(-digits)}` : '';
  return `${rounded < 0n ? '−' : ''}${currency}${whole}${decimals}`;
}
