/*
 * Runs the outgoing queue against a test database, with a `send` that records each try and stays
 * open until the test answers it. That makes visible what is underway, what waits and what is
 * dropped. Tries left unanswered stay underway in the module's memory beyond their test, so each
 * test uses receivers of its own.
 */
import { afterEach, beforeEach, expect, test } from 'vitest';
import { moveClock } from './clock.ts';
import { write } from './database.ts';
import {
  latestOutgoing,
  type Outgoing,
  outgoing,
  outgoingKind,
  sendOut,
  untilItArrives,
} from './outgoing.ts';
import { makeOrganization, openTestServer } from './testing.ts';

type Told = Outgoing<{ text: string }>;
type Try = Told & { answer: (status: number | undefined) => void };

let tries: Try[] = [];
const send = (told: Told) =>
  new Promise<number | undefined>((answer) => {
    tries.push({ ...told, answer });
  });
const news = outgoingKind('test-news', { send, retryAfter: untilItArrives });
/**
 * A first failure is followed by a try 60 seconds later; after the second, `retryAfter` gives
 * nothing and the row is over.
 */
const calls = outgoingKind('test-calls', { send, retryAfter: (n) => (n < 2 ? 60_000 : undefined), keeps: 2 });

const texts = () => tries.map(({ data }) => data.text);
let organizationId = '';
let stop: (() => void) | undefined;
beforeEach(() => {
  openTestServer();
  organizationId = makeOrganization();
  tries = [];
  stop = outgoing.start?.();
});
afterEach(() => stop?.());
const tell = (kind: typeof news, receiverId: string, text: string, about?: string) =>
  write(() => sendOut(kind, { organizationId, receiverId, data: { text }, ...(about && { about }) }));

test('a slow receiver gets a few at a time and keeps nobody waiting', async () => {
  for (let n = 0; n < 50; n += 1) tell(news, 'slow', `slow ${n}`);
  tell(news, 'quick', 'quick');
  // Four is the most that one receiver has underway; the other 46 wait without holding up `quick`.
  await expect.poll(texts).toEqual(['slow 0', 'slow 1', 'slow 2', 'slow 3', 'quick']);
  tries[1]?.answer(200);
  await expect.poll(texts).toContain('slow 4');
  expect(tries).toHaveLength(6);
});

test('what did not arrive goes again under the same id until it is given up', async () => {
  tell(calls, 'app', 'one');
  await expect.poll(texts).toEqual(['one']);
  tries[0]?.answer(500);
  await expect
    .poll(() => latestOutgoing('app', 9))
    .toMatchObject([{ waits: true, tries: 1, lastStatus: 500 }]);
  // Moving the clock makes the running queue look for what is due, and the retry is due after
  // exactly this long.
  moveClock(60_000);
  await expect.poll(texts).toEqual(['one', 'one']);
  expect(tries[1]?.id).toBe(tries[0]?.id);
  tries[1]?.answer(503);
  const over = { waits: false, arrived: false, tries: 2, lastStatus: 503 };
  await expect.poll(() => latestOutgoing('app', 9)).toMatchObject([over]);
  for (const text of ['two', 'three']) tell(calls, 'app', text);
  await expect.poll(texts).toHaveLength(4);
  for (const { answer } of tries.slice(2)) answer(204);
  // No more than the latest two are kept.
  const arrived = { waits: false, arrived: true, tries: 1, lastStatus: 204 };
  await expect.poll(() => latestOutgoing('app', 9)).toMatchObject([arrived, arrived]);
});

test('of the same thing only the newest is told, and never before the one that is underway', async () => {
  tell(news, 'crm', 'open', 'ticket');
  await expect.poll(texts).toEqual(['open']);
  // `open` is underway, so its row is spared and holds back others about `ticket`. `waiting` has
  // not been sent yet, so `done` replaces it. `another` is about something else and goes at once.
  for (const text of ['waiting', 'done']) tell(news, 'crm', text, 'ticket');
  tell(news, 'crm', 'another', 'other ticket');
  await expect.poll(texts).toEqual(['open', 'another']);
  tries[0]?.answer(200);
  await expect.poll(texts).toEqual(['open', 'another', 'done']);
  // No status means there is nothing left to tell, so the row is deleted rather than tried again.
  // `news` keeps none that arrived either, which leaves the list empty.
  tries[2]?.answer(undefined);
  tries[1]?.answer(200);
  await expect.poll(() => latestOutgoing('crm', 9)).toEqual([]);
});

test('what waits while the server is stopped goes once it runs again', async () => {
  stop?.();
  // The row is written all the same, but nothing is sent until `start` looks for what is due.
  tell(news, 'later', 'waiting');
  moveClock(60_000);
  expect(texts()).toEqual([]);
  stop = outgoing.start?.();
  await expect.poll(texts).toEqual(['waiting']);
});
