/** Calculations, checked and worked out without an AI engine. */

import { checkNumbers } from '#server/domains/assistant/public/numbers.ts';
import type { AgentEngineInput } from '#shared/rules/sibbo-engine.ts';
import { answer, unsure } from './plain-answers.ts';

export function numbers(words: string): object {
  const checked = checkNumbers(words);
  if (checked.length === 0) return unsure('I found no calculation in there. Write it like 12 x 40 = 480.');
  // Three calculations of which two are not ok give "2 are not quite right." Without any wrong
  // one, the praise is kept for those who gave a result themselves; whoever only asked is told
  // what it comes to.
  const wrong = checked.filter(({ ok }) => !ok).length;
  const right = checked.some(({ told }) => told) ? 'All of it is right.' : 'This is what it comes to.';
  const text =
    wrong === 0 ? right : wrong === 1 ? 'One is not quite right.' : `${wrong} are not quite right.`;
  return answer(text, { mood: 'numbers', numbers: checked });
}

/**
 * The words before the number are optional, so this fits "12 x 40" as well, with nothing to take
 * away. A digit has to follow, after a currency sign or bracket at most, so "What is ticket #2
 * about?" is no sum.
 */
const ASKING =
  /^(?:(?:what(?:['’]s| is| are)|how much (?:is|are)|calculate|work out|add up|check|is|are|was (?:ist|sind|macht)|wie ?viel (?:ist|sind|macht)|ist|sind|كم(?: يساوي)?|ما ناتج) )?(?=[$€£¥(]?[\d٠-٩])/i;

/** "12 x 40" is a calculation also where nobody said so. */
export function sums({ words }: AgentEngineInput): object | undefined {
  if (!ASKING.test(words)) return undefined;
  const sum = words.replace(ASKING, '');
  // Words become signs only between numbers: "20% of 50" turns into "20% x 50".
  const inSigns = sum
    .replaceAll(/(?<=\d) ?% of (?=[$€£¥]?\d)/gi, '% x ')
    .replaceAll(/(?<=\d) (?:times|multiplied by) (?=[$€£¥]?\d)/gi, ' x ')
    .replaceAll(/(?<=\d) divided by (?=[$€£¥]?\d)/gi, ' / ')
    .replaceAll(/(?<=\d) plus (?=[$€£¥]?\d)/gi, ' + ')
    .replaceAll(/(?<=\d) minus (?=[$€£¥]?\d)/gi, ' - ');
  // The sentence as written comes first, and the one with signs is used only where that held no
  // calculation.
  const written = [sum, inSigns].find((one) => checkNumbers(one).length > 0);
  return written === undefined ? undefined : numbers(written);
}
