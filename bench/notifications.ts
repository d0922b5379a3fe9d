/**
 * How soon a card can show what somebody wrote: more than 150 ms (19 of 20) is too slow. And how long others wait while ten
 * messages in ten seconds go to a hundred people whose browsers are closed: more than 20 ms (99 of 100) is too long.
 */
import { randomUUID } from 'node:crypto';
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { setTimeout } from 'node:timers/promises';
import { closeDatabase, openDatabase } from '#server/core/database.ts';
import { makeOrganization, makePerson, type TestPerson } from '#server/core/testing.ts';
import { makeConversation } from '#server/domains/chat/public/testing.ts';
import { domains } from '#server/domains/index.ts';
import type { WebPush } from '#shared/rules/push.ts';
import { startServer } from '../tests/support/server.ts';
import { monitoring, sinceLast } from '../tests/support/server-monitor.ts';

const PEOPLE = 100;
const MESSAGES = 10;
const APART_MS = 1000;
const CARDS = 40;

const data = mkdtempSync(join(tmpdir(), 'varno-bench-'));
/**
 * Started before this process opens varno.db in the same directory. The people and conversations
 * are then written straight into that file, and after closeDatabase everything goes over HTTP.
 */
const server = await startServer(data, monitoring);
openDatabase(join(data, 'varno.db'), domains);
const organizationId = makeOrganization();
const writer = makePerson(organizationId, 'Writer');
const people = Array.from({ length: PEOPLE }, (_, number) => makePerson(organizationId, `Person ${number}`));
const reader = makePerson(organizationId, 'Reader');
const channel = makeConversation([writer, ...people]);
const direct = makeConversation([writer, reader], { kind: 'direct' });
closeDatabase();

/**
 * Throws on a status outside 200 to 299, with the answer's text as the message, so a refused
 * request ends the measurement instead of counting as a quick one. An empty answer gives
 * undefined.
 */
async function ask<Answer>(
  { token }: TestPerson,
  method: string,
  path: string,
  body?: object,
): Promise<Answer> {
  const headers = { authorization: `Bearer ${token}`, 'x-ketto-request': '1' };
  const answer = await fetch(`${server.address}/api${path}`, {
    method,
    headers,
    body: body ? JSON.stringify(body) : null,
  });
  const text = await answer.text();
  if (!answer.ok) throw new Error(text);
  return (text ? JSON.parse(text) : undefined) as Answer;
}

const say = (conversationId: string, text: string) =>
  ask(writer, 'POST', `/v1/chat/conversations/${conversationId}/messages`, { text, clientKey: randomUUID() });

/**
 * Does nothing until a round puts its own resolve here, so a card that comes before the first
 * round is passed over.
 */
let tellOfCard: (notificationId: string) => void = () => {};
const stream = await fetch(`${server.address}/api/v1/events`, {
  headers: { authorization: `Bearer ${reader.token}` },
});
const decoder = new TextDecoder();
const hear = (part: Uint8Array) => {
  const id = /"type":"popup","notificationId":"([^"]+)"/.exec(decoder.decode(part))?.[1];
  if (id) tellOfCard(id);
};
// Not awaited, as it lasts as long as the stream is open. The catch keeps a stream that breaks off
// from becoming an unhandled rejection.
void stream.body?.pipeTo(new WritableStream({ write: hear })).catch(() => {});

const times: number[] = [];
for (let round = 0; round < CARDS; round += 1) {
  // Has to be in place before the message goes out, since the card can come over the stream before
  // the POST is answered.
  const came = new Promise<string>((resolve) => {
    tellOfCard = resolve;
  });
  const start = performance.now();
  // One after the other, or they would wait for each other.
  const [id] = await Promise.all([came, say(direct, `Message ${round}`)]);
  await ask(reader, 'GET', `/v1/notifications/${id}/popup`);
  times.push(performance.now() - start);
}
times.sort((one, other) => one - other);
/**
 * Needs sorted times. With 40 of them a share of 0.95 gives index floor(39 × 0.95) = 37, the 38th
 * quickest, and 0.5 gives index 19.
 */
const at = (share: number) => `${times[Math.floor((times.length - 1) * share)]?.toFixed(1)} ms`;
console.log(`A card has its words ${at(0.5)} after Enter (median), ${at(0.95)} (19 of 20)`);

const browsers = await Promise.all(
  people.map(async (person) => {
    const subscription = await ask<WebPush['subscription']>(person, 'POST', '/push-service/browsers');
    await ask(person, 'PUT', '/v1/push/web', { subscription, label: 'Chrome on Linux' });
    return subscription;
  }),
);
await setTimeout(500);
// The result is dropped: this begins a new span, so that signing up the browsers does not weigh on
// the delay read after the last message.
await sinceLast();
for (let message = 0; message < MESSAGES; message += 1) {
  await Promise.all([say(channel, `Message ${message}`), setTimeout(APART_MS)]);
}
const { delay } = await sinceLast();
const pushes = await Promise.all(
  browsers.map(async ({ endpoint }) => {
    // The last piece of the endpoint is the id under which the push service lists what that
    // browser got. One push per message and browser would make 10 × 100 = 1000.
    const path = `/push-service/browsers/${endpoint.split('/').at(-1)}`;
    return (await ask<{ data: object[] }>(writer, 'GET', path)).data.length;
  }),
);
const sent = pushes.reduce((sum, count) => sum + count, 0);
console.log(
  `${sent} pushes to ${PEOPLE} browsers: others waited ${delay.most.toFixed(1)} ms (99 of 100), ${delay.longest.toFixed(1)} ms (longest)`,
);

await server.stop();
rmSync(data, { recursive: true, force: true });
process.exit();
