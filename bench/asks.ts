/**
 * How long people wait for Halvo Qimo in a busy company with 20,000 tickets. Without an AI engine, rules have to answer 19 of 20
 * asks within 50 ms. With one that needs 10 s for each draft, the inbox has to answer within 50 ms while 100 drafts wait.
 */
import { rmSync } from 'node:fs';
import { join } from 'node:path';
import { all, closeDatabase, openDatabase, sql } from '#server/core/database.ts';
import { domains } from '#server/domains/index.ts';
import { startAiEngine } from '#server/outside/ai-engine/ai-engine.ts';
import type { QimoAskAnswer, ReplyBatch } from '#shared/records/qimo-asks.ts';
import { seedBusyCompany, signInAs } from '../tests/support/busy-company.ts';
import { startServer } from '../tests/support/server.ts';

/**
 * Measures two servers one after the other on the same seeded data. The first runs without the
 * address of the engine and gets each instruction on its own; the second is pointed at the slow
 * engine, is given the drafts to write and is then asked for the inbox. Token and ticket ids are
 * taken straight from the database before either starts.
 */
const ROUNDS = 20;
const ASKS = [
  'mark everything from Lang done',
  'give all urgent tickets to Ben',
  'close all tickets about the boiler older than 2 weeks',
  'snooze everything from Helen Ashworth until Monday',
  'how many tickets need a reply?',
  'show everything that is waiting',
  'delete spam',
  'answer everyone from Okafor that we come on Tuesday',
  'sort my inbox',
  'mark everything done except the last one',
];
const DRAFTS = 100;
const AT_ONCE = 25;

const data = seedBusyCompany();
openDatabase(join(data, 'varno.db'), domains);
const token = signInAs('Priya Nair');
const ids = all<{ id: string }>(
  sql`select tickets.id from tickets join mailboxes on mailboxes.id = mailboxId
      where mailboxes.name = 'Service' and inboxView in ('needs_reply', 'waiting') limit ${DRAFTS}`,
).map(({ id }) => id);
closeDatabase();

const engine = await startAiEngine({ slowMs: 10_000 });

async function ask<Answer>(address: string, method: string, path: string, body?: object): Promise<Answer> {
  const response = await fetch(`${address}/api/v1${path}`, {
    method,
    headers: { authorization: `Bearer ${token}`, 'x-ketto-request': '1' },
    body: body ? JSON.stringify(body) : null,
  });
  // Parsed before the status is checked, so even a refusal has to come as JSON; otherwise the
  // parsing error hides the status.
  const answer = (await response.json()) as Answer;
  if (!response.ok) throw new Error(`${path} answered ${response.status}.`);
  return answer;
}

async function measure(name: string, request: () => Promise<unknown>, rounds = ROUNDS): Promise<void> {
  const times: number[] = [];
  for (let round = 0; round < rounds; round += 1) {
    const start = performance.now();
    // One after the other, or they would wait for each other.
    await request();
    times.push(performance.now() - start);
  }
  times.sort((a, b) => a - b);
  // Shares are places in the sorted times, rounded down. With 20 rounds, 0.5 gives index 9 and
  // 0.95 index 18, the 19th of 20; with 200 rounds they give 99 and 189.
  const at = (share: number) => (times[Math.floor((times.length - 1) * share)] ?? 0).toFixed(1).padStart(7);
  console.log(at(0.5), at(0.95), ' ', name);
}

console.log('Asks, by rules: half of the answers within … ms, 19 of 20 within … ms');
/**
 * Reassigned below for the second half. The requests read `server.address` when they run, so they
 * have to be finished before the server is replaced.
 */
let server = await startServer(data);
await ask(server.address, 'PUT', '/ketto-ai/consent', { agree: true });
for (const instruction of ASKS) {
  await measure(instruction, () =>
    ask<QimoAskAnswer>(server.address, 'POST', '/ketto-ai/ask', { instruction }),
  );
}
await measure('who answered the senders of 100 tickets', () =>
  ask(server.address, 'POST', '/ketto-ai/ask/owners', { ids }),
);
await server.stop();

server = await startServer(data, { VARNO_AI_URL: engine.address, VARNO_AI_MODEL: 'slow' });
/**
 * Where each batch begins: 100 ids give 0, 25, 50 and 75. With 60 ids there would be three
 * batches, the last one of 10.
 */
const starts = Array.from({ length: Math.ceil(ids.length / AT_ONCE) }, (_, place) => place * AT_ONCE);
const { address } = server;
const batches = await Promise.all(
  starts.map((start) =>
    ask<ReplyBatch>(address, 'POST', '/ketto-ai/ask/replies', { ids: ids.slice(start, start + AT_ONCE) }),
  ),
);
/**
 * Counted from the answers, not taken from `DRAFTS`, since the query may find fewer tickets and an
 * item may come back in another state.
 */
const waiting = batches.flatMap(({ items }) => items.filter(({ state }) => state === 'waiting')).length;
console.log(`\nThe inbox, while ${waiting} drafts wait for a slow engine:`);
for (const path of ['/tickets', '/tickets/counts', `/tickets/${ids[0]}`]) {
  await measure(path, () => ask(server.address, 'GET', path), 200);
}

await server.stop();
await engine.stop();
rmSync(data, { recursive: true, force: true });
// Ends the process even if something still holds it open.
process.exit();
