/** Vavado Trivia: timed questions; a question ends sooner when everybody has answered. */
import { firstPhase, type GroupRules, nextPhase, over, type Play } from '../group-rules.ts';
import { type AskedQuestion, chooseQuestions } from './trivia-questions.ts';

/**
 * Each question goes through ask and reveal; ready comes only once, before the first.
 */
type State = {
  questions: AskedQuestion[];
  i: number;
  step: 'ready' | 'ask' | 'reveal';
  /** What each player chose, by question. */
  choices: Record<string, number>[];
};

const READY_MS = 3000;
const ASK_MS = 20_000;
const REVEAL_MS = 5000;

const nameOf = ({ questions, i }: State) => `question ${i + 1} of ${questions.length}`;

export const triviaRules: GroupRules<'trivia', State> = {
  begin: (given) => {
    const questions = chooseQuestions(given.organizationId, given.options.set ?? 'general');
    // Every question gets its own empty record now, so that move finds one under i.
    const state: State = { questions, i: 0, step: 'ready', choices: questions.map(() => ({})) };
    return firstPhase(given, nameOf(state), READY_MS, state);
  },
  move: (play, player, { i, choice }, at) => {
    const { state } = play;
    const choices = state.choices[i];
    // Late, repeated or misdirected answers are dropped without an error: the first choice for the
    // current question counts.
    if (state.step !== 'ask' || i !== state.i || !choices || player in choices) return play;
    // Makes a copy, so the play that came in stays as it was.
    const made = state.choices.with(i, { ...choices, [player]: choice });
    return revealIfAnswered({ ...play, state: { ...state, choices: made } }, at);
  },
  timeUp: (play, at) => {
    const { state } = play;
    if (state.step === 'ready') return ask(play, 0, at);
    if (state.step === 'ask') return reveal(play, at);
    return state.i + 1 < state.questions.length ? ask(play, state.i + 1, at) : over(play);
  },
  // The one who leaves may be the last who had not answered. This counts on them being gone from
  // players already.
  leave: (play, _, at) => (play.state.step === 'ask' ? revealIfAnswered(play, at) : play),
  merit: ({ state: { questions, choices, i: current, step } }, player) => {
    // A question counts only once it is revealed, or a rising score would tell whether a choice
    // was right. With i at 2, two questions count during ask and three during reveal. The last
    // reveal runs into the end, so then all of them count.
    const revealed = questions.slice(0, step === 'reveal' ? current + 1 : current);
    return [revealed.filter(({ correct }, i) => choices[i]?.[player] === correct).length];
  },
  view: ({ players, endsAt, isOver, state }, viewer) => {
    const { i, step } = state;
    // At the end the scores count, not what became of the last question.
    const asked = isOver ? undefined : state.questions[i];
    const choices = state.choices[i] ?? {};
    // The question goes out without its right answer, which follows only in reveal.
    return {
      phase: isOver ? 'done' : step,
      question: asked && step !== 'ready' ? { q: asked.q, answers: asked.answers } : null,
      i,
      endsAt,
      answered: players.filter((id) => id in choices).length,
      mine: choices[viewer ?? ''] ?? null,
      correct: step === 'reveal' ? (asked?.correct ?? null) : null,
    };
  },
};

function ask(play: Play<State>, i: number, at: number): Play<State> {
  const state: State = { ...play.state, i, step: 'ask' };
  return nextPhase(play, nameOf(state), ASK_MS, at, state);
}

const reveal = (play: Play<State>, at: number): Play<State> =>
  nextPhase<State>(play, play.phase, REVEAL_MS, at, { ...play.state, step: 'reveal' });

/**
 * Goes through the current players, so choices of people who have left neither help nor hinder.
 */
function revealIfAnswered(play: Play<State>, at: number): Play<State> {
  const choices = play.state.choices[play.state.i] ?? {};
  return play.players.every((id) => id in choices) ? reveal(play, at) : play;
}
