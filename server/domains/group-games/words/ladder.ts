/** Word Ladder Race: from one word of four letters to another, a letter at a time. Fewest steps, then fastest. */
import { GameRuleError } from '#shared/games/game-rules.ts';
import { firstPhase, type GroupRules, over, type Play } from '../group-rules.ts';
import { type Ladder, makeLadder, whyNotNext } from '../public/word-ladder.ts';
import { readWordsAhead } from '../public/word-list.ts';

/**
 * The steps leave out the starting word, so their number is the number of changes made.
 */
type Climb = { steps: string[]; arrivedAt: number | null };
type State = Ladder & { climbs: Record<string, Climb> };

const RACE_MS = 120_000;
const MOST_STEPS = 30;
/** What arriving at the par is worth; every further step costs one point. */
const FULL_SCORE = 10;

/**
 * Shared by all who have not moved yet, so a climb is replaced and never changed in place.
 */
const nothingYet: Climb = { steps: [], arrivedAt: null };

export const ladderRules: GroupRules<'ladder', State> = {
  prepare: readWordsAhead,
  begin: (given) => firstPhase(given, 'playing', RACE_MS, { ...makeLadder(), climbs: {} }),
  move: (play, player, move, at) => {
    const { from, to, climbs } = play.state;
    const mine = climbs[player] ?? nothingYet;
    if (mine.arrivedAt !== null) return play;
    // Undo with no steps left changes nothing, since a slice of an empty list is empty.
    if (move.type === 'undo') return withClimb(play, player, { ...mine, steps: mine.steps.slice(0, -1) });
    const word = move.word.toLowerCase();
    const last = mine.steps.at(-1) ?? from;
    // A word sent twice is no step, and no error either.
    if (word === last) return play;
    const why = whyNotNext(last, word);
    if (why) throw new GameRuleError(why);
    // The thirtieth step is still taken and the next one refused. Undo is handled above, so it
    // works on a full ladder.
    if (mine.steps.length === MOST_STEPS)
      throw new GameRuleError('This ladder is long enough. Take some steps back.');
    return withClimb(play, player, { steps: [...mine.steps, word], arrivedAt: word === to ? at : null });
  },
  timeUp: (play) => over(play),
  leave: endIfAllArrived,
  merit: ({ state: { par, climbs } }, player) => {
    const { steps, arrivedAt } = climbs[player] ?? nothingYet;
    if (arrivedAt === null) return [0, 0, 0];
    // At a par of 4, 4 steps give 10 and 6 give 8. With 15 the sum would be -1, which is raised to
    // 1, so arriving late still beats not arriving. Steps and time are negative so that fewer rank
    // higher.
    return [Math.max(1, Math.min(FULL_SCORE, FULL_SCORE + par - steps.length)), -steps.length, -arrivedAt];
  },
  // While the race runs, others appear only with their number of steps, as their words would give
  // the way away. In the results, null marks those who did not arrive.
  view: ({ players, endsAt, isOver, state }, viewer) => {
    const { from, to, par, climbs } = state;
    const climbOf = (id: string | null) => climbs[id ?? ''] ?? nothingYet;
    const mine = climbOf(viewer);
    return {
      from,
      to,
      par,
      endsAt,
      mine: mine.steps,
      done: mine.arrivedAt !== null,
      others: players
        .filter((id) => id !== viewer)
        .map((id) => ({ id, done: climbOf(id).arrivedAt !== null, steps: climbOf(id).steps.length })),
      results: isOver
        ? players.map((id) => ({ id, steps: climbOf(id).arrivedAt === null ? null : climbOf(id).steps }))
        : null,
    };
  },
};

const withClimb = (play: Play<State>, player: string, climb: Climb): Play<State> =>
  endIfAllArrived({ ...play, state: { ...play.state, climbs: { ...play.state.climbs, [player]: climb } } });

/**
 * Also runs when somebody leaves, as the one who left may be the last who was still climbing. The
 * loose comparison covers both a player without a climb and one who has not arrived, while an
 * arrival at 0 counts.
 */
function endIfAllArrived(play: Play<State>): Play<State> {
  const { climbs } = play.state;
  return play.players.every((id) => climbs[id]?.arrivedAt != null) ? over(play) : play;
}
