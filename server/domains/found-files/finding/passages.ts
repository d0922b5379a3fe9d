import { folded } from '#server/core/word-parts.ts';
import { sibboAgentLimits as limits } from '#shared/vocabulary/sibbo.ts';

/** So much stands before the first word of a long line. */
const BEFORE = 80;

/** Of the words, those that stand in the text, and the line that has most of them. */
export function passageWith(
  text: string,
  words: readonly string[],
): { found: readonly string[]; line: string | null } {
  if (text === '') return { found: [], line: null };
  // Nearly always this finds them, and it takes a tenth of the time.
  const plain = text.toLowerCase();
  const searched = plain.length === text.length && words.every((word) => plain.includes(word)) ? plain : null;
  const where = searched ?? folded(text);
  const found = words.filter((word) => where.includes(word));
  // Folding changes no line: they are the same ones in both.
  const lines = text.split('\n');
  const same = where.split('\n');
  const hits = found.map((word) => same.findIndex((line) => line.includes(word))).filter((at) => at >= 0);
  const wordsOn = (at: number) => found.filter((word) => same[at]?.includes(word)).length;
  const [best] = hits.toSorted((one, other) => wordsOn(other) - wordsOn(one) || one - other);
  if (best === undefined) return { found, line: null };
  const starts = found.map((word) => same[best]?.indexOf(word) ?? -1).filter((at) => at >= 0);
  const start = Math.max(0, Math.min(...starts) - BEFORE);
  const line = lines[best] ?? '';
  return { found, line: line.slice(line.length > limits.fileLine ? start : 0).slice(0, limits.fileLine) };
}
