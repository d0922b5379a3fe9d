import { wordsIn } from '../searching/parts.ts';
import type { ReadText } from './reading-task.ts';

/** Of one file. Whoever looks for what stands on page 500 knows more of it. */
export const MOST_LETTERS = 500_000;

/** A text as it is kept: its lines, without what only shapes them. */
export function keptText(given: string): ReadText {
  const text = given
    .slice(0, MOST_LETTERS)
    .toWellFormed()
    .split(/\r?\n|\p{Cc}{2,}/u)
    .map((line) => line.replaceAll(/[\s\p{Cc}]+/gu, ' ').trim())
    .filter(Boolean)
    .join('\n');
  return { text, words: [...wordsIn(text)].join(' ') };
}
