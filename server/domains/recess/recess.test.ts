/*
 * Plays the Recess page through its routes, as members of a test server would. The puzzles depend
 * on the date, so no solution is written down: wayUp finds one for whatever ladder the server
 * gives. Each test makes its own organization and members, and those about days move the clock on
 * with passTime. The short helpers at the top ask for a ladder, send a climb and fill in a
 * warm-up.
 */
import { expect, test } from 'vitest';
import { openTestServer, passTime } from '#server/core/testing.ts';
import { type Asking, makeConversation, say } from '#server/domains/chat/public/testing.ts';
import type { MessagePage } from '#shared/records/chat.ts';
import type { DailyLadder, DailyWarmup, OpenGame, WarmupAnswer } from '#shared/records/recess.ts';
import { DAY_MS } from '#shared/vocabulary/durations.ts';
import { wayUp } from './public/testing.ts';

const server = openTestServer();

const ladderFor = async ({ ask }: Asking) => (await ask<DailyLadder>('GET', '/recess/daily/ladder')).body;
const climb = ({ ask }: Asking, body: object) =>
  ask<{ error?: { message: string; details: { path: string }[] } } | undefined>(
    'POST',
    '/recess/daily/ladder',
    body,
  );
/**
 * Scores two where 99 is no right number: both grids are right, though in reverse, and 99 is
 * neither a side nor one of five places.
 */
const answersOf = ({ puzzles }: DailyWarmup): WarmupAnswer[] =>
  puzzles.map((puzzle) => (puzzle.type === 'grid' ? puzzle.cells.toReversed() : 99));

test('the whole team has the same ladder, and a refusal names the step', async () => {
  const organizationId = server.organization();
  // Reading the ladder asks for no right, so a read_only member gets it too.
  const [ann, ben] = [server.join(organizationId, 'Ann'), server.join(organizationId, 'Ben', 'read_only')];
  const ladder = await ladderFor(ann);
  expect(await ladderFor(ben)).toEqual(ladder);
  expect(ladder).toMatchObject({ streak: 0, best: null, result: null });
  const way = wayUp(ladder);
  expect(way.length).toBe(ladder.par);

  const refusalOf = async (steps: readonly string[]) => {
    const { message, details } = (await climb(ann, { steps })).body?.error ?? {};
    return `${details?.[0]?.path} ${message}`;
  };
  // Two good steps come first, so the bad one has place 2, and the message names the last word
  // that was accepted.
  expect(await refusalOf([...way.slice(0, 2), 'zzzz'])).toBe(`steps.2 Change one letter of “${way[1]}”.`);
  // Just the last letter changes, so the step passes as a change of one letter and fails on the
  // word list. The word to start from is not among the steps, so this is steps.0.
  expect(await refusalOf([ladder.from.replace(/.$/, 'q')])).toMatch(
    /^steps\.0 “...q” is not in the word list\.$/,
  );
  // What is missing is none of the entered steps.
  expect(await refusalOf(way.slice(0, 2))).toMatch(/^steps Go on /);
  // The word before the last is a fine neighbour of the goal, but after arriving no step is taken.
  expect(await refusalOf([...way, way.at(-2) ?? ''])).toMatch(/^steps\.\d You had arrived /);

  // The steps are compared in lower case, so capitals do no harm.
  expect((await climb(ann, { steps: way.map((word) => word.toUpperCase()) })).status).toBe(204);
  // The answer was lost, and it comes again in another way.
  expect((await climb(ann, { steps: [way[0], ladder.from, ...way] })).status).toBe(204);
  // The second way went up, back and up again, two steps more than par. That par still stands here
  // shows that the first row was kept.
  expect(await ladderFor(ann)).toMatchObject({
    streak: 1,
    best: ladder.par,
    result: { done: true, steps: ladder.par },
  });
  expect(await ladderFor(ben)).toMatchObject({ result: null });
});

test('a result is posted once in each channel, and without a word of the way', async () => {
  const ann = server.join(server.organization(), 'Ann');
  const [tea, news] = [makeConversation([ann], { name: 'tea' }), makeConversation([ann], { name: 'news' })];
  const elsewhere = makeConversation([server.join(server.organization(), 'Eve')]);
  const post = (conversationId: string) => ann.ask('POST', '/recess/daily/ladder/post', { conversationId });
  // There is no result yet to tell of.
  expect((await post(tea)).status).toBe(409);
  const way = wayUp(await ladderFor(ann));
  await climb(ann, { steps: way });
  expect((await post(elsewhere)).status).toBe(404);
  // Presses at the same moment and a later one carry the same key, made from the day, so each
  // channel gets one message.
  await Promise.all([post(tea), post(tea), post(news)]);
  await post(tea);
  const pages = await Promise.all(
    [tea, news].map((place) => ann.ask<MessagePage>('GET', `/chat/conversations/${place}/messages`)),
  );
  for (const { messages } of pages.map(({ body }) => body)) {
    expect(messages.length).toBe(1);
    const text = messages[0]?.text ?? '';
    expect(text).toContain(`\n${'■'.repeat(way.length)}`);
    // Lists the words of the way that the text gives away, so a failure shows which ones.
    expect(way.filter((word) => text.toLowerCase().includes(word))).toEqual([]);
  }

  // Whoever took it away can post it again, and again once.
  const textsInTea = async () =>
    (await ann.ask<MessagePage>('GET', `/chat/conversations/${tea}/messages`)).body.messages
      .map(({ text }) => text)
      .filter(Boolean);
  // Once a message is deleted, the next post counts it and takes a new key that ends in -1. The
  // press after that counts one again, gets the same key and adds nothing. Empty texts are
  // filtered out, so that only what can still be read counts.
  await ann.ask('DELETE', `/chat/messages/${pages[0]?.body.messages[0]?.id}`);
  expect(await textsInTea()).toEqual([]);
  await post(tea);
  await post(tea);
  expect((await textsInTea()).length).toBe(1);
});

test('across midnight the puzzles of the day before still count, and a day that is not over ends no streak', async () => {
  const ann = server.join(server.organization(), 'Ann');
  const [ladder, { body: warmup }] = [
    await ladderFor(ann),
    await ann.ask<DailyWarmup>('GET', '/recess/daily/warmup'),
  ];
  // The day goes along, for without it the server would check the steps against the ladder of the
  // new day.
  const climbed = { steps: wayUp(ladder), day: ladder.day };
  passTime(DAY_MS);
  const tomorrow = await ladderFor(ann);
  expect([tomorrow.day, tomorrow.from, tomorrow.to]).not.toEqual([ladder.day, ladder.from, ladder.to]);
  expect((await climb(ann, climbed)).status).toBe(204);
  const answered = { answers: answersOf(warmup), seconds: 60, day: warmup.day };
  expect((await ann.ask('POST', '/recess/daily/warmup', answered)).status).toBe(204);
  // Today has no row, so the streak is counted back from yesterday, where the late climb now
  // stands.
  expect(await ladderFor(ann)).toMatchObject({ streak: 1, result: null });
  await climb(ann, { steps: wayUp(tomorrow) });
  expect(await ladderFor(ann)).toMatchObject({ streak: 2 });
  passTime(DAY_MS);
  // Another day has begun without a climb, and the two before it still count.
  expect(await ladderFor(ann)).toMatchObject({ streak: 2, result: null });
  // That ladder is now two days old, and only today's and yesterday's are taken.
  expect((await climb(ann, climbed)).status).toBe(409);
  passTime(DAY_MS);
  // Yesterday was left out as well, so the latest row is two days old and the count stops at its
  // first place.
  expect(await ladderFor(ann)).toMatchObject({ streak: 0 });
  const { body: later } = await ann.ask<DailyWarmup>('GET', '/recess/daily/warmup');
  expect(later).toMatchObject({ today: null, best: 2, recent: [{ day: warmup.day, score: 2 }] });
});

test('a warm-up counts once, and no answer goes out with its questions', async () => {
  const ann = server.join(server.organization(), 'Ann', 'owner');
  await ann.ask('PATCH', '/varno-settings', { recessDailyMinutes: 5 });
  const { body } = await ann.ask<DailyWarmup>('GET', '/recess/daily/warmup');
  const fields = ['type,seq,options', 'type,a,b', 'type,items', 'type,cells,showMs'];
  // The names are joined in the order in which the puzzles are made, and a field with the right
  // answer would show up here. The four kinds come twice, once for each half.
  expect(body.puzzles.map((puzzle) => Object.keys(puzzle).join())).toEqual([...fields, ...fields]);
  const send = (answers: unknown[]) => ann.ask('POST', '/recess/daily/warmup', { answers, seconds: 61 });
  expect((await send(answersOf(body))).status).toBe(204);
  expect((await send(Array(8).fill('b'))).status).toBe(204);
  const { body: after } = await ann.ask<DailyWarmup>('GET', '/recess/daily/warmup');
  expect(after.today).toEqual({ score: 2, seconds: 61 });
});

test('the open games begin with those that wait for the reader', async () => {
  const organizationId = server.organization();
  const [ann, ben, cleo] = ['Ann', 'Ben', 'Cleo'].map((name) => server.join(organizationId, name)) as [
    Asking,
    Asking,
    Asking,
  ];
  const place = makeConversation([ann, ben, cleo]);
  // Gives the id of the message that carries the game; joining, starting and moving all go by that
  // id.
  const invite = async (who: Asking, card: object) =>
    (await say(who, place, '', { text: undefined, ...card })).body.id;
  const act = ({ ask }: Asking, id: string, action: string, body?: object) =>
    ask('POST', `/chat/messages/${id}/${action}`, body);

  const begun = await invite(ann, { game: { kind: 'xo' } });
  await act(ben, begun, 'game/join');
  const asked = await invite(ben, { game: { kind: 'chess', opponentId: ann.membershipId } });
  const sprint = await invite(cleo, { groupGame: { kind: 'sprint' } });
  await act(ann, sprint, 'group/join');
  const open = await invite(ann, { game: { kind: 'dots' } });
  const games = async ({ ask }: Asking) =>
    (await ask<{ games: OpenGame[] }>('GET', '/recess/mine')).body.games.map((game) => [
      game.messageId,
      game.with,
      game.yourMove,
    ]);
  // Nobody has joined the dots game, so it is with null. It stands before the sprint, as games of
  // two are listed ahead of group games within a stage.
  expect(await games(ann)).toEqual([
    [asked, 'Ben', false],
    [begun, 'Ben', true],
    [open, null, false],
    [sprint, 'Cleo', false],
  ]);
  await act(ann, begun, 'game/move', { version: 1, move: { cell: 0 } });
  await act(cleo, sprint, 'group/start');
  // The sprint has started and so passes the open dots game. The begun game stays ahead of it,
  // although the move is now Ben's.
  expect((await games(ann)).map(([id]) => id)).toEqual([asked, begun, sprint, open]);
  // Cleo sees the sprint alone: the open dots game in the same conversation is not hers until she
  // joins.
  expect(await games(cleo)).toEqual([[sprint, 'Ann', false]]);
});
