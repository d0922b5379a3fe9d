/** Sums as people write them, worked out in fractions: 3 x 1.1 is 3.3, and not 3.3000000000000003. */

/** The bottom is never 0. */
export type Fraction = readonly [top: bigint, bottom: bigint];

export class SumError extends Error {
  readonly why: 'unreadable' | 'divided_by_0';
  constructor(why: SumError['why']) {
    super(why);
    this.why = why;
  }
}

/** Signs as people type them and as they are pasted. */
const OPERATORS: Readonly<Record<string, '+' | '-' | 'x' | '/'>> = {
  '+': '+',
  '-': '-',
  '−': '-',
  '–': '-',
  x: 'x',
  X: 'x',
  '*': 'x',
  '×': 'x',
  '·': 'x',
  '/': '/',
  '÷': '/',
  ':': '/',
};

/** Thousands may have commas between them. */
const TOKENS = /(?:\d{1,3}(?:,\d{3})+(?!\d)|\d+)(?:\.\d+)?|[^\s$€£¥]/g;
const HUNDREDTH: Fraction = [1n, 100n];

/** "100 + 5%" adds 5% of what stands before it. Throws a `SumError` for what is no sum. */
export function workOut(text: string): Fraction {
  const tokens = text.match(TOKENS) ?? [];
  let next = 0;
  const operator = () => OPERATORS[tokens[next] ?? ''];
  const sum = (): Fraction => {
    let [value] = product();
    for (let sign = operator(); sign === '+' || sign === '-'; sign = operator()) {
      next += 1;
      const [other, isShare] = product();
      value = counted(value, sign, isShare ? counted(value, 'x', other) : other);
    }
    return value;
  };
  /** `isShare`: it is nothing but a percentage. */
  const product = (): [value: Fraction, isShare: boolean] => {
    let [value, isShare] = factor();
    for (let sign = operator(); sign === 'x' || sign === '/'; sign = operator()) {
      next += 1;
      value = counted(value, sign, factor()[0]);
      isShare = false;
    }
    return [value, isShare];
  };
  const factor = (): [value: Fraction, isShare: boolean] => {
    const value = single();
    if (tokens[next] !== '%') return [value, false];
    next += 1;
    return [counted(value, 'x', HUNDREDTH), true];
  };
  const single = (): Fraction => {
    const token = tokens[next] ?? '';
    const sign = operator();
    next += 1;
    if (/^\d/.test(token)) return fractionOf(token);
    if (sign === '-') return counted([0n, 1n], '-', single());
    if (token !== '(') throw new SumError('unreadable');
    const inside = sum();
    if (tokens[next] !== ')') throw new SumError('unreadable');
    next += 1;
    return inside;
  };
  const value = sum();
  if (next < tokens.length) throw new SumError('unreadable');
  return value;
}

function fractionOf(number: string): Fraction {
  const [whole = '', decimals = ''] = number.replaceAll(',', '').split('.');
  return [BigInt(whole + decimals), 10n ** BigInt(decimals.length)];
}

function counted([a, b]: Fraction, sign: '+' | '-' | 'x' | '/', [c, d]: Fraction): Fraction {
  if (sign === '+') return [a * d + c * b, b * d];
  if (sign === '-') return [a * d - c * b, b * d];
  if (sign === 'x') return [a * c, b * d];
  if (c === 0n) throw new SumError('divided_by_0');
  return c < 0n ? [-a * d, b * -c] : [a * d, b * c];
}

/** So many of a hundredth, a thousandth…: the nearest, and of two the one further from 0. */
export function roundedTo(digits: number, [top, bottom]: Fraction): bigint {
  const size = (top < 0n ? -top : top) * 10n ** BigInt(digits);
  const nearest = (2n * size + bottom) / (2n * bottom);
  return top < 0n ? -nearest : nearest;
}

/** How many decimals tell all of it; nothing where `most` of them do not. */
export function decimalsOf([top, bottom]: Fraction, most: number): number | undefined {
  for (let digits = 0; digits <= most; digits += 1) {
    if ((top * 10n ** BigInt(digits)) % bottom === 0n) return digits;
  }
  return undefined;
}
