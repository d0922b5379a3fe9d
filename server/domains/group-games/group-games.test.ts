/*
 * Plays group games against one test server as several members of an organization, and checks the
 * statuses, what different viewers see and who scores. Each test makes its own team and
 * conversation, posts a game there as a chat message, and goes on through helpers bound to that
 * message's id. Where a phase has to end by itself, the test moves the clock on and then polls,
 * because a background job ends the phase and not a request. The server and the job runner are
 * shared, so the runner has to be going before the first test. A few steps go round the routes and
 * touch the database directly.
 */
import { randomUUID } from 'node:crypto';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { get, run, sql, update, write } from '#server/core/database.ts';
import { jobs } from '#server/core/jobs.ts';
import { openTestServer, passTime } from '#server/core/testing.ts';
import { type Asking, makeConversation } from '#server/domains/chat/public/testing.ts';
import { endMembership } from '#server/domains/people/public/end-membership.ts';
import type { ChatMessage } from '#shared/records/chat.ts';
import type { GroupGame, GroupGameOf, TriviaQuestion } from '#shared/records/group-games.ts';
import type { GroupGameKind } from '#shared/vocabulary/games.ts';

const server = openTestServer();
const SECOND = 1000;

/**
 * Phases and invitations end through due jobs. Without the runner, the polls after a passTime
 * would wait until they fail.
 */
let stop: (() => void) | undefined;
beforeAll(() => {
  stop = jobs.start?.();
});
afterAll(() => stop?.());

/**
 * Ann is the owner, Ben and Cleo are staff, and Gus is a guest in the same conversation: he can
 * look at a game but is refused when he joins, moves or posts one.
 */
function team() {
  const organizationId = server.organization();
  const [ann, ben, cleo] = ['Ann', 'Ben', 'Cleo'].map((name, place) =>
    server.join(organizationId, name, place === 0 ? 'owner' : 'staff'),
  ) as [Asking, Asking, Asking];
  const gus = server.join(organizationId, 'Gus', 'guest');
  return { ann, ben, cleo, gus, place: makeConversation([ann, ben, cleo, gus]) };
}

type Answer<Kind extends GroupGameKind> = { groupGame: GroupGameOf<Kind>; error?: { message: string } };

/**
 * The client key is new with each call, so two calls are two separate messages and not one sent
 * again.
 */
const post = (who: Asking, place: string, kind: GroupGameKind, options: object = {}) =>
  who.ask<ChatMessage & { error?: { message: string } }>('POST', `/chat/conversations/${place}/messages`, {
    groupGame: { kind, options },
    clientKey: randomUUID(),
  });

/** How everybody plays the game of one message. */
function playing<Kind extends GroupGameKind>(id: string) {
  const path = `/chat/messages/${id}/group`;
  // Gives the game as this one person gets it. Views differ between players, so who asks matters
  // in most checks.
  const see = async ({ ask }: Asking) => (await ask<GroupGameOf<Kind>>('GET', path)).body;
  return {
    see,
    act: ({ ask }: Asking, action: string, body?: object) =>
      ask<Answer<Kind>>('POST', `${path}/${action}`, body),
    /** Without a version, of the game as it is now. */
    move: async (who: Asking, move: object, version?: number) =>
      who.ask<Answer<Kind>>('POST', `${path}/move`, { version: version ?? (await see(who)).version, move }),
  };
}

/**
 * Ann hosts, so she is a player without joining; with Ben and Cleo there are three. The statuses
 * of these steps are not looked at here: a refused one shows up in the checks of the test that
 * called it.
 */
async function begun<Kind extends GroupGameKind>(kind: Kind, options = {}) {
  const people = team();
  const { ann, ben, cleo, place } = people;
  const { id } = (await post(ann, place, kind, options)).body;
  const game = playing<Kind>(id);
  await game.act(ben, 'join');
  await game.act(cleo, 'join');
  await game.act(ann, 'start');
  return { ...people, ...game, id };
}

test('who joins, starts and plays: guests watch, the host starts, and never with too few', async () => {
  const { ann, ben, cleo, gus, place } = team();
  const { id, text } = (await post(ann, place, 'sketch')).body;
  const { see, act, move } = playing<'sketch'>(id);
  // As host Ann is in the game already, so she can neither join nor leave, only call it off. She
  // cannot start it yet because she is alone.
  expect([text, (await see(ann)).can]).toEqual([
    'Sketch & Guess',
    { join: false, leave: false, start: false, cancel: true, move: false },
  ]);
  expect((await act(gus, 'join')).status).toBe(403);
  // A second press is the first one.
  await act(ben, 'join');
  // Two players are Ann and Ben: the repeated join succeeds without adding him again.
  expect((await act(ben, 'join')).body.groupGame.players).toHaveLength(2);
  // Two are too few for a sketch. The same press goes through below, once Cleo makes three.
  expect((await act(ann, 'start')).status).toBe(409);
  await act(cleo, 'join');
  // Ben plays but is not the host. A player who may not do something gets 409, as if the game had
  // moved on, rather than 403.
  expect((await act(ben, 'start')).status).toBe(409);
  expect((await act(ann, 'start')).body.groupGame).toMatchObject({ life: 'playing', phase: 'round 1 of 3' });
  expect((await move(gus, { type: 'guess', text: 'tea' })).status).toBe(403);
  expect((await post(gus, place, 'sketch')).status).toBe(403);
});

test('everyone’s answers count, however many come at once, and none twice', async () => {
  const { ann, ben, cleo, see, move } = await begun('sprint');
  // One version serves all the answers below. The game's version rises with each of them, but a
  // move is late only when its version is older than the start of the phase.
  const { version } = await see(ann);
  // Twelve calls, four for each of three people. They are wrapped in functions so that nothing is
  // sent until the loop gets to it.
  const answers = [ann, ben, cleo].flatMap((who) =>
    [0, 1, 2, 3].map((i) => () => move(who, { type: 'answer', i, answer: -1 }, version)),
  );
  // Each person's one after the other, and everybody's in between.
  const statuses = [];
  for (const answer of answers) statuses.push((await answer()).status);
  expect(statuses).toEqual(answers.map(() => 200));
  // The fifth answer of each person, sent at the same moment: none may overwrite another's.
  await Promise.all([ann, ben, cleo].map((who) => move(who, { type: 'answer', i: 4, answer: -1 }, version)));
  await move(ann, { type: 'answer', i: 4, answer: -1 }, version);
  const counts = await Promise.all([ann, ben, cleo].map(async (who) => (await see(who)).view?.wrong));
  // Five wrong answers each, for i from 0 to 4. Ann sent i 4 twice, so a six would mean that the
  // repeat was counted.
  expect(counts).toEqual([5, 5, 5]);
});

test('the word of a sketch reaches nobody but who draws, and no right guess is read by others', async () => {
  const { ann, ben, cleo, id, see, move } = await begun('sketch');
  // Others may stand in any answer: a ship in each membership.
  const word = 'zebra';
  // All three rounds get the same word, so it does not matter which one is being played. The
  // game's version stays as it was, because this goes past the code that raises it.
  write(() =>
    run(
      sql`update groupGames set state = json_set(state, '$.words', json_array(${word}, ${word}, ${word})) where id = ${id}`,
    ),
  );
  const views = await Promise.all(
    [ann, ben, cleo].map(async (who) => ({ who, view: (await see(who)).view })),
  );
  // Who draws first is not assumed: it is whoever sees a word. The empty object lets the next
  // check fail plainly if nobody does.
  const { who: drawer, view } = views.find(({ view }) => view?.word) ?? {};
  expect(view?.word).toBe(word);
  const [first, second] = [ann, ben, cleo].filter((who) => who !== drawer) as [Asking, Asking];
  expect(views.filter(({ view }) => view?.word)).toHaveLength(1);

  const stroke = { c: 'k', w: 2, p: [0, 0, 10, 10] };
  const batch = { type: 'stroke', strokes: [stroke, { ...stroke, p: [5, 5] }] };
  // Strokes are taken whatever their version, and once.
  for (const version of [0, 1]) await move(drawer as Asking, batch, version);
  // One who guesses cannot draw, so the rules refuse the batch with 422.
  expect((await move(first, batch)).status).toBe(422);
  // The batch of two strokes went out twice, and two are there, not four.
  expect((await see(second)).view?.strokes).toHaveLength(2);

  await move(first, { type: 'guess', text: 'something else' });
  await move(first, { type: 'guess', text: `Is it a ${word.toUpperCase()}?` });
  // The chat message carries a card of the game, so the word must be missing there as well as from
  // the game itself.
  const asked = await second.ask('GET', `/chat/messages/${id}`);
  expect(JSON.stringify([await see(second), asked.body])).not.toContain(word);
  // The feed has exactly one entry: the right guess, though in capitals and inside a sentence, is
  // left out of it and shows only as a name among those who guessed.
  expect((await see(second)).view).toMatchObject({
    feed: [{ text: 'something else' }],
    guessed: [first.membershipId],
  });

  // Taken before the last guess. That guess ends the round and moves the phase's version past this
  // one, so the late guess below gets 409.
  const { version } = await see(second);
  await move(second, { type: 'guess', text: word });
  const { view: pause } = await see(second);
  expect(pause).toMatchObject({ drawer: null, word: null, history: [{ word, guessed: 2 }] });
  expect((await move(second, { type: 'guess', text: 'late' }, version)).status).toBe(409);
});

test('who leaves the team leaves the game, which ends with too few', async () => {
  const { ann, ben, cleo, see, act } = await begun('sketch');
  endMembership(cleo.membershipId);
  // Two empty objects match exactly two players: the list's length counts. Three less Cleo is
  // below what a sketch needs, so the game is over.
  expect(await see(ann)).toMatchObject({ life: 'finished', outcome: 'done', players: [{}, {}] });
  expect((await act(ben, 'leave')).status).toBe(409);
});

test('the answer to a question comes once its time is over, and scores tell no sooner', async () => {
  const { ann, ben, cleo, see, move } = await begun('trivia');
  expect((await see(ann)).view).toMatchObject({ phase: 'ready', question: null });
  passTime(3 * SECOND);
  await expect.poll(async () => (await see(ann)).view?.phase).toBe('ask');
  const { version } = await see(ann);
  // The place in the list is the choice: Ann answers 0 and Ben answers 1. Cleo does not answer,
  // which keeps the question open until its time is up.
  for (const [choice, who] of [ann, ben].entries())
    await move(who, { type: 'answer', i: 0, choice }, version);
  // One of them may be right already, yet the scores stay at 0, since a point now would give the
  // answer away.
  expect(await see(ann)).toMatchObject({
    phase: 'question 1 of 10',
    view: { answered: 2, mine: 0, correct: null },
    players: [{ score: 0 }, { score: 0 }, { score: 0 }],
  });
  passTime(20 * SECOND);
  await expect.poll(async () => (await see(cleo)).view?.phase).toBe('reveal');
  const { view, players } = await see(cleo);
  // With correct 0 this is Ann, with 1 Ben. With 2 or 3 it is nobody, and the check below then
  // expects 0 for everyone.
  const right = [ann, ben][view?.correct ?? -1]?.membershipId;
  expect(players.map(({ person, score }) => [person.membershipId === right, score])).toEqual(
    players.map(({ person }) => (person.membershipId === right ? [true, 1] : [false, 0])),
  );
  // The version is that of the question, and the reveal is a new phase, so the answer comes too
  // late.
  expect((await move(cleo, { type: 'answer', i: 0, choice: 0 }, version)).status).toBe(409);
});

test('the vavado asks its own questions, in a mixed order, and is told when it has none', async () => {
  const { ann, ben, place } = team();
  const refused = await post(ann, place, 'trivia', { set: 'vavado' });
  expect([refused.status, refused.body.error?.message]).toEqual([
    422,
    'Your vavado has no questions of its own yet. Choose the general ones.',
  ]);
  const question = { question: ' Who makes tea? ', answers: ['Ann', 'Ben', 'Cleo', 'Gus'], correct: 0 };
  expect((await ben.ask('GET', '/recess/trivia-questions')).status).toBe(403);
  // The same once more, because its answer was lost.
  const sent = { ...question, clientKey: randomUUID() };
  // Both tries carry the same client key, so the list below has to hold one question, with the
  // spaces around it gone.
  for (let tries = 0; tries < 2; tries++) await ann.ask('POST', '/recess/trivia-questions', sent);
  expect((await ann.ask('POST', '/recess/trivia-questions', { ...question, question: '  ' })).status).toBe(
    422,
  );
  const { data } = (await ann.ask<{ data: TriviaQuestion[] }>('GET', '/recess/trivia-questions')).body;
  expect(data).toMatchObject([{ ...question, question: 'Who makes tea?' }]);

  // Collects where the right answer ended up in each of the 30 games.
  const places = new Set<number>();
  for (let count = 0; count < 30; count++) {
    const { id } = (await post(ann, place, 'trivia', { set: count % 2 ? 'vavado' : 'both' })).body;
    const { act, see } = playing<'trivia'>(id);
    await act(ben, 'join');
    await act(ann, 'start');
    // Read from the stored state, because a player's view does not give the right answers ahead of
    // time.
    const { state } = get<{ state: string }>(sql`select state from groupGames where id = ${id}`) ?? {};
    const { questions } = JSON.parse(state ?? '') as {
      questions: { q: string; answers: string[]; correct: number }[];
    };
    // Odd counts take the own set, which has one question; even ones take both sets and come to
    // ten. The own question has to be among them either way.
    expect((await see(ann)).phase).toBe(count % 2 ? 'question 1 of 1' : 'question 1 of 10');
    const own = questions.find(({ q }) => q === 'Who makes tea?');
    expect(own?.answers[own.correct]).toBe('Ann');
    places.add(own?.correct ?? -1);
  }
  // With an even mix of four answers, 30 games would practically never put Ann in the same place
  // each time.
  expect(places.size).toBeGreaterThan(1);
});

test('nobody learns of the lie before all have voted; who does not write in time gives the turn away', async () => {
  const { ann, ben, cleo, see, move } = await begun('truths');
  // The first teller writes nothing for 180 seconds, so the turn goes on to Ben.
  passTime(180 * SECOND);
  await expect.poll(async () => (await see(ann)).view?.teller).toBe(ben.membershipId);
  const statements = ['I swim', 'I fly', 'I sail'];
  // Ann's statements are fine in themselves; it is just not her turn.
  expect((await move(ann, { type: 'write', statements, lie: 1 })).status).toBe(422);
  await move(ben, { type: 'write', statements, lie: 1 });
  await move(ann, { type: 'vote', choice: 1 });
  // One of the two voters is done. Ann was right, but neither the lie nor a score may show that
  // while Cleo still has to vote.
  expect(await see(ann)).toMatchObject({
    phase: 'voting',
    view: { statements, votes: 1, lie: null, votesBy: null },
    players: [{ score: 0 }, { score: 0 }, { score: 0 }],
  });
  await move(cleo, { type: 'vote', choice: 0 });
  const { view, winners } = await see(cleo);
  // Ann named the lie and Cleo did not, which puts Ann and Ben, who told it, level in front.
  expect([view?.lie, winners.map(({ name }) => name)]).toEqual([1, ['Ann', 'Ben']]);
});

test('a break pairs up who comes, and two who press two games play one', async () => {
  const { ann, ben, cleo, place } = team();
  const { id } = (await post(ann, place, 'break')).body;
  const { see, act } = playing<'break'>(id);
  // A break needs no start: the host is waiting in it as soon as it is posted.
  expect((await see(ann)).view?.waiting).toBe(ann.membershipId);
  await act(ben, 'join');
  await act(cleo, 'join');
  expect((await see(cleo)).view).toMatchObject({
    pairs: [[ann.membershipId, ben.membershipId]],
    waiting: cleo.membershipId,
    partner: null,
  });
  // Ann's request is taken first, so her xo stands. Ben's rps is dropped and he gets the game she
  // began.
  const [one, other] = await Promise.all([
    act(ann, 'play', { kind: 'xo' }),
    act(ben, 'play', { kind: 'rps' }),
  ]);
  const started = Object.values(one.body.groupGame.view?.started ?? {});
  expect(Object.values(other.body.groupGame.view?.started ?? {})).toEqual(started);
  const { body: message } = await ben.ask<ChatMessage>('GET', `/chat/messages/${started[0]}`);
  expect(message.game).toMatchObject({ kind: 'xo', state: 'playing', me: 1 });
  expect((await act(cleo, 'play', { kind: 'xo' })).status).toBe(409);
  // The second leave finds him gone already and still answers 200.
  for (let presses = 0; presses < 2; presses++) expect((await act(ben, 'leave')).status).toBe(200);
  expect((await see(cleo)).view?.partner).toBe(ann.membershipId);

  // She has to listen before the clock moves, or the event could be gone before she hears it.
  const next = await cleo.listen();
  passTime(600 * SECOND);
  await expect.poll(async () => (await see(ann)).life).toBe('finished');
  // Two events are read because the finished card is told of too; break_over may be either one.
  const heard = [await next(), await next()].map(({ type }) => type);
  expect(heard).toContain('break_over');
});

test('an answer that only the clock has changed is not sent again; an invitation lapses after a day', async () => {
  const { ann, place } = team();
  const { id } = (await post(ann, place, 'place')).body;
  const path = `/chat/messages/${id}/group`;
  const etag = (await ann.ask('GET', path)).headers.get('etag') ?? '';
  passTime(60 * SECOND);
  const headers = { authorization: `Bearer ${ann.token}`, 'if-none-match': etag };
  // Sent by hand to set if-none-match. A minute has passed, but the route leaves the field now out
  // of the comparison, so the answer counts as unchanged.
  expect((await server.fetch(`/api/v1${path}`, { headers })).status).toBe(304);
  passTime(24 * 60 * 60 * SECOND);
  await expect.poll(async () => (await ann.ask<GroupGame>('GET', path)).body.outcome).toBe('expired');
  write(() => update('conversations', { archived: true }, sql`id = ${place}`));
  expect((await post(ann, place, 'place')).status).toBe(403);
});
