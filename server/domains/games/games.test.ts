/*
 * Plays whole games over the HTTP routes and checks who may do what, what each viewer sees, and
 * how games end. The tests invite, join and move as different people, mostly in a fresh team, and
 * compare status codes: 403 for who may not, 409 for what came too late, 422 for what does not
 * fit. A move carries the version of the game it was made on, which the helper looks up unless a
 * test gives one. Time is moved on by hand, so nothing waits for real hours to pass.
 */
import { randomUUID } from 'node:crypto';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { get, sql } from '#server/core/database.ts';
import { jobs } from '#server/core/jobs.ts';
import { openTestServer, passTime } from '#server/core/testing.ts';
import { type Asking, makeConversation } from '#server/domains/chat/public/testing.ts';
import { endMembership } from '#server/domains/people/public/end-membership.ts';
import type { ChatMessage, MessagePage } from '#shared/records/chat.ts';
import type { ChatGame, RecessTime } from '#shared/records/games.ts';
import type { NotificationItem } from '#shared/records/notifications.ts';
import { DAY_MS, HOUR_MS, MINUTE_MS } from '#shared/vocabulary/durations.ts';
import type { TwoPlayerKind } from '#shared/vocabulary/games.ts';

const server = openTestServer();

/**
 * Kept so that the jobs started for these tests can be stopped after the last one.
 */
let stop: (() => void) | undefined;
beforeAll(() => {
  stop = jobs.start?.();
});
afterAll(() => stop?.());

/**
 * One person for each role that matters here: Ann is owner, Ben staff, Cleo may read only, and Gus
 * is a guest.
 */
function team() {
  const organizationId = server.organization();
  const [ann, ben, cleo] = (['owner', 'staff', 'read_only'] as const).map((role, place) =>
    server.join(organizationId, ['Ann', 'Ben', 'Cleo'][place] ?? '', role),
  ) as [Asking, Asking, Asking];
  return { ann, ben, cleo, gus: server.join(organizationId, 'Gus', 'guest') };
}

/**
 * A fresh `clientKey` each time makes every call a message of its own.
 */
const invite = (who: Asking, place: string, kind: TwoPlayerKind, more: object = {}) =>
  who.ask<ChatMessage>('POST', `/chat/conversations/${place}/messages`, {
    game: { kind, ...more },
    clientKey: randomUUID(),
  });
type Answer = { game: ChatGame; error?: { message: string } };
const act = ({ ask }: Asking, id: string, action: string) =>
  ask<Answer>('POST', `/chat/messages/${id}/game/${action}`);
/**
 * The answer depends on who asks: seat, board and what they can do are worked out for that viewer.
 */
const gameFor = async ({ ask }: Asking, id: string) =>
  (await ask<Answer>('GET', `/chat/messages/${id}/game`)).body.game;
/** Without a version, of the game as it is now. */
const move = async (who: Asking, id: string, made: object, version?: number) =>
  who.ask<Answer>('POST', `/chat/messages/${id}/game/move`, {
    version: version ?? (await gameFor(who, id)).version,
    move: made,
  });
/**
 * Ids of the messages whose game news is still unread; an empty list means that nothing calls for
 * the person.
 */
const gameNews = async ({ ask }: Asking) =>
  (await ask<{ data: NotificationItem[] }>('GET', '/notifications')).body.data
    .filter(({ kind, read }) => kind === 'game' && !read)
    .map(({ message }) => message?.id);

test('whoever reads an open invitation can take it, once; guests watch', async () => {
  const { ann, ben, cleo, gus } = team();
  // Cleo is not a member of this channel but can read it, which is enough to take the invitation.
  const place = makeConversation([ann, ben, gus]);
  const { id, text, can, game } = (await invite(ann, place, 'xo')).body;
  expect([text, can.edit, game?.openInvite, game?.can]).toEqual([
    'Noughts & Crosses',
    false,
    true,
    { move: false, join: false, decline: false, cancel: true, resign: false, rematch: false },
  ]);
  expect((await act(gus, id, 'join')).status).toBe(403);
  expect((await gameFor(gus, id)).can.join).toBe(false);
  // Both ask at the same moment. One gets the seat, and the other must be refused and not replace
  // the first.
  const [first, second] = await Promise.all([act(cleo, id, 'join'), act(ben, id, 'join')]);
  expect([first.status, second.status]).toEqual([200, 409]);
  expect(first.body.game).toMatchObject({ state: 'playing', opponent: { name: 'Cleo' }, toMove: 0, me: 1 });

  expect((await move(cleo, id, { cell: 0 })).body.error?.message).toBe('It is not your turn.');
  // Both moves carry the same version, and the first one raises it, so the second no longer fits
  // and gets 409. Without this check a double press would count as two moves.
  const { version } = await gameFor(ann, id);
  const moves = await Promise.all([move(ann, id, { cell: 0 }, version), move(ann, id, { cell: 1 }, version)]);
  expect(moves.map(({ status }) => status)).toEqual([200, 409]);
  // Ben reads along without a seat, hence 403. Cleo has one and it is her turn, but the cells run
  // from 0 to 8, so cell 9 gets 422.
  expect((await move(ben, id, { cell: 5 })).status).toBe(403);
  expect((await move(cleo, id, { cell: 9 })).status).toBe(422);
  expect(await gameFor(ben, id)).toMatchObject({ me: null, moveCount: 1, toMove: 1 });
});

test('a game needs two who read it', async () => {
  const { ann, ben, cleo, gus } = team();
  const closed = makeConversation([ann, ben], { private: true });
  const notes = makeConversation([ann], { kind: 'direct' });
  const withGuest = makeConversation([ann, gus], { kind: 'direct' });
  // In order: an opponent who does not read the private channel, oneself as opponent, a
  // conversation with nobody else in it, one where the other is a guest, and an invitation by a
  // guest.
  const refused = await Promise.all([
    invite(ann, closed, 'xo', { opponentId: cleo.membershipId }),
    invite(ann, closed, 'xo', { opponentId: ann.membershipId }),
    invite(ann, notes, 'xo'),
    invite(ann, withGuest, 'xo'),
    invite(gus, withGuest, 'xo'),
  ]);
  expect(refused.map(({ status }) => status)).toEqual([422, 422, 422, 422, 403]);
  // Where only two are, the other one is meant.
  const direct = makeConversation([ann, ben], { kind: 'direct' });
  expect((await invite(ann, direct, 'chess')).body.game).toMatchObject({
    openInvite: false,
    opponent: { name: 'Ben' },
  });
});

test('an invitation lapses after a day, and what was declined can be asked again', async () => {
  const { ann, ben } = team();
  const place = makeConversation([ann, ben]);
  const [open, named] = [
    await invite(ann, place, 'xo'),
    await invite(ann, place, 'xo', { opponentId: ben.membershipId }),
  ];
  expect((await act(ben, named.body.id, 'decline')).body.game.result?.outcome).toBe('declined');
  passTime(25 * HOUR_MS);
  // No request ends the open invitation, so the result is polled for until it shows.
  await expect.poll(async () => (await gameFor(ben, open.body.id)).result?.outcome).toBe('expired');
  expect((await act(ben, open.body.id, 'join')).status).toBe(409);
});

test('whoever is offered a draw can accept it while it is the other’s move', async () => {
  const { ann, ben } = team();
  const { id } = (await invite(ann, makeConversation([ann, ben]), 'checkers')).body;
  await act(ben, id, 'join');
  await move(ann, id, { type: 'draw_offer' });
  // An offer is neither a turn nor a counted move: it stays the host's turn with 0 moves.
  // `can.move` is still true for Ben, so it must not be read as the same thing as `toMove`.
  expect(await gameFor(ben, id)).toMatchObject({ toMove: 0, moveCount: 0, can: { move: true } });
  expect((await move(ben, id, { type: 'draw_accept' })).body.game.result).toEqual({
    outcome: 'draw',
    winner: null,
    reason: 'agreed',
  });
});

test('no answer to anybody else holds what a player keeps secret', async () => {
  const { ann, ben, cleo } = team();
  const place = makeConversation([ann, ben, cleo]);
  const { id } = (await invite(ann, place, 'fleet')).body;
  await act(ben, id, 'join');
  // These ships run downwards from their cells and do not fit, so the whole placement is refused
  // and Ann places again below.
  const ships = [77, 0, 20, 40, 60].map((cell) => ({ cell, dir: 'v' }));
  expect((await move(ann, id, { type: 'place', ships })).status).toBe(422);
  // Five rows with one ship each, all from column 5, which leaves five cells up to the right edge.
  const across = [5, 15, 25, 35, 45].map((cell) => ({ cell, dir: 'h' }));
  await move(ann, id, { type: 'place', ships: across });
  await move(ben, id, { type: 'place', ships: across });
  await move(ann, id, { type: 'fire', cell: 0 });
  // Three ways lead to the same game, and each has to hide the ships of both seats from somebody
  // who only watches.
  const read = await Promise.all([
    cleo.ask<MessagePage>('GET', `/chat/conversations/${place}/messages`),
    cleo.ask('GET', `/chat/messages/${id}`),
    cleo.ask('GET', `/chat/messages/${id}/game`),
  ]);
  for (const { body } of read) expect(JSON.stringify(body)).toContain('"ships":[[],[]]');
  // Ben has seat 1: he gets his own five ships, while the list of seat 0 stays empty.
  expect((await gameFor(ben, id)).board).toMatchObject({ ships: [[], { length: 5 }] });
});

// The number is the seat that wins. Ann hosts and has seat 0, so when she deletes the message Ben
// wins with 1; when Ben goes, it is 0.
test.each<[string, (ann: Asking, ben: Asking, place: string, id: string) => unknown, number]>([
  ['deletes the message', (ann, _, __, id) => ann.ask('DELETE', `/chat/messages/${id}`), 1],
  ['leaves the private channel', (_, ben, place) => ben.ask('POST', `/chat/conversations/${place}/leave`), 0],
  ['leaves the team', (_, ben) => endMembership(ben.membershipId), 0],
])('whoever %s has resigned', async (_, leave, winner) => {
  const { ann, ben, cleo } = team();
  const place = makeConversation([ann, ben, cleo], { private: true });
  const { id } = (await invite(ann, place, 'xo')).body;
  await act(ben, id, 'join');
  await leave(ann, ben, place, id);
  // Read from the table, because a game whose message was deleted is no longer given out by the
  // routes.
  expect(get(sql`select state, outcome, winner from games where id = ${id}`)).toEqual({
    state: 'finished',
    outcome: 'resigned',
    winner,
  });
});

test('a channel that becomes private ends the games of those who do not read it any more', async () => {
  const { ann, ben } = team();
  // Ann is the only member. Ben joins the game as a reader of an open channel, and loses that when
  // it becomes private.
  const place = makeConversation([ann], { name: 'tea' });
  const { id } = (await invite(ann, place, 'xo')).body;
  await act(ben, id, 'join');
  await ann.ask('PATCH', `/chat/conversations/${place}`, { private: true });
  expect((await gameFor(ann, id)).result).toMatchObject({ outcome: 'resigned', winner: 0 });
});

test('two who ask for a rematch get one game', async () => {
  const { ann, ben } = team();
  const place = makeConversation([ann, ben]);
  const { id } = (await invite(ann, place, 'rps')).body;
  await act(ben, id, 'join');
  await act(ben, id, 'resign');
  // One request makes the new game and the other joins it, so both succeed. The list below shows
  // it: Ben hosts the one new game, and it is being played already.
  const again = await Promise.all([act(ben, id, 'rematch'), act(ann, id, 'rematch')]);
  expect(again.map(({ status }) => status)).toEqual([200, 200]);
  // Pressed once more after a lost answer, it is still the same one.
  expect((await act(ben, id, 'rematch')).status).toBe(409);
  const { messages } = (await ann.ask<MessagePage>('GET', `/chat/conversations/${place}/messages`)).body;
  expect(messages.map(({ game }) => [game?.host.name, game?.state])).toEqual([
    ['Ann', 'finished'],
    ['Ben', 'playing'],
  ]);
});

test('once the day’s time is used up nobody begins or joins, and what goes on is played to its end', async () => {
  const { ann, ben } = team();
  const place = makeConversation([ann, ben]);
  await ann.ask('PATCH', '/varno-settings', { recessDailyMinutes: 5 });
  const left = async () => (await ben.ask<RecessTime>('GET', '/recess/time')).body;
  expect(await left()).toEqual({ limitMinutes: 5, leftSeconds: 300 });
  const { id } = (await invite(ann, place, 'dots')).body;
  // Sent while there is time left, so that joining it later is refused for the time and not for
  // the invitation.
  const waiting = (await invite(ann, place, 'xo')).body;
  await act(ben, id, 'join');
  // Time passes first and is then reported, so each beat stands for the minutes before it.
  const beatAfter = async (minutes: number) => {
    passTime(minutes * MINUTE_MS);
    await ben.ask('POST', '/recess/time');
  };
  // Whoever comes back after lunch has not played meanwhile.
  await beatAfter(45);
  expect((await left()).leftSeconds).toBe(300);
  // Five beats a minute apart use up the 300 seconds, whereas the single gap of 45 minutes above
  // used none.
  for (let beat = 1; beat <= 5; beat += 1) await beatAfter(1);
  expect((await left()).leftSeconds).toBe(0);
  const used = expect.stringContaining('Your Recess time for today is used up.');
  expect((await act(ben, waiting.id, 'join')).body.error?.message).toEqual(used);
  expect((await invite(ben, place, 'xo')).status).toBe(403);
  await move(ann, id, { dir: 'h', r: 0, c: 0 });
  // Ben's time is gone, but his game had begun before, so he may still move.
  expect((await move(ben, id, { dir: 'h', r: 1, c: 0 })).status).toBe(200);
  // The next day brings the full five minutes back. Switching the games off then refuses him
  // although there is time left.
  passTime(DAY_MS);
  expect((await left()).leftSeconds).toBe(300);
  await ann.ask('PATCH', '/varno-settings', { recessGames: false });
  expect((await act(ben, waiting.id, 'join')).status).toBe(403);
});

test('My work tells of an invitation by name, and of a move while somebody looks elsewhere', async () => {
  const { ann, ben } = team();
  const place = makeConversation([ann, ben]);
  const { id } = (await invite(ann, place, 'xo', { opponentId: ben.membershipId })).body;
  expect(await gameNews(ben)).toEqual([id]);
  await act(ben, id, 'join');
  expect(await gameNews(ben)).toEqual([]);
  // Reading the conversation makes Ben count as looking at it, so Ann's move right after gives him
  // no news.
  await ben.ask('GET', `/chat/conversations/${place}/messages`);
  await move(ann, id, { cell: 0 });
  expect(await gameNews(ben)).toEqual([]);
  // After two minutes Ann no longer counts as looking, so Ben's move is news for her until she
  // makes her own.
  passTime(2 * MINUTE_MS);
  await move(ben, id, { cell: 1 });
  expect(await gameNews(ann)).toEqual([id]);
  await move(ann, id, { cell: 2 });
  expect(await gameNews(ann)).toEqual([]);
});
