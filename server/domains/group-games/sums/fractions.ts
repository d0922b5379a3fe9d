/** What players write to reach a target, counted in fractions: 8 / (3 - 8 / 3) is 24, not 23.99…. */
import { GameRuleError } from '#shared/games/game-rules.ts';

export type Fraction = readonly [top: number, bottom: number];

/** Signs as people type them and as they are pasted. */
const operators: Readonly<Record<string, '+' | '-' | 'x' | '/'>> = {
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

const unreadable = () => new GameRuleError('That sum cannot be read. Use the numbers, + - x / and brackets.');

/** Throws a `GameRuleError` for what is no sum, and for numbers that are not there or are used twice. */
export function valueOf(text: string, numbers: readonly number[]): Fraction {
  const tokens = text.match(/\d+|\S/g) ?? [];
  const unused = [...numbers];
  for (const token of tokens) {
    if (!/^\d/.test(token)) continue;
    const place = unused.indexOf(Number(token));
    if (place === -1) throw new GameRuleError(`Use each of ${numbers.join(', ')} once, and no other number.`);
    unused.splice(place, 1);
  }

  let next = 0;
  const operator = () => operators[tokens[next] ?? ''];
  const sum = (): Fraction => {
    let value = product();
    for (let sign = operator(); sign === '+' || sign === '-'; sign = operator()) {
      next += 1;
      value = counted(value, sign, product());
    }
    return value;
  };
  const product = (): Fraction => {
    let value = single();
    for (let sign = operator(); sign === 'x' || sign === '/'; sign = operator()) {
      next += 1;
      value = counted(value, sign, single());
    }
    return value;
  };
  const single = (): Fraction => {
    const token = tokens[next] ?? '';
    const sign = operator();
    next += 1;
    if (/^\d/.test(token)) return [Number(token), 1];
    if (sign === '-') return counted([0, 1], '-', single());
    if (token !== '(') throw unreadable();
    const inside = sum();
    if (tokens[next] !== ')') throw unreadable();
    next += 1;
    return inside;
  };
  const value = sum();
  if (next < tokens.length) throw unreadable();
  return value;
}

/** With so few and small numbers the fractions need not be shortened. */
const counted = ([a, b]: Fraction, sign: '+' | '-' | 'x' | '/', [c, d]: Fraction): Fraction => {
  if (sign === '+') return [a * d + c * b, b * d];
  if (sign === '-') return [a * d - c * b, b * d];
  if (sign === 'x') return [a * c, b * d];
  if (c === 0) throw new GameRuleError('Nothing can be divided by 0.');
  return [a * d, b * c];
};

export const isWhole = ([top, bottom]: Fraction, number: number): boolean => top === number * bottom;
