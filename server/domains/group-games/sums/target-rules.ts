/** Target Number: whoever first reaches the target has the round, and three rounds are enough. */
import type { GroupViews } from '#shared/records/group-games.ts';
import { firstPhase, type GroupRules, nextPhase, over, type Play } from '../group-rules.ts';
import { isWhole, valueOf } from './fractions.ts';
import { makeTargetPuzzle, type TargetPuzzle } from './target-puzzle.ts';

type State = {
  puzzles: TargetPuzzle[];
  /** In the pause after a round, the next one is already counted. */
  isPause: boolean;
  /** What each player tried in this round. */
  tries: Record<string, string[]>;
  /**
   * One entry for each finished round, won or not. Its length is therefore also the place of the
   * current puzzle.
   */
  history: GroupViews['target']['history'];
};

const ROUNDS = 5;
const ROUNDS_TO_WIN = 3;
const ROUND_MS = 45_000;
const PAUSE_MS = 5000;

const roundName = (count: number) => `round ${count} of ${ROUNDS}`;

/**
 * Rounds and pauses take turns, and timeUp ends both. A right answer ends a round early.
 */
export const targetRules: GroupRules<'target', State> = {
  begin: (given) => {
    const puzzles = Array.from({ length: ROUNDS }, () => makeTargetPuzzle());
    return firstPhase(given, roundName(1), ROUND_MS, { puzzles, isPause: false, tries: {}, history: [] });
  },
  move: (play, player, { expr }, at) => {
    const { state } = play;
    const puzzle = state.puzzles[state.history.length];
    const text = expr.trim();
    const mine = state.tries[player] ?? [];
    // This has to come before the sum is read: in a pause the puzzle is already the next one,
    // which players have not seen. The same text twice in a row counts as one try.
    if (!puzzle || state.isPause || mine.at(-1) === text) return play;
    // A sum that cannot be read, or that uses other numbers, throws here and so does not count as
    // a try.
    if (isWhole(valueOf(text, puzzle.numbers), puzzle.target))
      return endRound(play, { winner: player, solution: text }, at);
    return { ...play, state: { ...state, tries: { ...state.tries, [player]: [...mine, text] } } };
  },
  timeUp: (play, at) => {
    const { isPause, history, puzzles } = play.state;
    if (!isPause) {
      return endRound(play, { winner: null, solution: puzzles[history.length]?.solution ?? '' }, at);
    }
    const state = { ...play.state, isPause: false, tries: {} };
    // After round 1 the history holds one entry, so this names round 2. Tries are cleared only now
    // and stay countable during the pause.
    return nextPhase(play, roundName(history.length + 1), ROUND_MS, at, state);
  },
  merit: ({ state: { history } }, player) => [history.filter(({ winner }) => winner === player).length],
  view: ({ state, endsAt, isOver }, viewer) => {
    const puzzle = state.puzzles[state.history.length];
    const isRunning = puzzle && !state.isPause && !isOver && endsAt !== null;
    return {
      current: isRunning ? { numbers: puzzle.numbers, target: puzzle.target, endsAt } : null,
      myTries: state.tries[viewer ?? '']?.length ?? 0,
      history: state.history,
    };
  },
};

function endRound(
  play: Play<State>,
  result: { winner: string | null; solution: string },
  at: number,
): Play<State> {
  const { puzzles, history: earlier } = play.state;
  const { numbers = [], target = 0 } = puzzles[earlier.length] ?? {};
  const history = [...earlier, { numbers, target, ...result }];
  // A round that nobody won has null as its winner, which gives 0 here, so unsolved rounds never
  // add up to a win.
  const won = history.filter(({ winner }) => winner !== null && winner === result.winner).length;
  const state = { ...play.state, isPause: true, history };
  // A decided game ends without a pause. Otherwise the pause keeps the name of the round just
  // played.
  if (history.length === ROUNDS || won === ROUNDS_TO_WIN) return over(play, state);
  return nextPhase(play, play.phase, PAUSE_MS, at, state);
}
