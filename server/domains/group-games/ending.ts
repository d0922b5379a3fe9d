/** Whoever is gone plays no more, and a deleted message takes its game along. */
import { all, run, type Sql, sql } from '#server/core/database.ts';
import type { Domain } from '#server/core/domain.ts';
import { membersIn } from '#server/domains/chat/public/access.ts';
import { playersOf, type StoredGroupGame } from './games.ts';
import { leaveGroupGame } from './playing.ts';

/**
 * The condition is appended after "and", so one that contains "or" needs its own brackets. isOpen
 * is 1 for a channel that is not private, otherwise 0.
 */
const goingOn = (which: Sql) =>
  all<StoredGroupGame & { isOpen: number }>(
    sql`select groupGames.*, conversationId, archived, conversations.kind = 'channel' and not private as isOpen
        from groupGames join messages on messages.id = groupGames.id
          join conversations on conversations.id = conversationId
        where life <> 'finished' and ${which}`,
  );

export const groupGameEndings: Domain['atEnd'] = {
  membership: ({ organizationId, membershipId }) => {
    for (const game of goingOn(sql`groupGames.organizationId = ${organizationId}`)) {
      // Players are stored as JSON text, so they are looked through here and not in the query.
      if (playersOf(game).includes(membershipId)) leaveGroupGame(game, membershipId);
    }
  },
  conversationAccess: ({ conversationId }) => {
    const readers = new Set(membersIn(conversationId));
    for (const { id, isOpen } of goingOn(sql`conversationId = ${conversationId}`)) {
      if (isOpen) continue;
      // Each leaves the game as the one before has left it.
      for (
        let [game] = goingOn(sql`groupGames.id = ${id}`);
        game;
        [game] = goingOn(sql`groupGames.id = ${id}`)
      ) {
        // Every round has to take one player off the list or finish the game, or the loop would
        // not end.
        const gone = playersOf(game).find((player) => !readers.has(player));
        if (!gone) break;
        leaveGroupGame(game, gone);
      }
    }
  },
  chatMessage: ({ messageId }) => {
    // The game has the id of its message, so no join is needed, and finished games go as well.
    run(sql`delete from groupGames where id = ${messageId}`);
  },
};
