import type { Member } from '#server/core/accounts.ts';
import { openGamesOf } from '#server/domains/games/public/open-games.ts';
import { openGroupGamesOf } from '#server/domains/group-games/public/open-games.ts';
import type { OpenGame } from '#shared/records/recess.ts';

/** What waits for the person comes first, then what goes on, then what others have to join. */
export function myGames(member: Member): OpenGame[] {
  const games = [...openGamesOf(member), ...openGroupGamesOf(member)];
  return (['waits', 'playing', 'open'] as const).flatMap((now) =>
    games.filter(({ stage }) => stage === now).map(({ game }) => game),
  );
}
