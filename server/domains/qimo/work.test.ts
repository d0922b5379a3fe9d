/*
 * Runs engine work against a test server and a test engine, from the request to the charge. The
 * tests ask through `answerOf`, which waits, or through `startWork` within a write, which does
 * not. `settings.ai.model` chooses how the engine behaves; what came of it is read from
 * `engine.heard`, `written`, `failures` and the tokens charged. The settings and these arrays are
 * shared, so a test that changes more than `beforeEach` resets has to put it back itself.
 */
import { afterAll, beforeEach, expect, test, vi } from 'vitest';
import { z } from 'zod';
import { type Member, memberById } from '#server/core/accounts.ts';
import { all, get, sql, write } from '#server/core/database.ts';
import type { Refusal } from '#server/core/refusal.ts';
import { settings } from '#server/core/settings.ts';
import { openTestServer, passTime } from '#server/core/testing.ts';
import { allowQimo } from '#server/domains/qimo/public/testing.ts';
import { startAiEngine } from '#server/outside/ai-engine/ai-engine.ts';
import { DAY_MS } from '#shared/vocabulary/durations.ts';
import { engineTask } from './public/engine-task.ts';
import { allWorked, answerOf, callOff, engineWork, goOnWorking, startWork } from './public/work.ts';
import { NO_ID } from './short-names.ts';

const server = openTestServer();
const engine = await startAiEngine({ slowMs: 50 });
afterAll(engine.stop);
settings.ai.url = engine.address;

/**
 * Loose objects let a test send further fields, such as `tickets`; a reply without `ids` is valid
 * and gets an empty list.
 */
const echo = engineTask({
  name: 'echo',
  instructions: 'Say it again.',
  input: z.looseObject({ text: z.string() }),
  reply: z.looseObject({ text: z.string(), ids: z.array(z.string()).default([]) }),
  sample: ({ text }) => ({ text }),
});

const written: string[] = [];
const failures: string[] = [];
const echoing = engineWork(
  'echo',
  async ({ text }: { text: string }, { ask }) => {
    const reply = await ask(echo, { text });
    // Runs in the write that also charges, and only if the row still stands, so work called off
    // meanwhile adds nothing to `written`.
    return () => {
      written.push(reply.text);
      return { said: reply.text };
    };
  },
  ({ text }, why) => failures.push(`${text}: ${why.code}`),
);

async function person() {
  const ann = server.join(server.organization(), 'Ann', 'owner');
  await allowQimo(ann);
  const member = memberById(ann.membershipId);
  if (!member) throw new Error('Ann is on the team.');
  // Read anew at each call; 0 as long as nothing has been charged.
  const tokens = () =>
    get<{ tokens: number }>(sql`select tokens from engineUse where organizationId = ${ann.organizationId}`)
      ?.tokens ?? 0;
  return { ...ann, member, tokens };
}

beforeEach(() => {
  settings.ai.model = 'right';
  settings.ai.monthlyTokens = 20_000_000;
  // Emptied in place, because the engine and the closures of `echoing` hold on to these same
  // arrays.
  engine.heard.length = 0;
  written.length = 0;
  failures.length = 0;
  vi.spyOn(console, 'error').mockImplementation(() => {});
});

test('whoever asks again gets the same answer, and it is charged once', async () => {
  const { member, tokens } = await person();
  const ask = () => answerOf(echoing, { text: 'hello' }, { member, key: 'key-of-one' });
  // The second call finds the row of the first by member, work and key, and shares its promise.
  // The third comes after `doneAt` is set and reads the stored result. So the engine hears one
  // question, and 1000 tokens are charged once.
  const answers = [...(await Promise.all([ask(), ask()])), await ask()];
  expect(answers).toEqual([{ said: 'hello' }, { said: 'hello' }, { said: 'hello' }]);
  expect([engine.heard.length, written, tokens()]).toEqual([1, ['hello'], 1000]);
});

test.each([
  ['wrong', 'engine_failed'],
  ['cut-off', 'engine_failed'],
  ['busy', 'engine_unavailable'],
])('an engine that is %s costs nothing, and the next try begins anew', async (model, code) => {
  const { member, tokens } = await person();
  const ask = () => answerOf(echoing, { text: 'hello' }, { member, key: 'key-of-one' });
  settings.ai.model = model;
  await expect(ask()).rejects.toMatchObject({ code });
  expect([written, tokens(), failures]).toEqual([[], 0, [`hello: ${code}`]]);
  settings.ai.model = 'right';
  // The failure deleted the row, so the same key finds nothing and begins new work. Even a busy
  // engine is not tried again by itself here, since a page waits for the answer.
  expect(await ask()).toEqual({ said: 'hello' });
});

test('what nobody waits for goes on after a stop, waits while the engine is busy, and can be called off', async () => {
  const { organizationId, member } = await person();
  const stop = goOnWorking();
  settings.ai.model = 'slow';
  const begin = (text: string) => write(() => startWork(echoing, { text }, { organizationId }));
  begin('first');
  await vi.waitFor(() => expect(engine.heard).toHaveLength(1));
  // Stops only the beginning of new work: 'first' is already with the engine and still gets
  // written, while 'second' stays in the table as a row.
  stop();
  begin('second');
  await allWorked();
  // What the engine had begun is not paid for twice.
  expect(written).toEqual(['first']);
  settings.ai.model = 'busy';
  // `goOnWorking()` runs here, at once, and takes up 'second'; only the stop that it returns is
  // left for `afterAll`. The busy engine gets 'second' postponed, without a call of its fail
  // handler.
  afterAll(goOnWorking());
  await allWorked();
  expect([written, failures]).toEqual([['first'], []]);
  settings.ai.model = 'slow';
  // The first wait is reckoned from 30 seconds, and a row is taken again only once its `notBefore`
  // is past.
  passTime(31_000);
  const third = begin('third');
  await vi.waitFor(() => expect(engine.heard.at(-1)?.text).toContain('third'));
  // The engine has heard 'third' already, but its row is gone, so it is neither written nor
  // charged.
  write(() => callOff(third));
  await allWorked();
  expect([written, all(sql`select * from engineWork where not waitedFor`)]).toEqual([
    ['first', 'second'],
    [],
  ]);
  // A hundred of them are in nobody's way.
  for (let left = 100; left > 0; left -= 1) begin('later');
  // One organization has at most 4 `later` works running, and pressed work has places of its own.
  // 'first' and 'second' are in `written` already, so an index below 10 leaves room for 7 of the
  // hundred at most.
  await answerOf(echoing, { text: 'now' }, { member });
  expect(written.indexOf('now')).toBeLessThan(10);
  write(() => all<{ id: string }>(sql`select id from engineWork`).forEach(({ id }) => callOff(id)));
  await allWorked();
});

test('what is called off before it begins is asked of nobody, and a failure that cannot be told ends all the same', async () => {
  const { organizationId } = await person();
  const id = write(() => startWork(echoing, { text: 'never' }, { organizationId }));
  // `begin` has taken the row by now, but `workOn` lets a turn pass and then looks whether it
  // still stands. As there is no row left to delete, the fail handler is not called either.
  write(() => callOff(id));
  await allWorked();
  expect([engine.heard, failures]).toEqual([[], []]);
  // This handler throws within the write that deletes the row. Were the deletion undone with it,
  // the row would be taken again and the engine asked once more.
  const untold = engineWork('untold', echoing.work, () => {
    throw new Error('It cannot be told.');
  });
  settings.ai.model = 'wrong';
  write(() => startWork(untold, { text: 'once' }, { organizationId }));
  await allWorked();
  expect([engine.heard.length, all(sql`select * from engineWork where doneAt is null`)]).toEqual([1, []]);
});

test('what somebody pressed does not wait for what nobody asked for, and that ends when its page goes on', async () => {
  const { organizationId, member } = await person();
  const slow = await startAiEngine({ slowMs: 500 });
  Object.assign(settings.ai, { url: slow.address, model: 'slow', atOnce: 1 });
  // Turns a refusal into its code, so that an offer can fail while the test waits for something
  // else, without an unhandled rejection.
  const offer = (who: typeof member, text: string) =>
    answerOf(echoing, { text }, { member: who, key: text, isOffered: true }).catch(
      ({ code }: Refusal) => code,
    );
  const others = ['Ben', 'Cleo'].map((name) => server.join(organizationId, name));
  for (const { ask } of others) await ask('PUT', '/ketto-ai/consent', { agree: true });
  const [ben, cleo] = others.map(({ membershipId }) => memberById(membershipId) ?? member) as [
    Member,
    Member,
  ];

  const first = offer(ben, 'first ticket');
  await vi.waitFor(() => expect(slow.heard).toHaveLength(1));
  // Another key from the same member and work calls off Ben's first offer, which ends as
  // `not_found`. Cleo's offer belongs to another membership and leaves Ben's alone.
  const second = offer(ben, 'second ticket');
  const third = offer(cleo, 'third ticket');
  await vi.waitFor(() => expect(slow.heard).toHaveLength(2));
  expect(await first).toBe('not_found');
  const pressed = answerOf(echoing, { text: 'pressed' }, { member });
  expect(await pressed).toEqual({ said: 'pressed' });
  expect(written).toEqual(['pressed']);
  // An offer is not postponed when the engine is unavailable, as only `later` work is, so 'second'
  // ends with that code.
  expect([await second, await third]).toEqual(['engine_unavailable', { said: 'third ticket' }]);
  // `beforeEach` resets neither of these, and the tests below need the first engine again.
  Object.assign(settings.ai, { url: engine.address, atOnce: 32 });
  await slow.stop();
});

test('a month has its limit, which an Owner can raise', async () => {
  const { member, ask, organizationId } = await person();
  settings.ai.monthlyTokens = 1000;
  // Without a key each call is new work. This one starts at 0 tokens and uses up all 1000, so the
  // next is refused before the engine is asked.
  await answerOf(echoing, { text: 'hello' }, { member });
  await expect(answerOf(echoing, { text: 'hello' }, { member })).rejects.toMatchObject({
    code: 'spend_limit_reached',
  });
  expect((await ask('GET', '/ketto-ai')).body).toMatchObject({
    problem: expect.stringContaining('spending limit') as string,
  });
  const ada = server.join(organizationId, 'Ada', 'admin');
  const raise = async (who: { ask: typeof ask }, monthlyTokens: number) =>
    (await who.ask('PUT', '/ketto-ai/limit', { monthlyTokens })).status;
  expect([await raise(ada, 1_000_000), await raise({ ask }, 1e12), await raise({ ask }, 1_000_000)]).toEqual([
    403, 422, 200,
  ]);
  expect(await answerOf(echoing, { text: 'again' }, { member })).toEqual({ said: 'again' });
  // No month has more than 31 days, so this lands in a later one, which is counted in a row of its
  // own.
  passTime(32 * DAY_MS);
  expect(await answerOf(echoing, { text: 'hello' }, { member })).toEqual({ said: 'hello' });
});

test('the engine knows neither ids nor addresses, and names nothing that it was not given', async () => {
  const { member } = await person();
  const [mine, other] = [crypto.randomUUID(), crypto.randomUUID()];
  const record = { text: `${mine} Write to Tom.Hill@lake.example`, tickets: [{ id: mine, subject: other }] };
  // Answers from what the engine was given, where the ticket's id already reads `t1`.
  engine.teach('echo', ({ text, tickets }: { text: string; tickets: { id: string }[] }) => ({
    text,
    ids: [tickets[0]?.id, 't2', other, mine],
  }));
  const naming = engineWork('names', async (_: object, { ask }) => {
    const { text, ids } = await ask(echo, record);
    return () => ({ text, ids });
  });
  const answer = await answerOf(naming, {}, { member });
  // Of the four ids only `t1` was a name given out, and it becomes `mine` again. `t2` was never
  // given, and the two full ids are not names, not even `mine`, so all three become `NO_ID`. In
  // `text` the id stays as it was, and the address comes back in lower case.
  expect(answer).toEqual({
    text: `${mine} Write to tom.hill@lake.example`,
    ids: [mine, NO_ID, NO_ID, NO_ID],
  });
  expect(engine.heard[0]?.text).toContain('"id":"t1"');
  expect(engine.heard[0]?.text).not.toMatch(/lake/i);
});
