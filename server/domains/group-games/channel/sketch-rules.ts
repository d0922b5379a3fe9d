/** Sketch & Guess: everyone draws once while the others guess. */
import { GameRuleError, refusedMove } from '#shared/games/game-rules.ts';
import type { GroupViews, SketchStroke } from '#shared/records/group-games.ts';
import { firstPhase, type GroupRules, nextPhase, over, type Play } from '../group-rules.ts';
import { shuffled } from '../public/chance.ts';
import { sketchWords } from './sketch-words.ts';

type State = {
  /** Who draws in which round; those who left are skipped. */
  drawers: string[];
  words: string[];
  round: number;
  /** After a round its drawing stays for a moment. */
  isPause: boolean;
  strokes: SketchStroke[];
  guessed: string[];
  feed: GroupViews['sketch']['feed'];
  history: GroupViews['sketch']['history'];
  scores: Record<string, number>;
};

const ROUND_MS = 75_000;
const PAUSE_MS = 5000;
const FEED_LINES = 100;
/** Of the first who guesses, the second and so on; the drawer has a point for each. */
const GUESS_POINTS = [3, 2, 1];
/** A hand that draws all the time does not come to so many numbers in a round. */
const MOST_NUMBERS = 40_000;

const nameOf = ({ round, drawers }: State) => `round ${round + 1} of ${drawers.length}`;

export const sketchRules: GroupRules<'sketch', State> = {
  begin: (given) => {
    const drawers = shuffled(given.players);
    const words = shuffled(sketchWords).slice(0, drawers.length);
    const state: State = {
      drawers,
      words,
      round: 0,
      isPause: false,
      ...emptyPaper,
      history: [],
      scores: {},
    };
    return firstPhase(given, nameOf(state), ROUND_MS, state);
  },
  move: (play, player, move, at) => {
    const { state } = play;
    const isDrawer = player === drawerOf(state);
    // The last strokes of a round may still be on their way when it ends: everybody looks at the same sketch.
    if (state.isPause && (!isDrawer || move.type !== 'stroke')) return play;
    if (move.type === 'guess') return isDrawer ? play : guess(play, player, move.text, at);
    if (!isDrawer) throw refusedMove('not_your_turn');
    return {
      ...play,
      state: { ...state, strokes: move.type === 'clear' ? [] : withStrokes(state, move.strokes) },
    };
  },
  timeUp: (play, at) => (play.state.isPause ? nextRound(play, at) : endRound(play, at)),
  leave: (play, player, at) => {
    if (play.state.isPause) return play;
    return player === drawerOf(play.state) ? endRound(play, at) : endIfGuessed(play, at);
  },
  merit: ({ state: { scores } }, player) => [scores[player] ?? 0],
  view: ({ endsAt, isOver, state }, viewer) => {
    const { strokes, guessed, feed, history } = state;
    const isRunning = !state.isPause && !isOver;
    const drawer = isRunning ? drawerOf(state) : null;
    const word = wordOf(state);
    return {
      word: viewer !== null && viewer === drawer ? word : null,
      hint: isRunning ? word.replace(/\S/g, '_').split('').join(' ') : null,
      drawer,
      endsAt: isRunning ? endsAt : null,
      strokes,
      // Nobody waits for another round then.
      guessed: isOver ? [] : guessed,
      feed,
      history,
    };
  },
};

const emptyPaper = { strokes: [], guessed: [], feed: [] } satisfies Partial<State>;
const drawerOf = ({ drawers, round }: State) => drawers[round] ?? '';
const wordOf = ({ words, round }: State) => words[round] ?? '';

/** The same strokes again are those whose answer got lost. */
function withStrokes({ strokes }: State, more: readonly SketchStroke[]): SketchStroke[] {
  if (JSON.stringify(strokes.slice(-more.length)) === JSON.stringify(more)) return strokes;
  const all = [...strokes, ...more];
  if (all.reduce((sum, { p }) => sum + p.length, 0) > MOST_NUMBERS) {
    throw new GameRuleError('The paper is full. Clear it to go on.');
  }
  return all;
}

function guess(play: Play<State>, player: string, text: string, at: number): Play<State> {
  const { state } = play;
  if (state.guessed.includes(player)) return play;
  if (!isRight(text, wordOf(state))) {
    const last = state.feed.findLast(({ id }) => id === player);
    if (last?.text === text) return play;
    return { ...play, state: { ...state, feed: [...state.feed, { id: player, text }].slice(-FEED_LINES) } };
  }
  const drawer = drawerOf(state);
  const points = GUESS_POINTS[Math.min(state.guessed.length, GUESS_POINTS.length - 1)] ?? 1;
  const scores = {
    ...state.scores,
    [player]: (state.scores[player] ?? 0) + points,
    [drawer]: (state.scores[drawer] ?? 0) + 1,
  };
  return endIfGuessed({ ...play, state: { ...state, scores, guessed: [...state.guessed, player] } }, at);
}

/**
 * Also when more was written around the word, or when it is one thing instead of many: everybody would read it there, and
 * know the word.
 */
export function isRight(text: string, word: string): boolean {
  const letters = text.normalize('NFKD').replace(/\p{M}/gu, '').toLowerCase();
  const said = ` ${letters.match(/[a-z]+/g)?.join(' ') ?? ''} `;
  const inOne = word.replaceAll(' ', '');
  const forms = [word, inOne].flatMap((one) => [
    one,
    `${one}s`,
    `${one}es`,
    one.replace(/y$/, 'ies'),
    one.replace(/fe?$/, 'ves'),
    one.replace(/s$/, ''),
  ]);
  return forms.some((one) => said.includes(` ${one} `)) || said.replaceAll(' ', '') === inOne;
}

function endIfGuessed(play: Play<State>, at: number): Play<State> {
  const { guessed } = play.state;
  const drawer = drawerOf(play.state);
  return play.players.every((id) => id === drawer || guessed.includes(id)) ? endRound(play, at) : play;
}

function endRound(play: Play<State>, at: number): Play<State> {
  const { state } = play;
  const line = { drawer: drawerOf(state), word: wordOf(state), guessed: state.guessed.length };
  const ended: State = { ...state, isPause: true, history: [...state.history, line] };
  if (nextRoundOf(play) === undefined) return over(play, ended);
  return nextPhase(play, play.phase, PAUSE_MS, at, ended);
}

const nextRoundOf = ({ players, state }: Play<State>): number | undefined =>
  [...state.drawers.keys()].find(
    (round) => round > state.round && players.includes(state.drawers[round] ?? ''),
  );

function nextRound(play: Play<State>, at: number): Play<State> {
  const round = nextRoundOf(play);
  if (round === undefined) return over(play);
  const state: State = { ...play.state, ...emptyPaper, round, isPause: false };
  return nextPhase(play, nameOf(state), ROUND_MS, at, state);
}
