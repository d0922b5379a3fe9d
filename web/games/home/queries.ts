import { keepPreviousData, queryOptions, useQuery } from '@tanstack/react-query';
import type { OpenGame, Scoreboard } from '#shared/records/recess.ts';
import type { ScoreboardQuery } from '#shared/rules/games.ts';
import { apiRequest } from '#web/foundation/api.ts';
import { appQueryCache } from '#web/foundation/query-cache.ts';

const myGamesQuery = queryOptions({
  queryKey: ['varno', 'recess', 'mine'],
  meta: {
    staleOn: {
      // A move in one of them; whoever is asked to play is notified.
      message: ({ messageId }) => isListed(messageId),
      notification: true,
    },
  },
  queryFn: async () => (await apiRequest<{ games: OpenGame[] }>('GET', '/recess/mine')).games,
});
const isListed = (id: string): boolean =>
  appQueryCache.getQueryData(myGamesQuery.queryKey)?.some(({ messageId }) => messageId === id) ?? false;
export const useMyGames = () => useQuery(myGamesQuery);

/** With the game that it is about: it stays on the screen until the one of another game is there. */
const scoreboardQuery = ({ period, kind }: ScoreboardQuery) =>
  queryOptions({
    queryKey: ['varno', 'recess', 'scoreboard', period, kind],
    meta: { staleOn: {} },
    queryFn: async () => {
      const path = `/recess/scoreboard?period=${period}&kind=${kind}` as const;
      return { ...(await apiRequest<Scoreboard>('GET', path)), kind };
    },
    placeholderData: keepPreviousData,
  });
export const useScoreboard = (asked: ScoreboardQuery) => useQuery(scoreboardQuery(asked));
