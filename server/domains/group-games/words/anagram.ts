/** Anagram Sprint: words from the letters of a word of seven. What two found counts for both. */

import { firstPhase, type GroupRules, over } from '../group-rules.ts';
import { oneOf, type Random, shuffled } from '../public/chance.ts';
import { commonWords, readWordsAhead } from '../public/word-list.ts';
import { type Finds, findsFor, pointsOf, sumOf, withWord } from './found-words.ts';

const SPRINT_MS = 90_000;
/**
 * The word of seven is itself a common word, so it counts as one of these.
 */
const FEWEST_WORDS = 25;

export const anagramRules: GroupRules<'anagram', Finds> = {
  prepare: readWordsAhead,
  begin: (given) => firstPhase(given, 'playing', SPRINT_MS, { letters: makeAnagram(), found: {} }),
  move: (play, player, { word }) => withWord(play, player, word, isMadeOf),
  timeUp: (play) => over(play),
  // Nothing is taken off for words that others found too.
  merit: ({ state: { found } }, player) => [sumOf((found[player] ?? []).map(worth))],
  view: (play, viewer) => ({ letters: play.state.letters, ...findsFor(play, viewer, worth) }),
};

const worth = (word: string) => ({ word, points: pointsOf(word) });

/**
 * Draws again until the shuffled letters differ from the word and give enough common words. It
 * ends only if the list has a word of seven that can meet this.
 */
export function makeAnagram(random?: Random): string {
  const common = commonWords();
  const sevens = common.filter((word) => word.length === 7);
  for (;;) {
    const word = oneOf(sevens, random);
    const letters = shuffled(Array.from(word), random).join('');
    if (letters !== word && common.filter((one) => isMadeOf(letters, one)).length >= FEWEST_WORDS)
      return letters;
  }
}

/** Uses each letter as often as it is there. */
export function isMadeOf(letters: string, word: string): boolean {
  const left = Array.from(letters);
  for (const letter of word) {
    const place = left.indexOf(letter);
    if (place === -1) return false;
    // A used letter is taken away: “catoxyz” gives “coat”, but not “tact”, which needs a second t.
    left.splice(place, 1);
  }
  return true;
}
