/*
 * Checks the scoreboard from finished games to the rows that a reader gets. The first test goes
 * through the real requests for giving up and asking again, while the others write results
 * straight into the standings with `countResult`, which takes no moves and no stored game. All of
 * them read the board through its route, so the query, the ranking and the shape of the answer are
 * tested together.
 */
import { expect, test } from 'vitest';
import { nowInMs } from '#server/core/clock.ts';
import { all, sql, write } from '#server/core/database.ts';
import { openTestServer, passTime } from '#server/core/testing.ts';
import { type Asking, makeConversation } from '#server/domains/chat/public/testing.ts';
import { endMembership } from '#server/domains/people/public/end-membership.ts';
import type { Seat } from '#shared/games/game-rules.ts';
import type { Scoreboard } from '#shared/records/recess.ts';
import type { TwoPlayerKind } from '#shared/vocabulary/games.ts';
import { startGame } from '../public/start-game.ts';
import { countResult } from './count-result.ts';

const server = openTestServer();

function team(...names: readonly string[]) {
  const organizationId = server.organization();
  const people = names.map((name) => server.join(organizationId, name));
  // Host and opponent are places in `names`, and `winner` is a seat: 0 means that the host won.
  const played = (kind: TwoPlayerKind, host: number, opponent: number, winner: Seat | null) =>
    write(() =>
      countResult(
        {
          organizationId,
          kind,
          hostId: people[host]?.membershipId ?? '',
          opponentId: people[opponent]?.membershipId ?? '',
        },
        winner,
      ),
    );
  return { people: people as [Asking, ...Asking[]], played };
}

const boardFor = async ({ ask }: Asking, query = '') =>
  (await ask<Scoreboard>('GET', `/recess/scoreboard${query}`)).body;
/**
 * Turns a row into text such as '1 Ben 1-0-0': rank, name, then wins, draws and losses.
 */
const lines = ({ rows }: Scoreboard) =>
  rows.map(({ rank, person, wins, draws, losses }) => `${rank} ${person.name} ${wins}-${draws}-${losses}`);

test('a game that somebody gives up counts, and one that nobody played does not', async () => {
  const organizationId = server.organization();
  const [ann, ben] = [server.join(organizationId, 'Ann'), server.join(organizationId, 'Ben')];
  const conversationId = makeConversation([ann, ben]);
  const pair = { organizationId, conversationId, hostId: ann.membershipId, opponentId: ben.membershipId };
  const id = write(() => startGame({ ...pair, kind: 'chess' }));
  await ann.ask('POST', `/chat/messages/${id}/game/resign`);
  const again = await ben.ask<{ game: object }>('POST', `/chat/messages/${id}/game/rematch`);
  expect(again.status).toBe(200);
  const [next] = all<{ id: string }>(
    sql`select id from games where state = 'invited' and hostId = ${ben.membershipId}`,
  );
  // The cancelled rematch must leave no trace: below, both still have a single game.
  await ben.ask('POST', `/chat/messages/${next?.id}/game/cancel`);
  const board = await boardFor(ann, '?kind=chess');
  expect(lines(board)).toEqual(['1 Ben 1-0-0', '2 Ann 0-0-1']);
  // Both start at 1000, so each is expected to score 0.5. The winner gains 32 × 0.5 = 16, and the
  // loser gives up as much.
  expect(board.rows.map(({ rating }) => rating)).toEqual([1016, 984]);
  // Ratings belong to one kind, so a board over all kinds has none to show.
  expect((await boardFor(ann)).rows.map(({ rating }) => rating)).toEqual([null, null]);
});

test('most wins first, then fewest losses; whoever shares the last rank is listed, and the reader too', async () => {
  const names = Array.from({ length: 15 }, (_, place) => `P${String.fromCharCode(65 + place)}`);
  const { people, played } = team(...names);
  // The first nine win from 10 down to 2 times, four win once, and the last two never.
  for (let place = 0; place < 13; place++) {
    for (let win = 0; win < Math.max(1, 10 - place); win++) played('xo', place, 14, 0);
  }
  // A draw gives PN no win and no loss, which puts them behind the 13 winners and ahead of PO, who
  // lost every other game.
  played('xo', 13, 14, null);
  const board = await boardFor(people[13] as Asking);
  // Ranks 1 to 9 are taken by one person each, and four share rank 10, so 13 rows are listed.
  expect(lines(board).slice(8)).toEqual([
    '9 PI 2-0-0',
    ...['J', 'K', 'L', 'M'].map((name) => `10 P${name} 1-0-0`),
  ]);
  expect(board.me).toMatchObject({ rank: 14, draws: 1, person: { name: 'PN' } });
  // PM now has two wins and shares rank 9 with PI. The next rank is 11, so the list ends after ten
  // people.
  played('xo', 12, 11, 0);
  expect(lines(await boardFor(people[0])).slice(8)).toEqual(['9 PI 2-0-0', '9 PM 2-0-0']);
});

test('a month later its first are the champions of their games', async () => {
  const { people, played } = team('Ann', 'Ben', 'Cleo');
  played('four', 0, 1, 0);
  played('four', 2, 1, 0);
  played('dots', 0, 1, null);
  played('chess', 1, 0, 0);
  const day = new Date(nowInMs());
  // Goes to the middle of the next month, well away from either end of it. In December, month 12
  // runs over into January.
  passTime(Date.UTC(day.getUTCFullYear(), day.getUTCMonth() + 1, 15) - day.getTime());
  played('four', 1, 0, 0);
  const month = await boardFor(people[0]);
  expect(lines(month)).toEqual(['1 Ben 1-0-0', '2 Ann 0-0-1']);
  // Of drawn games nobody is the champion.
  expect(month.champions.map(({ kind, person }) => `${kind} ${person.name}`)).toEqual([
    'four Ann',
    'four Cleo',
    'chess Ben',
  ]);
  // The rows are of the new month, but the titles beside them come from the month before.
  expect(month.rows.map(({ champion }) => champion)).toEqual([['chess'], ['four']]);
  expect(lines(await boardFor(people[0], '?period=last&kind=four'))).toEqual([
    '1 Ann 1-0-0',
    '1 Cleo 1-0-0',
    '3 Ben 0-0-2',
  ]);
  // Ben has two wins against one for the others. Cleo and Ann have one each, and Cleo comes first
  // as she has not lost.
  expect(lines(await boardFor(people[0], '?period=all'))).toEqual([
    '1 Ben 2-1-2',
    '2 Cleo 1-0-0',
    '3 Ann 1-1-2',
  ]);
  expect((await people[0].ask('GET', '/recess/scoreboard?kind=sprint')).status).toBe(422);
  // With Ben gone Ann moves up from rank 2 to 1, but her loss to him stays counted.
  write(() => endMembership(people[1]?.membershipId ?? ''));
  expect(lines(await boardFor(people[0]))).toEqual(['1 Ann 0-0-1']);
});
