import { folded } from '#server/core/word-parts.ts';
import { fileSearchLimits as limits } from '#shared/vocabulary/sibbo.ts';

/** So much stands before the first word of a long line. */
const BEFORE = 80;

/** A word that somebody looks for: without accents, and as they typed it. */
type Sought = { word: string; typed: string };

/** Of the words, those that stand in the text, and the line that has most of them. */
export function passageWith(
  text: string,
  sought: readonly Sought[],
): { found: readonly string[]; line: string | null } {
  if (text === '' || sought.length === 0) return { found: [], line: null };
  // Nearly always they stand there as they were typed, and taking the accents off a book takes ten times as long.
  const small = text.toLowerCase();
  const isAsTyped = sought.every(({ typed }) => small.includes(typed));
  const where = isAsTyped ? small : folded(text);
  const found = sought
    .map(({ word, typed }) => ({ word, shape: isAsTyped ? typed : word }))
    .filter(({ shape }) => where.includes(shape));
  // Neither changes where lines end.
  const lines = where.split('\n');
  const wordsOn = (at: number) => found.filter(({ shape }) => lines[at]?.includes(shape)).length;
  const [best] = found
    .map(({ shape }) => lines.findIndex((line) => line.includes(shape)))
    .toSorted((one, other) => wordsOn(other) - wordsOn(one) || one - other);
  const words = found.map(({ word }) => word);
  if (best === undefined) return { found: words, line: null };
  const line = text.split('\n')[best] ?? '';
  const first = Math.min(
    ...found.map(({ shape }) => lines[best]?.indexOf(shape) ?? -1).filter((at) => at >= 0),
  );
  const start = line.length > limits.line ? Math.max(0, first - BEFORE) : 0;
  return { found: words, line: line.slice(start, start + limits.line) };
}
