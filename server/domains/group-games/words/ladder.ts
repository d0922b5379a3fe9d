/** Word Ladder Race: from one word of four letters to another, a letter at a time. Fewest steps, then fastest. */
import { GameRuleError } from '#shared/games/game-rules.ts';
import { below, oneOf, type Random } from '../chance.ts';
import { firstPhase, type GroupRules, over, type Play } from '../group-rules.ts';
import { commonWords, isWord, readWordsAhead } from './word-list.ts';

type Ladder = { from: string; to: string; par: number };
type Climb = { steps: string[]; arrivedAt: number | null };
type State = Ladder & { climbs: Record<string, Climb> };

const RACE_MS = 120_000;
const PARS = [4, 5];
const MOST_STEPS = 30;
/** What arriving at the par is worth; every further step costs one point. */
const FULL_SCORE = 10;

const nothingYet: Climb = { steps: [], arrivedAt: null };

export const ladderRules: GroupRules<'ladder', State> = {
  prepare: readWordsAhead,
  begin: (given) => firstPhase(given, 'playing', RACE_MS, { ...makeLadder(), climbs: {} }),
  move: (play, player, move, at) => {
    const { from, to, climbs } = play.state;
    const mine = climbs[player] ?? nothingYet;
    if (mine.arrivedAt !== null) return play;
    if (move.type === 'undo') return withClimb(play, player, { ...mine, steps: mine.steps.slice(0, -1) });
    const word = move.word.toLowerCase();
    const last = mine.steps.at(-1) ?? from;
    if (word === last) return play;
    if (differing(word, last) !== 1) throw new GameRuleError(`Change one letter of “${last}”.`);
    if (!isWord(word)) throw new GameRuleError(`“${word}” is not in the word list.`);
    if (mine.steps.length === MOST_STEPS)
      throw new GameRuleError('This ladder is long enough. Take some steps back.');
    return withClimb(play, player, { steps: [...mine.steps, word], arrivedAt: word === to ? at : null });
  },
  timeUp: (play) => over(play),
  leave: endIfAllArrived,
  merit: ({ state: { par, climbs } }, player) => {
    const { steps, arrivedAt } = climbs[player] ?? nothingYet;
    if (arrivedAt === null) return [0, 0, 0];
    return [Math.max(1, Math.min(FULL_SCORE, FULL_SCORE + par - steps.length)), -steps.length, -arrivedAt];
  },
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

function endIfAllArrived(play: Play<State>): Play<State> {
  const { climbs } = play.state;
  return play.players.every((id) => climbs[id]?.arrivedAt != null) ? over(play) : play;
}

const differing = (a: string, b: string): number =>
  Array.from(a).filter((letter, place) => letter !== b[place]).length;

/** With common words alone one arrives in `par` steps, and not sooner. */
export function makeLadder(random?: Random): Ladder {
  const words = commonWords().filter((word) => word.length === 4);
  const alike = Map.groupBy(
    words.flatMap((word) => gapsOf(word).map((gap) => ({ word, gap }))),
    ({ gap }) => gap,
  );
  const nextTo = (word: string) =>
    gapsOf(word).flatMap((gap) => (alike.get(gap) ?? []).map((one) => one.word));
  for (;;) {
    const from = oneOf(words, random);
    const par = PARS[below(PARS.length, random)] ?? 4;
    const seen = new Set([from]);
    let reached = [from];
    for (let step = 0; step < par; step++) {
      const next = new Set(reached.flatMap(nextTo).filter((word) => !seen.has(word)));
      reached = [...next];
      for (const word of reached) seen.add(word);
    }
    if (reached.length > 0) return { from, to: oneOf(reached, random), par };
  }
}

/** The word with each of its letters left out in turn: words that share a gap differ by one letter. */
const gapsOf = (word: string): string[] =>
  Array.from(word, (_, place) => `${word.slice(0, place)}-${word.slice(place + 1)}`);
