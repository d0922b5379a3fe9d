/** Number Place and Cage Sums: everyone fills a grid of their own, and whoever has it right first wins. */

import { GameRuleError, refusedMove } from '#shared/games/game-rules.ts';
import type { Cage, GroupViews } from '#shared/records/group-games.ts';
import { MINUTE_MS } from '#shared/vocabulary/durations.ts';
import type { CagesSize, PlaceDifficulty } from '#shared/vocabulary/games.ts';
import { firstPhase, type GroupRules, over, type Play } from '../group-rules.ts';
import { oneOf } from '../public/chance.ts';
import { makeCagesPuzzle } from './cage-sums.ts';
import { makePlacePuzzle } from './number-place.ts';

/**
 * What one player has done. The grid holds only their own entries: 0 is an empty cell, and a cell
 * with a given digit stays 0 too.
 */
type Own = {
  grid: number[];
  /**
   * How many entries the last check found wrong. A new entry or a hint sets it back to null, since
   * the count may no longer be true.
   */
  wrong: number | null;
  hintsLeft: number;
  /** In ms. */
  solvedAt: number | null;
  gaveUp: boolean;
};
/**
 * The solution stands beside the puzzle and not in it: the view of Cage Sums spreads the whole
 * puzzle to every viewer, and would give away a solution kept there.
 */
type Race<Puzzle> = { puzzle: Puzzle; solution: number[]; own: Record<string, Own> };

const HINTS = 3;
const placeMinutes: Record<PlaceDifficulty, number> = { easy: 30, medium: 45, hard: 60 };
const CAGES_MINUTES = 20;

type PlaceRace = Race<{ givens: number[]; difficulty: PlaceDifficulty }>;
type CagesRace = Race<{ size: CagesSize; cages: Cage[] }>;

export const placeRules: GroupRules<'place', PlaceRace> = {
  begin: (given) => {
    const { difficulty = 'easy' } = given.options;
    const { givens, solution } = makePlacePuzzle(difficulty);
    const race = newRace({ givens, difficulty }, solution, given.players);
    return firstPhase(given, 'solving', placeMinutes[difficulty] * MINUTE_MS, race);
  },
  move: (play, player, move, at) => changeOwn(play, player, move, at, play.state.puzzle.givens),
  // Whoever has not solved it by then keeps `solvedAt` at null and gets the lowest merit.
  timeUp: (play) => over(play),
  leave: withoutOne,
  merit,
  view: (play, viewer) => {
    const { givens, difficulty } = play.state.puzzle;
    return { givens, difficulty, ...viewOf(play, viewer, givens) };
  },
};

export const cagesRules: GroupRules<'cages', CagesRace> = {
  begin: (given) => {
    const { size, cages, solution } = makeCagesPuzzle(given.options.size ?? 4);
    const race = newRace({ size, cages }, solution, given.players);
    return firstPhase(given, 'solving', CAGES_MINUTES * MINUTE_MS, race);
  },
  // Cage Sums has no given digits, so the empty default for `givens` leaves every cell open.
  move: (play, player, move, at) => changeOwn(play, player, move, at),
  timeUp: (play) => over(play),
  leave: withoutOne,
  merit,
  view: (play, viewer) => ({ ...play.state.puzzle, ...viewOf(play, viewer) }),
};

function newRace<Puzzle>(puzzle: Puzzle, solution: number[], players: readonly string[]): Race<Puzzle> {
  const nothingYet = (): Own => ({
    grid: solution.map(() => 0),
    wrong: null,
    hintsLeft: HINTS,
    solvedAt: null,
    gaveUp: false,
  });
  return { puzzle, solution, own: Object.fromEntries(players.map((id) => [id, nothingYet()])) };
}

type PuzzleMove = { type: 'set'; cell: number; value: number } | { type: 'hint' | 'check' | 'give_up' };

/**
 * One move of one player: changeOf works out their new state, which is compared with the solution
 * and stamped with the time if it is right. The race goes on after the first solver, until every
 * player has solved it or given up.
 */
function changeOwn<Puzzle>(
  play: Play<Race<Puzzle>>,
  player: string,
  move: PuzzleMove,
  at: number,
  givens: readonly number[] = [],
): Play<Race<Puzzle>> {
  const { solution, own } = play.state;
  const mine = own[player];
  if (!mine) throw refusedMove('illegal');
  // The last move again, whose answer got lost, or one from another window.
  if (isThrough(mine)) return play;
  const changed = changeOf(mine, move, solution, givens);
  // A given digit counts before the player's entry, which is 0 there. Where nothing is given, the
  // entry itself must be right. A hint that fills the last cell therefore solves the grid as well.
  const isSolved = solution.every((value, cell) => value === (givens[cell] || changed.grid[cell]));
  const state = {
    ...play.state,
    own: { ...own, [player]: isSolved ? { ...changed, solvedAt: at } : changed },
  };
  return endIfThrough({ ...play, state });
}

function changeOf(mine: Own, move: PuzzleMove, solution: readonly number[], givens: readonly number[]): Own {
  const isOpen = (cell: number) => !givens[cell];
  // An empty open cell is wrong too, as 0 is in no solution. Hints rely on this to fill empty
  // cells; the check leaves these out with `value > 0`.
  const isWrong = (value: number, cell: number) => isOpen(cell) && value !== solution[cell];
  if (move.type === 'set') {
    const { cell, value } = move;
    // The root of the number of cells is the largest digit: 81 cells allow up to 9, 16 cells up to
    // 4. A value of 0 passes and empties the cell.
    if (cell >= solution.length || value > Math.sqrt(solution.length) || !isOpen(cell)) {
      throw refusedMove('illegal');
    }
    return { ...mine, wrong: null, grid: mine.grid.with(cell, value) };
  }
  if (move.type === 'hint') {
    if (mine.hintsLeft === 0) throw new GameRuleError('You have no hints left.');
    // There is something to choose from, or oneOf would throw: a grid with no wrong or empty cell
    // is solved, and changeOwn turns its player away before this.
    const cell = oneOf([...mine.grid.keys()].filter((cell) => isWrong(mine.grid[cell] ?? 0, cell)));
    const grid = mine.grid.with(cell, solution[cell] ?? 0);
    return { ...mine, wrong: null, hintsLeft: mine.hintsLeft - 1, grid };
  }
  if (move.type === 'give_up') return { ...mine, gaveUp: true };
  // Tells only how many entries are wrong, not which, and costs no hint.
  return { ...mine, wrong: mine.grid.filter((value, cell) => value > 0 && isWrong(value, cell)).length };
}

const isThrough = ({ solvedAt, gaveUp }: Own) => solvedAt !== null || gaveUp;

function endIfThrough<Puzzle>(play: Play<Race<Puzzle>>): Play<Race<Puzzle>> {
  // Everyone in `players` needs an entry in `own`, or isThrough would fail. Entries of people who
  // are not in `players` hold nothing up.
  const isOver = play.players.every((id) => isThrough(play.state.own[id] as Own));
  return isOver ? over(play) : play;
}

/**
 * Takes nobody out itself. It asks again whether all of `players` are through, as the race may
 * have been waiting for just one.
 */
function withoutOne<Puzzle>(play: Play<Race<Puzzle>>): Play<Race<Puzzle>> {
  return endIfThrough(play);
}

/**
 * Pairs to compare number by number, the higher one being better. Solved at 1000 gives [1, -1000],
 * which beats [1, -2000]; the leading 1 keeps both above the [0, 0] of an unsolved grid.
 */
function merit({ state: { own } }: Play<Race<unknown>>, player: string): readonly [number, number] {
  const solvedAt = own[player]?.solvedAt ?? null;
  return solvedAt === null ? [0, 0] : [1, -solvedAt];
}

/**
 * The solution goes out only when the race is over or to a viewer who gave up. Of the others one
 * sees how far they are, never their grids. A viewer without an entry gets no grid and no hints.
 */
function viewOf(
  { players, isOver, state }: Play<Race<unknown>>,
  viewer: string | null,
  givens: readonly number[] = [],
): Omit<GroupViews['cages'], 'size' | 'cages'> {
  const { solution, own } = state;
  const mine = viewer === null ? undefined : own[viewer];
  // Added to each player's own entries: 40 given digits and 5 entries show as 45 filled. No cell
  // counts twice, because a given cell takes no entry.
  const given = givens.filter((digit) => digit > 0).length;
  return {
    ...(mine && { grid: mine.grid }),
    solution: isOver || mine?.gaveUp ? solution : null,
    done: mine ? mine.solvedAt !== null : false,
    wrong: mine?.wrong ?? null,
    hintsLeft: mine?.hintsLeft ?? 0,
    others: players
      .filter((id) => id !== viewer)
      .map((id) => ({
        id,
        filled: given + (own[id]?.grid.filter((value) => value > 0).length ?? 0),
        done: own[id]?.solvedAt != null,
      })),
  };
}
