/** What Letter Grid and Anagram Sprint share: words that players find, and what they are worth. */
import { GameRuleError } from '#shared/games/game-rules.ts';
import type { FoundWord, GroupViews } from '#shared/records/group-games.ts';
import type { Play } from '../group-rules.ts';
import { isWord } from '../public/word-list.ts';

/** In the order in which each player found them. */
export type Finds = { letters: string; found: Record<string, string[]> };

/** By length, from three letters on; what is longer is worth as much as the last. */
const POINTS = [1, 1, 2, 3, 5, 11];
export const pointsOf = (word: string): number => POINTS[Math.min(word.length - 3, POINTS.length - 1)] ?? 0;

/** `isThere`: whether the letters give the word. */
export function withWord<State extends Finds>(
  play: Play<State>,
  player: string,
  typed: string,
  isThere: (letters: string, word: string) => boolean,
): Play<State> {
  const word = typed.toLowerCase();
  const { state } = play;
  const mine = state.found[player] ?? [];
  if (mine.includes(word)) return play;
  if (!isThere(state.letters, word)) throw new GameRuleError(`The letters do not give “${word}”.`);
  if (!isWord(word)) throw new GameRuleError(`“${word}” is not in the word list.`);
  return { ...play, state: { ...state, found: { ...state.found, [player]: [...mine, word] } } };
}

/** What nobody sees before the end: the others' words. */
export function findsFor<Word extends FoundWord>(
  { players, endsAt, isOver, state: { found } }: Play<Finds>,
  viewer: string | null,
  worth: (word: string) => Word,
): Omit<GroupViews['anagram'], 'letters' | 'results'> & { results: { id: string; words: Word[] }[] | null } {
  const wordsOf = (id: string) => found[id] ?? [];
  return {
    endsAt,
    mine: wordsOf(viewer ?? ''),
    counts: players.filter((id) => id !== viewer).map((id) => ({ id, n: wordsOf(id).length })),
    results: isOver ? players.map((id) => ({ id, words: wordsOf(id).map(worth) })) : null,
  };
}

export const sumOf = (words: readonly FoundWord[]): number =>
  words.reduce((sum, { points }) => sum + points, 0);
