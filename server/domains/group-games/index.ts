/**
 * Games and breaks for a whole conversation, each on a message of team chat.
 *
 * group-rules.ts   what the rules of each game answer; kinds.ts has them all
 * puzzles/, sums/, words/, channel/   the rules, and what they need: puzzles, word lists, questions
 * games.ts         games as they are stored, and as each viewer gets them
 * posting.ts       a game becomes a message
 * playing.ts       joining, starting, moving, and phases that end by themselves
 * ending.ts        who is gone does not play on
 */
import { sql } from '#server/core/database.ts';
import type { Domain } from '#server/core/domain.ts';
import { route } from '#server/core/routes.ts';
import { readableMessage, readableMessages } from '#server/domains/chat/public/access.ts';
import { memberName } from '#server/domains/people/public/members.ts';
import { breakPlayRule, gameMoveBodyRule } from '#shared/rules/games.ts';
import { writeDemoGroupGames } from './demo.ts';
import { groupGameEndings } from './ending.ts';
import { groupGameFor } from './games.ts';
import { act, move, playInBreak } from './playing.ts';
import { groupGameCard } from './posting.ts';
import { questionRoutes } from './question-routes.ts';
import { groupGameTables } from './tables.ts';

const onMessage = { can: 'chat.use', sees: { message: readableMessage } } as const;

export const domain: Domain = {
  name: 'group games',
  after: ['games'],
  tables: groupGameTables,
  demo: writeDemoGroupGames,
  messageCards: { groupGame: groupGameCard },
  atEnd: groupGameEndings,
  exports: {
    'Group games': (reader) =>
      sql`select groupGames.kind, ${memberName(sql`hostId`)} as host, json_array_length(players) as players,
            life as state, outcome, at
          from groupGames join messages using (id) where ${readableMessages(reader)} order by at`,
    'Trivia questions': ({ organizationId }) =>
      sql`select question, answers, correct + 1 as correct from triviaQuestions
          where organizationId = ${organizationId} order by createdAt`,
  },
  routes: [
    route(
      'GET',
      '/chat/messages/:message/group',
      { guests: true, sees: { message: readableMessage }, apartFrom: 'now' },
      ({ member, message }) => groupGameFor(member, message.id),
    ),
    route(
      'POST',
      '/chat/messages/:message/group/move',
      { ...onMessage, body: gameMoveBodyRule },
      ({ member, message, body }) => move(member, message.id, body),
    ),
    route(
      'POST',
      '/chat/messages/:message/group/play',
      { ...onMessage, body: breakPlayRule },
      ({ member, message, body }) => playInBreak(member, message.id, body.kind),
    ),
    route('POST', '/chat/messages/:message/group/join', onMessage, ({ member, message }) =>
      act(member, message.id, 'join'),
    ),
    route('POST', '/chat/messages/:message/group/start', onMessage, ({ member, message }) =>
      act(member, message.id, 'start'),
    ),
    route('POST', '/chat/messages/:message/group/cancel', onMessage, ({ member, message }) =>
      act(member, message.id, 'cancel'),
    ),
    route('POST', '/chat/messages/:message/group/leave', onMessage, ({ member, message }) =>
      act(member, message.id, 'leave'),
    ),
    ...questionRoutes,
  ],
};
