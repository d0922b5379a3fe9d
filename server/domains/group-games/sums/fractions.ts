/** What players write to reach a target, counted in fractions: 8 / (3 - 8 / 3) is 24, not 23.99…. */
import { GameRuleError } from '#shared/games/game-rules.ts';
import { type Fraction, SumError, workOut } from '#shared/texts/sums.ts';

const unreadable = () => new GameRuleError('That sum cannot be read. Use the numbers, + - x / and brackets.');

/** Throws a `GameRuleError` for what is no sum, and for numbers that are not there or are used twice. */
export function valueOf(text: string, numbers: readonly number[]): Fraction {
  const unused = [...numbers];
  for (const number of text.match(/\d+/g) ?? []) {
    const place = unused.indexOf(Number(number));
    if (place === -1) throw new GameRuleError(`Use each of ${numbers.join(', ')} once, and no other number.`);
    unused.splice(place, 1);
  }
  // 5% and 2.5 would make other numbers of those.
  if (/[%.,$€£¥]/.test(text)) throw unreadable();
  try {
    return workOut(text);
  } catch (error) {
    if (!(error instanceof SumError)) throw error;
    throw error.why === 'divided_by_0' ? new GameRuleError('Nothing can be divided by 0.') : unreadable();
  }
}

export const isWhole = ([top, bottom]: Fraction, number: number): boolean => top === BigInt(number) * bottom;
