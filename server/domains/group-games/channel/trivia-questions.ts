/** What a game of Vavado Trivia asks. */
import { all, sql } from '#server/core/database.ts';
import { GameRuleError } from '#shared/games/game-rules.ts';
import type { TriviaSet } from '#shared/vocabulary/games.ts';
import { shuffled } from '../public/chance.ts';
import { generalQuestions } from './general-questions.ts';

export type AskedQuestion = { q: string; answers: string[]; correct: number };

const QUESTIONS = 10;
/** Of the organization's own, where both are asked. */
const OWN_AMONG_BOTH = 5;
/** What was asked in so many games before does not come again. */
const GAMES_REMEMBERED = 15;

/** In a mixed order, since people write the right answer first. */
export function chooseQuestions(organizationId: string, set: TriviaSet): AskedQuestion[] {
  // Stays empty for the general set, so the slice further down then takes nothing from it.
  const own = set === 'general' ? [] : shuffled(ownQuestions(organizationId));
  if (set === 'vavado') {
    if (own.length === 0) throw new GameRuleError(NO_OWN_QUESTIONS);
    // Fewer than ten make a shorter game: nothing general fills it up, and recent ones may come
    // again.
    return own.slice(0, QUESTIONS).map(withMixedAnswers);
  }
  const recent = recentQuestions(organizationId);
  // The right answer stands first in each general question, hence correct is 0 until the answers
  // are mixed. Recent questions are recognized by their exact text.
  const general = shuffled(generalQuestions)
    .filter(([q]) => !recent.has(q))
    .map(([q, ...answers]): AskedQuestion => ({ q, answers, correct: 0 }));
  // With 3 questions of its own an organization gets those and 7 general ones; with 8 it gets 5
  // and 5.
  const chosen = [...own.slice(0, OWN_AMONG_BOTH), ...general].slice(0, QUESTIONS);
  // Shuffled once more, or its own would all come first.
  return shuffled(chosen).map(withMixedAnswers);
}

export const NO_OWN_QUESTIONS = 'Your vavado has no questions of its own yet. Choose the general ones.';

export const hasOwnQuestions = (organizationId: string): boolean => ownQuestions(organizationId).length > 0;

const ownQuestions = (organizationId: string): AskedQuestion[] =>
  all<{ question: string; answers: string; correct: number }>(
    sql`select question, answers, correct from triviaQuestions where organizationId = ${organizationId}`,
  ).map(({ question, answers, correct }) => ({
    q: question,
    answers: JSON.parse(answers) as string[],
    correct,
  }));

/**
 * Reads the questions back from the stored state of the latest games, so it depends on the names
 * questions and q in there. A game without a state adds nothing, yet counts as one of the fifteen.
 */
function recentQuestions(organizationId: string): Set<string> {
  const games = all<{ q: string }>(
    sql`select json_extract(asked.value, '$.q') as q
        from (select state from groupGames where organizationId = ${organizationId} and kind = 'trivia'
              order by rowid desc limit ${GAMES_REMEMBERED}) as games, json_each(games.state, '$.questions') as asked`,
  );
  return new Set(games.map(({ q }) => q));
}

/**
 * Answers A, B, C, D with correct 0 and the order 2, 0, 3, 1 become C, A, D, B with correct 1, the
 * place to which 0 has moved.
 */
function withMixedAnswers({ q, answers, correct }: AskedQuestion): AskedQuestion {
  const order = shuffled([...answers.keys()]);
  return { q, answers: order.map((place) => answers[place] ?? ''), correct: order.indexOf(correct) };
}
