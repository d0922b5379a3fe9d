import { queryOptions, useQuery } from '@tanstack/react-query';
import type { Conversation, MessagePage } from '#shared/records/chat.ts';
import type { ChatGame, RecessTime } from '#shared/records/games.ts';
import { apiRequest } from '#web/foundation/api.ts';
import { appQueryCache } from '#web/foundation/query-cache.ts';

export type GameAction = keyof ChatGame['can'];

export const readGame = async (messageId: string): Promise<ChatGame | undefined> =>
  (await apiRequest<{ game?: ChatGame }>('GET', `/chat/messages/${messageId}/game`)).game;

/** `move` belongs to the action of that name: with the version of the game that its player saw. */
export async function sendGameAction(
  messageId: string,
  action: GameAction,
  move?: { version: number; move: object },
): Promise<ChatGame | undefined> {
  const answer = await apiRequest<{ game?: ChatGame } | undefined>(
    'POST',
    `/chat/messages/${messageId}/game/${action}`,
    move,
  );
  return answer?.game;
}

const recessTimeQuery = queryOptions({
  queryKey: ['varno', 'recess', 'time'],
  meta: { staleOn: { settings: true } },
  queryFn: () => apiRequest<RecessTime>('GET', '/recess/time'),
  refetchInterval: 60_000,
});
/** How long the person may still play today. */
export const useRecessTime = () => useQuery(recessTimeQuery);
export const readRecessTimeAgain = () => appQueryCache.invalidateQueries(recessTimeQuery);

/** Tells the server that the person plays, where no moves do. */
export async function beatRecessTime(): Promise<void> {
  appQueryCache.setQueryData(recessTimeQuery.queryKey, await apiRequest<RecessTime>('POST', '/recess/time'));
}

/** With its people: lists of channels leave them out. */
const wholeConversationQuery = (id: string) =>
  queryOptions({
    queryKey: ['varno', 'recess', 'conversation', id],
    meta: { staleOn: { conversation: true, people: true } },
    queryFn: async () => {
      const page = await apiRequest<MessagePage>('GET', `/chat/conversations/${id}/messages?limit=1`);
      return page.conversation;
    },
  });
/** Only where it matters who is in: everybody on the team reads an open channel. */
export const useWholeConversation = ({ id, kind, private: isPrivate }: Partial<Conversation> = {}) =>
  useQuery({ ...wholeConversationQuery(id ?? ''), enabled: kind === 'channel' && isPrivate === true });
