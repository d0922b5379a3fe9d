/**
 * One connected app takes 10 s for each of 5,000 events. Meanwhile another one hears of a message within a second, and the
 * inbox answers within 50 ms (19 of 20).
 */
import { randomUUID } from 'node:crypto';
import { rmSync } from 'node:fs';
import { createServer } from 'node:http';
import type { AddressInfo } from 'node:net';
import { join } from 'node:path';
import { setTimeout as pause } from 'node:timers/promises';
import { closeDatabase, openDatabase } from '#server/core/database.ts';
import { domains } from '#server/domains/index.ts';
import type { NewAppAnswer } from '#shared/records/apps.ts';
import type { ChatSidebar } from '#shared/records/chat.ts';
import type { TicketListItem } from '#shared/records/tickets.ts';
import { seedBusyCompany, signInAs } from '../tests/support/busy-company.ts';
import { startServer } from '../tests/support/server.ts';

/**
 * Seeds a company, connects two small web servers as apps and times the server while the first of
 * them is kept busy. The sign-in needs the database directly, so it comes before the server starts
 * on the same data. Bulk changes of priority then make work for the slow app, and each round posts
 * one message, waits until the quick app is called and asks for the inbox.
 */
const EVENTS = 5000;
const AT_ONCE = 200;
const ROUNDS = 40;
const APART_MS = 250;
const SLOW_MS = 10_000;

const data = seedBusyCompany();
openDatabase(join(data, 'varno.db'), domains);
const token = signInAs('Nora Finch');
closeDatabase();
const server = await startServer(data);

async function ask<Answer>(method: string, path: string, body?: object): Promise<Answer> {
  const answer = await fetch(`${server.address}/api/v1${path}`, {
    method,
    headers: { authorization: `Bearer ${token}`, 'x-ketto-request': '1' },
    body: body ? JSON.stringify(body) : null,
  });
  // Read as text first, since an empty body would make JSON parsing fail; it becomes undefined
  // instead.
  const text = await answer.text();
  if (!answer.ok) throw new Error(text);
  return (text ? JSON.parse(text) : undefined) as Answer;
}

/** An app that takes so long, with an address of its own. `hear` is told of each request. */
async function appThatTakes(ms: number, hear: () => void) {
  const app = createServer((request, response) => {
    request.resume();
    hear();
    // The request counts as heard at once, only its answer waits. Without `unref`, the open timers
    // would keep the process alive.
    setTimeout(() => response.end(), ms).unref();
  });
  await new Promise<void>((resolve) => {
    // Port 0 lets the system pick a free one, which can only be read once the server listens.
    app.listen(0, '127.0.0.1', resolve);
  });
  return `http://127.0.0.1:${(app.address() as AddressInfo).port}`;
}

async function connect(name: string, eventsUrl: string, hears: object): Promise<void> {
  const { app } = await ask<NewAppAnswer>('POST', '/apps', { name });
  await ask('PATCH', `/apps/${app.id}`, { eventsUrl, ...hears });
}

let slowHeard = 0;
/**
 * Replaced in each round. The quick app therefore gets a closure that looks this variable up at
 * each request; handed over directly, it would stay this empty function.
 */
let quickHears = () => {};
const [channel] = (await ask<ChatSidebar>('GET', '/chat/sidebar')).channels;
if (!channel) throw new Error('There is no channel.');
await connect('Slow', await appThatTakes(SLOW_MS, () => void (slowHeard += 1)), {
  events: ['ticket.updated'],
});
await connect('Quick', await appThatTakes(0, () => quickHears()), {
  events: ['message.created'],
  eventChannels: [channel.id],
});

const { data: tickets } = await ask<{ data: TicketListItem[] }>('GET', `/tickets?view=all&limit=${AT_ONCE}`);
const ids = tickets.map(({ id }) => id);
// The same tickets are changed again and again, so the priority alternates to make each request a
// real change. With 200 tickets, 25 requests make 5,000 changes.
for (let told = 0, high = true; told < EVENTS; told += ids.length, high = !high) {
  await ask('POST', '/tickets/bulk', { ids, action: 'priority', priority: high ? 'high' : 'low' });
}

const heardAfter: number[] = [];
const inbox: number[] = [];
for (let round = 0; round < ROUNDS; round += 1) {
  // The promise stores its `resolve` at once, before the message is posted. Set any later, a quick
  // call could be missed and the round would wait for good.
  const hearing = new Promise<void>((resolve) => {
    quickHears = resolve;
  });
  const start = performance.now();
  const text = `Message ${round}`;
  await ask('POST', `/chat/conversations/${channel.id}/messages`, { text, clientKey: randomUUID() });
  await hearing;
  heardAfter.push(performance.now() - start);
  const asked = performance.now();
  await ask('GET', '/tickets');
  inbox.push(performance.now() - asked);
  await pause(APART_MS);
}

/**
 * Of 40 times this takes index 37, the 38th smallest, so two may be slower. An empty list gives 0.
 */
const most = (times: number[]) => times.toSorted((a, b) => a - b)[Math.ceil(times.length * 0.95) - 1] ?? 0;
console.log(`${slowHeard} of ${EVENTS} events have reached the slow app.`);
console.log(`${Math.max(...heardAfter).toFixed(0)} ms at most until the other one hears of a message`);
console.log(`${most(inbox).toFixed(0)} ms for the inbox (19 of 20)`);
// Only noted here, so that the clean-up still runs; the bare `process.exit()` at the end keeps
// this code.
if (Math.max(...heardAfter) > 1000 || most(inbox) > 50) process.exitCode = 1;
await server.kill();
rmSync(data, { recursive: true, force: true });
process.exit();
