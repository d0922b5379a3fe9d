/*
 * Runs two rounds of guessing a secret code, in which the players swap roles. The last round in
 * `rounds` is the one in play, and whether its code is set decides who moves and which type of
 * move is allowed. `apply` adds hints to each guess and opens the second round when the first is
 * over. `result` waits for both, and `view` keeps a code from others until its round ends.
 */
import {
  type GameRules,
  otherPlayer,
  refusedMove,
  resultByCount,
  type Seat,
} from '#shared/games/game-rules.ts';
import type { CodeGuess, CodeRound, GameBoards } from '#shared/records/games.ts';
import type { TwoPlayerMove } from '#shared/rules/games.ts';
import { codeColours, codeGuessLimit } from '#shared/vocabulary/games.ts';

type State = { rounds: CodeRound[] };

const openRound = (setter: Seat): CodeRound => ({ setter, code: null, guesses: [], solved: false });
const isOver = ({ solved, guesses }: CodeRound) => solved || guesses.length === codeGuessLimit;

/** A colour that comes twice counts only as often as both codes have it. */
export function codeHints(
  code: readonly number[],
  guess: readonly number[],
): Pick<CodeGuess, 'exact' | 'colour'> {
  const exact = guess.filter((colour, place) => code[place] === colour).length;
  const count = (list: readonly number[], colour: number) => list.filter((one) => one === colour).length;
  // The index is the colour; the entries themselves are not read. For code 0 0 1 2 and guess 0 1 0
  // 0, colour 0 gives min(2, 3) = 2 and colour 1 gives 1. Of these 3 one is exact, which leaves 2.
  const common = codeColours
    .map((_, colour) => Math.min(count(code, colour), count(guess, colour)))
    .reduce((sum, one) => sum + one, 0);
  return { exact, colour: common - exact };
}

/**
 * The fallback satisfies the type: `initial` and `apply` both leave at least one round.
 */
const current = ({ rounds }: State) => rounds.at(-1) ?? openRound(0);
const toMove = (state: State): Seat => {
  const { setter, code } = current(state);
  return code ? otherPlayer(setter) : setter;
};

/** Each sets a code once. Whoever needs fewer guesses wins; a code that was not found counts as one guess more. */
export const codeRules: GameRules<State, TwoPlayerMove<'code'>, GameBoards['code']> = {
  kind: 'code',
  initial: () => ({ rounds: [openRound(0)] }),
  toMove,
  apply: (state, move, seat) => {
    if (toMove(state) !== seat) throw refusedMove('not_your_turn');
    const round = current(state);
    const earlier = state.rounds.slice(0, -1);
    if (move.type === 'set') {
      // Reached when the guesser, whose turn it is, sends a code to set instead of a guess.
      if (round.code) throw refusedMove('illegal');
      return { rounds: [...earlier, { ...round, code: move.code }] };
    }
    if (!round.code) throw refusedMove('illegal');
    const hints = codeHints(round.code, move.code);
    const solved = hints.exact === round.code.length;
    const guessed = { ...round, solved, guesses: [...round.guesses, { code: move.code, ...hints }] };
    // Only the first round has none before it, so a third never opens. The guesser sets the next
    // code, and so moves twice in a row.
    const hasNext = isOver(guessed) && earlier.length === 0;
    return { rounds: [...earlier, guessed, ...(hasNext ? [openRound(otherPlayer(round.setter))] : [])] };
  },
  result: ({ rounds: [first, second] }) => {
    if (!first || !second || !isOver(second)) return null;
    // Counts are negated because the higher one wins: 2 guesses against 1 become -2 and -1.
    const tries = ({ solved, guesses }: CodeRound) => guesses.length + (solved ? 0 : 1);
    // Who sets one code guesses the other.
    return resultByCount([-tries(second), -tries(first)], 'tries');
  },
  // Guesses and their hints stay visible to everybody; only the code is held back.
  view: ({ rounds }, viewer) => ({
    rounds: rounds.map((round) =>
      round.setter === viewer || isOver(round) ? round : { ...round, code: null },
    ),
  }),
};
