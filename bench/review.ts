/**
 * What waits for a decision, in a busy company with 20,000 tickets and 200,000 e-mails: the review has to answer within 50 ms (19
 * of 20), and while 100 open pages ask for it each minute, others may not wait for longer than 20 ms (99 of 100). The same while
 * Halvo Qimo gives out 1,000 tickets that wait with nobody.
 *
 * People read on computers of their own, and here the reader shares one with the server. So it takes the answers without looking
 * into them: unpacking them takes the processor from the server, and the slowest answers then take twice as long.
 */
import { rmSync } from 'node:fs';
import { Agent, get as ask } from 'node:http';
import { join } from 'node:path';
import { setTimeout } from 'node:timers/promises';
import { closeDatabase, openDatabase, run, sql, write } from '#server/core/database.ts';
import { domains } from '#server/domains/index.ts';
import type { AssignOfferState } from '#shared/records/qimo.ts';
import type { QimoReview } from '#shared/records/qimo-reviews.ts';
import { seedBusyCompany, signInAs } from '../tests/support/busy-company.ts';
import { startServer } from '../tests/support/server.ts';
import { monitoring, sinceLast } from '../tests/support/server-monitor.ts';

/** With less it is quick to try: `SHARE=0.1 npm run bench review`. */
const data = seedBusyCompany(Number(process.env.SHARE || 1));
const ROUNDS = 100;
const SETTLING_MS = 10_000;
const PAGES = 100;
const WATCHED_MS = 20_000;
const WAITING = 1000;

openDatabase(join(data, 'varno.db'), domains);
write(() => {
  // Customers write again, some of them from one company, and a few are known for spam.
  run(sql`update tickets set customerEmail = 'customer' || (rowKey % 1500) || '@company' || (rowKey % 300) || '.example'
      where customerEmail is not null and not internal`);
  run(sql`update tickets set status = 'spam' where rowKey % 1500 < 60 and inboxView = 'done'`);
  run(
    sql`update tickets set preview = 'Thank you so much!' where rowKey % 5 = 0 and inboxView = 'needs_reply'`,
  );
  run(sql`update ticketMessages set text = 'Thank you so much!'
      where ticketId in (select id from tickets where preview = 'Thank you so much!') and kind = 'in'`);
  // Halvo Qimo drafts by itself, so whatever needs a reply has one.
  run(sql`insert or ignore into ticketDrafts (ticketId, id, organizationId, text, madeBy, updatedAt, seenRow)
      select id, 'draft-' || id, organizationId, replace(hex(zeroblob(75)), '0', 'words '), 'ketto_ai', lastMessageAt,
        (select max(rowKey) from ticketMessages where ticketId = tickets.id)
      from tickets where inboxView = 'needs_reply' and customerEmail is not null`);
});
const tokens = ['Nora Finch', 'Priya Nair', 'Tomas Reyes'].map(signInAs);
closeDatabase();
const server = await startServer(data, monitoring);

const addressOf = (scope: string) => `${server.address}/api/v1/ketto-ai/review?scope=${scope}`;
const connections = new Agent({ keepAlive: true });

/** Resolves once all of it is there. */
function read(scope: string, token = tokens[0]): Promise<void> {
  const headers = { authorization: `Bearer ${token}`, 'accept-encoding': 'gzip' };
  return new Promise((resolve, reject) => {
    ask(addressOf(scope), { agent: connections, headers }, (response) => {
      if (response.statusCode !== 200) reject(new Error(`The review answered ${response.statusCode}.`));
      response.resume().on('end', resolve).on('error', reject);
    }).on('error', reject);
  });
}

// What it has to catch up with once it has started is over by then.
await setTimeout(SETTLING_MS);
const shown = await fetch(addressOf('team'), { headers: { authorization: `Bearer ${tokens[0]}` } });
const { groups } = (await shown.json()) as QimoReview;
console.log(groups.map(({ kind, items, more }) => `${items.length}${more ? '+' : ''} ${kind}`).join(', '));

/** One after the other, or they would wait for each other. */
async function measureAnswers(): Promise<void> {
  await sinceLast();
  for (const scope of ['team', 'mine']) {
    const times: number[] = [];
    for (let round = 0; round < ROUNDS; round += 1) {
      const start = performance.now();
      await read(scope);
      times.push(performance.now() - start);
    }
    times.sort((a, b) => a - b);
    const at = (share: number) => (times[Math.floor((times.length - 1) * share)] ?? 0).toFixed(1);
    console.log(`${at(0.5)} ms, 19 of 20 within ${at(0.95)} ms (at most 50 ms): ${scope}`);
  }
  await tellDelay('Meanwhile');
}

async function tellDelay(when: string): Promise<void> {
  const { most, longest } = (await sinceLast()).delay;
  console.log(
    `${when}, others wait for ${most.toFixed(1)} ms (99 of 100, at most 20 ms), once for ${longest.toFixed(1)} ms`,
  );
}

async function watchPages(): Promise<void> {
  await sinceLast();
  const asked: Promise<void>[] = [];
  for (let number = 0; number < (PAGES * WATCHED_MS) / 60_000; number += 1) {
    // Most of them are start pages, which show what is with their person.
    asked.push(read(number % 4 === 0 ? 'team' : 'mine', tokens[number % tokens.length]));
    await setTimeout(60_000 / PAGES);
  }
  await Promise.all(asked);
  await tellDelay(`With ${PAGES} open pages`);
}

// The first answers after a start take longer, whatever they tell.
for (let round = 0; round < 5; round += 1) await read('team');
await measureAnswers();
await watchPages();

openDatabase(join(data, 'varno.db'), domains);
const waiting = sql`select rowKey from tickets where inboxView = 'done' and not internal and not liveChat
    and organizationId = (select organizationId from tickets group by organizationId order by count(*) desc limit 1)
    order by rowKey desc limit ${WAITING}`;
write(() => {
  run(sql`delete from ticketEvents where kind = 'assigned' and ticketId in
        (select id from tickets where rowKey in (${waiting}))`);
  run(sql`update tickets set status = 'needs_reply', assigneeId = null where rowKey in (${waiting})`);
});
closeDatabase();

async function waitingWithNobody(): Promise<number> {
  const response = await fetch(`${server.address}/api/v1/ketto-ai/assign/offer`, {
    headers: { authorization: `Bearer ${tokens[0]}` },
  });
  return ((await response.json()) as AssignOfferState).waiting;
}

const before = await waitingWithNobody();
await fetch(`${server.address}/api/v1/ketto-ai`, {
  method: 'PATCH',
  headers: { authorization: `Bearer ${tokens[0]}`, 'x-ketto-request': '1' },
  body: JSON.stringify({ autoAssign: true }),
});
console.log('While tickets are given out:');
await measureAnswers();
await watchPages();
console.log(`${before - (await waitingWithNobody())} of ${before} tickets were given out meanwhile.`);

await server.stop();
rmSync(data, { recursive: true, force: true });
process.exit();
