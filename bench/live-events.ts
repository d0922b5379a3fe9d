/**
 * How long an event takes to reach 200 open pages of one team. More than 100 ms (median) is too slow.
 * The pages live in a process of their own, as browsers do.
 */
import { randomUUID } from 'node:crypto';
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { closeDatabase, openDatabase } from '#server/core/database.ts';
import { makeOrganization, makePerson } from '#server/core/testing.ts';
import { makeConversation } from '#server/domains/chat/public/testing.ts';
import { domains } from '#server/domains/index.ts';
import { startServer } from '../tests/support/server.ts';

const PAGES = 200;
const ROUNDS = 50;

const data = mkdtempSync(join(tmpdir(), 'varno-bench-'));
const server = await startServer(data);
openDatabase(join(data, 'varno.db'), domains);
const organizationId = makeOrganization();
const people = Array.from({ length: PAGES }, (_, number) => makePerson(organizationId, `Person ${number}`));
const conversationId = makeConversation(people);
closeDatabase();

const headersOf = (token: string) => ({ authorization: `Bearer ${token}`, 'x-ketto-request': '1' });

/** Tells each page's arrival of the message that is on its way. */
let arrive: () => void = () => {};

async function openPage(token: string): Promise<void> {
  const stream = await fetch(`${server.address}/api/v1/events`, { headers: headersOf(token) });
  const decoder = new TextDecoder();
  const read = (part: Uint8Array) => {
    if (decoder.decode(part).includes('"type":"message"')) arrive();
  };
  void stream.body?.pipeTo(new WritableStream({ write: read })).catch(() => {});
}

/** From the moment the sender presses Enter until the last page knows: how many milliseconds. */
async function sendOne(token: string): Promise<number> {
  const arrived = new Promise<void>((resolve) => {
    let left = PAGES;
    arrive = () => {
      left -= 1;
      if (left === 0) resolve();
    };
  });
  const start = performance.now();
  const body = JSON.stringify({ text: 'Tea is ready', clientKey: randomUUID() });
  const path = `/api/v1/chat/conversations/${conversationId}/messages`;
  await Promise.all([
    fetch(server.address + path, { method: 'POST', headers: headersOf(token), body }),
    arrived,
  ]);
  return performance.now() - start;
}

await Promise.all(people.map(({ token }) => openPage(token)));
const times: number[] = [];
const sender = people[0]?.token ?? '';
// One after the other, or they would wait for each other.
for (let round = 0; round < ROUNDS; round += 1) times.push(await sendOne(sender));
times.sort((a, b) => a - b);
const at = (share: number) => `${times[Math.floor((times.length - 1) * share)]?.toFixed(1)} ms`;
console.log(
  `An event reaches ${PAGES} pages in ${at(0.5)} (median), ${at(0.95)} (19 of 20), ${at(1)} (longest)`,
);

await server.stop();
rmSync(data, { recursive: true, force: true });
process.exit();
