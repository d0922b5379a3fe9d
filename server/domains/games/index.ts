/**
 * Break games of two, each on a message of team chat.
 *
 * kinds/          the rules of each game, beside those that pages know too (`#shared/games`); kinds.ts has them all
 * games.ts        games as they are stored, and as each viewer gets them
 * inviting.ts     a game becomes a message
 * playing.ts      joining, moving, resigning, another round
 * ending.ts       who is gone does not play on
 * public/         how long each person may play a day, and which games wait for them
 */
import { sql, write } from '#server/core/database.ts';
import type { Domain } from '#server/core/domain.ts';
import { route } from '#server/core/routes.ts';
import { readableMessage, readableMessages } from '#server/domains/chat/public/access.ts';
import { memberName } from '#server/domains/people/public/members.ts';
import { gameMoveBodyRule, scoreboardQueryRule } from '#shared/rules/games.ts';
import { wordKey } from '#shared/words.ts';
import { writeDemoGames } from './demo.ts';
import { gameEndings } from './ending.ts';
import { gameFor, storedGame } from './games.ts';
import { gameCard } from './inviting.ts';
import { act, move } from './playing.ts';
import { countBeat, recessTimeOf } from './public/play-time.ts';
import { scoreboardFor } from './standings/scoreboard.ts';
import { gameTables } from './tables.ts';

const onMessage = { can: 'chat.use', sees: { message: readableMessage } } as const;

export const domain: Domain = {
  name: 'games',
  after: ['chat', 'notifications'],
  tables: gameTables,
  demo: writeDemoGames,
  messageCards: { game: gameCard },
  chatCommands: [
    { name: 'recess', description: wordKey('Play a quick game with a colleague'), usageHint: null },
  ],
  atEnd: gameEndings,
  exports: {
    Games: (reader) =>
      sql`select games.kind, ${memberName(sql`hostId`)} as host, ${memberName(sql`opponentId`)} as opponent,
            state, outcome, winner, moveCount as moves, finishedAt
          from games join messages using (id) where ${readableMessages(reader)} order by finishedAt`,
    'Game results': ({ organizationId }) =>
      sql`select month, kind, ${memberName(sql`membershipId`)} as player, wins, draws, losses, rating
          from gameTallies left join gameRatings using (organizationId, membershipId, kind)
          where organizationId = ${organizationId} and month <> '' order by month, kind, player`,
  },
  notExported: ['playTime'],
  routes: [
    route(
      'GET',
      '/chat/messages/:message/game',
      { guests: true, sees: { message: readableMessage } },
      ({ member, message }) => ({ game: gameFor(member, storedGame(message.id)) }),
    ),
    route(
      'POST',
      '/chat/messages/:message/game/move',
      { ...onMessage, body: gameMoveBodyRule },
      ({ member, message, body }) => move(member, message.id, body),
    ),
    route('POST', '/chat/messages/:message/game/join', onMessage, ({ member, message }) =>
      act(member, message.id, 'join'),
    ),
    route('POST', '/chat/messages/:message/game/decline', onMessage, ({ member, message }) =>
      act(member, message.id, 'decline'),
    ),
    route('POST', '/chat/messages/:message/game/cancel', onMessage, ({ member, message }) =>
      act(member, message.id, 'cancel'),
    ),
    route('POST', '/chat/messages/:message/game/resign', onMessage, ({ member, message }) =>
      act(member, message.id, 'resign'),
    ),
    route('POST', '/chat/messages/:message/game/rematch', onMessage, ({ member, message }) =>
      act(member, message.id, 'rematch'),
    ),

    route('GET', '/recess/scoreboard', { query: scoreboardQueryRule }, ({ member, query }) =>
      scoreboardFor(member, query),
    ),
    route('GET', '/recess/time', {}, ({ member }) => recessTimeOf(member)),
    // What is played without moves, such as a puzzle of the day, tells now and then that it goes on.
    route('POST', '/recess/time', { can: 'chat.use' }, ({ member }) =>
      write(() => {
        countBeat(member);
        return recessTimeOf(member);
      }),
    ),
  ],
};
