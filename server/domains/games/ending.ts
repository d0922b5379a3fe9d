/** Games end by themselves when somebody who plays them is gone, or their message. */
import { all, type Sql, sql } from '#server/core/database.ts';
import type { Domain } from '#server/core/domain.ts';
import { membersIn } from '#server/domains/chat/public/access.ts';
import { finishGame, type Game, playersOf } from './games.ts';
import { leaveGame } from './playing.ts';

/**
 * Takes in invitations as well as games being played. `isOpen` is 1 for a channel that is not
 * private, where people can read without being members.
 */
const goingOn = (which: Sql) =>
  all<Game & { isOpen: number }>(
    sql`select games.*, conversations.kind = 'channel' and not private as isOpen
        from games join messages on messages.id = games.id join conversations on conversations.id = conversationId
        where games.state <> 'finished' and ${which}`,
  );

export const gameEndings: Domain['atEnd'] = {
  // Goes through every unfinished game of the person, whether they host it or were asked.
  membership: ({ membershipId }) => {
    const theirs = sql`(hostId = ${membershipId} or opponentId = ${membershipId})`;
    for (const game of goingOn(theirs)) leaveGame(game, membershipId);
  },
  conversationAccess: ({ conversationId }) => {
    const readers = new Set(membersIn(conversationId));
    for (const game of goingOn(sql`conversationId = ${conversationId}`)) {
      // In an open channel, whoever is no longer a member can still read, so the game goes on.
      // Elsewhere the first player who cannot read leaves it; if both are gone, that is the host.
      const gone = playersOf(game).find((id) => !readers.has(id));
      if (gone && !game.isOpen) leaveGame(game, gone);
    }
  },
  chatMessage: ({ messageId, deletedById }) => {
    for (const game of goingOn(sql`games.id = ${messageId}`)) {
      // Whoever is in charge of a channel takes a game from both.
      if (playersOf(game).includes(deletedById)) leaveGame(game, deletedById);
      else finishGame(game, { outcome: 'cancelled' });
    }
  },
};
