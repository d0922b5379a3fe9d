/**
 * The Recess page: the person's open games, and two puzzles a day.
 *
 * my-games.ts      games of two and group games in one list
 * daily/           the puzzles come out of the date, so that the whole team has the same ones
 */
import type { Domain } from '#server/core/domain.ts';
import { route } from '#server/core/routes.ts';
import { dailyLadderPostRule, dailyLadderRule, dailyWarmupRule } from '#shared/rules/games.ts';
import { climb, ladderFor, postLadder } from './daily/ladder.ts';
import { answerWarmup, warmupFor } from './daily/warmup.ts';
import { writeDemoRecess } from './demo.ts';
import { myGames } from './my-games.ts';
import { recessTables } from './tables.ts';

export const domain: Domain = {
  name: 'recess',
  after: ['group games'],
  tables: recessTables,
  demo: writeDemoRecess,
  // For each person alone.
  notExported: ['ladderResults', 'warmupResults'],
  routes: [
    route('GET', '/recess/mine', {}, ({ member }) => ({ games: myGames(member) })),
    route('GET', '/recess/daily/ladder', {}, ({ member }) => ladderFor(member)),
    // Whoever has begun may finish, whatever became of the time that they may play.
    route('POST', '/recess/daily/ladder', { can: 'chat.use', body: dailyLadderRule }, ({ member, body }) =>
      climb(member, body),
    ),
    route(
      'POST',
      '/recess/daily/ladder/post',
      { can: 'chat.use', body: dailyLadderPostRule },
      ({ member, body }) => postLadder(member, body),
    ),
    route('GET', '/recess/daily/warmup', {}, ({ member }) => warmupFor(member)),
    route('POST', '/recess/daily/warmup', { can: 'chat.use', body: dailyWarmupRule }, ({ member, body }) =>
      answerWarmup(member, body),
    ),
  ],
};
