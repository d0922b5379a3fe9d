import type { Member } from '#server/core/accounts.ts';
import { all, sql } from '#server/core/database.ts';
import { readableMessages } from '#server/domains/chat/public/access.ts';
import type { OpenGame } from '#shared/records/recess.ts';
import { gameFor, storedGames } from '../games.ts';

/** `waits`: for the person, who is to move or is asked to play. `open`: somebody has to join. */
export type StagedGame = { stage: 'waits' | 'playing' | 'open'; game: OpenGame };

/** The games of two that the person plays or has asked for. */
export function openGamesOf(member: Member): StagedGame[] {
  const { membershipId } = member;
  const ids = all<{ id: string }>(
    sql`select games.id from games join messages on messages.id = games.id
        where (hostId = ${membershipId} or opponentId = ${membershipId}) and games.state in ('invited', 'playing')
          and ${readableMessages(member)} order by messages.at desc`,
  ).map(({ id }) => id);
  const games = storedGames(ids);
  return ids.flatMap((messageId) => {
    const row = games.get(messageId);
    if (!row || row.archived) return [];
    const { kind, name, state, host, opponent, me, can } = gameFor(member, row);
    const other = me === 0 ? opponent : host;
    const waits = can.move || can.decline;
    const game = {
      conversationId: row.conversationId,
      messageId,
      kind,
      name,
      with: other?.name ?? null,
      yourMove: can.move,
    };
    return { stage: waits ? 'waits' : state === 'playing' ? 'playing' : 'open', game };
  });
}
