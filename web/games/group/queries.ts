import { queryOptions, useQuery } from '@tanstack/react-query';
import type { GroupGame, TriviaQuestion } from '#shared/records/group-games.ts';
import type { Attempt } from '#shared/vocabulary/attempts.ts';
import type { BreakGameKind } from '#shared/vocabulary/games.ts';
import { apiRequest, readList } from '#web/foundation/api.ts';
import { appQueryCache } from '#web/foundation/query-cache.ts';
import { hearServerClock } from '#web/foundation/server-clock.ts';

/** A race lasts a minute: an answer that takes longer is as good as lost, and its player tries again. */
const PATIENCE_MS = 6000;

/** Live events tell only that a game began or ended; what happens in between is asked for. */
export const groupGameQuery = (messageId: string) =>
  queryOptions({
    queryKey: ['varno', 'recess', 'group', messageId],
    meta: { staleOn: {} },
    queryFn: async () => {
      const path = `/chat/messages/${messageId}/group`;
      const game = await apiRequest<GroupGame>('GET', path, undefined, { patience: PATIENCE_MS });
      hearServerClock(game);
      return game;
    },
    // The next one comes in a second anyway.
    retry: false,
  });

export type GroupAction = Exclude<keyof GroupGame['can'], 'move'> | 'play';

async function post(messageId: string, action: string, body?: object): Promise<GroupGame | undefined> {
  const path = `/chat/messages/${messageId}/group/${action}`;
  const answer = await apiRequest<{ groupGame?: GroupGame }>('POST', path, body, { patience: PATIENCE_MS });
  if (answer.groupGame) hearServerClock(answer.groupGame);
  return answer.groupGame;
}

/** `kind`: of the game that two play in a break. */
export const sendGroupAction = (messageId: string, action: GroupAction, kind?: BreakGameKind) =>
  post(messageId, action, kind && { kind });

/** `version`: of the game as its player saw it. */
export const sendGroupMove = (messageId: string, version: number, move: object) =>
  post(messageId, 'move', { version, move });

const triviaQuestionsQuery = queryOptions({
  queryKey: ['varno', 'recess', 'trivia-questions'],
  queryFn: () => readList<TriviaQuestion>('/recess/trivia-questions'),
  meta: { staleOn: {} },
});
export const useTriviaQuestions = () => useQuery(triviaQuestionsQuery);
const readQuestionsAgain = () => appQueryCache.invalidateQueries(triviaQuestionsQuery);

type WrittenQuestion = Omit<TriviaQuestion, 'id'>;

export const addTriviaQuestion = (question: WrittenQuestion & Attempt) =>
  changeQuestions('POST', '/recess/trivia-questions', question);

export const changeTriviaQuestion = (id: string, question: WrittenQuestion) =>
  changeQuestions('PATCH', `/recess/trivia-questions/${id}`, question);

export const deleteTriviaQuestion = (id: string) =>
  changeQuestions('DELETE', `/recess/trivia-questions/${id}`);

/** The list is read again also after a failure: only the answer may be lost, or somebody else was faster. */
async function changeQuestions(...request: Parameters<typeof apiRequest>): Promise<void> {
  try {
    await apiRequest(...request);
  } finally {
    await readQuestionsAgain();
  }
}
