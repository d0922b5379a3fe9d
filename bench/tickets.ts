/**
 * How long the inbox of a busy company takes to answer: 20,000 tickets with 200,000 messages. 19 of 20 answers have to
 * come within 50 ms.
 */
import { rmSync } from 'node:fs';
import { join } from 'node:path';
import { closeDatabase, get, openDatabase, sql } from '#server/core/database.ts';
import { domains } from '#server/domains/index.ts';
import { seedBusyCompany, signInAs } from '../tests/support/busy-company.ts';
import { startServer } from '../tests/support/server.ts';

const ROUNDS = 100;
const PATHS = [
  '/tickets/counts',
  '/tickets',
  '/tickets?assignee=me',
  '/tickets?view=done',
  '/tickets?view=done&assignee=me',
  '/tickets?view=done&assignees=none',
  '/tickets?view=done&category=CATEGORY&limit=200',
  '/tickets?view=done&mailbox=MAILBOX',
  '/tickets?view=drafts',
  '/tickets?view=done&q=no-such-word',
  '/tickets?view=done&q=boiler',
  '/tickets?view=done&q=ho',
  '/tickets?view=all&q=dog%20gloves&match=words',
  '/tickets?view=all&q=steals&match=words',
  '/tickets/TICKET',
  '/sent',
  '/sent?mailbox=MAILBOX',
  '/sent?q=boiler',
  '/sent?q=dog%20gloves',
  '/sent?q=no-such-word',
];

/**
 * The database is open in this process only to sign people in and look up ids. It is closed again
 * before the server starts on the same folder.
 */
const data = seedBusyCompany();
openDatabase(join(data, 'varno.db'), domains);
const idOf = (query: ReturnType<typeof sql>) => get<{ id: string }>(query)?.id ?? '';
/** Ben sees only one of the two mailboxes. */
const people = ['Priya Nair', 'Ben Marlow'].map((name) => ({ name, token: signInAs(name) }));
/**
 * The keys are the words in capitals that PATHS uses. The last query puts the ticket with the most
 * messages first, so that the longest conversation is the one read.
 */
const ids = {
  CATEGORY: idOf(sql`select id from categories where name = 'Leaks'`),
  MAILBOX: idOf(sql`select id from mailboxes where name = 'Service'`),
  TICKET: idOf(
    sql`select tickets.id from tickets join mailboxes on mailboxes.id = mailboxId
        where mailboxes.name = 'Service' order by messageCount desc`,
  ),
};
closeDatabase();

const server = await startServer(data);

async function timesOf(path: string, token: string): Promise<number[]> {
  const times: number[] = [];
  for (let round = 0; round < ROUNDS; round += 1) {
    const start = performance.now();
    // One after the other, or they would wait for each other.
    const answer = await fetch(`${server.address}/api/v1${path}`, {
      headers: { authorization: `Bearer ${token}` },
    });
    // The clock stops only once the whole body has arrived, not at the headers.
    await answer.text();
    // An error can come faster than a real answer, so one is enough to end the bench.
    if (!answer.ok) throw new Error(`${path} answered ${answer.status}.`);
    times.push(performance.now() - start);
  }
  return times.toSorted((a, b) => a - b);
}

for (const { name, token } of people) {
  console.log(`\n${name}: half of the answers within … ms, 19 of 20 within … ms`);
  for (const template of PATHS) {
    // Only the first run of capitals is replaced: `category=CATEGORY&limit=200` gets the id of
    // Leaks, and a path without capitals stays as it is. A new placeholder needs its key in `ids`.
    const path = template.replace(/[A-Z]+/, (key) => ids[key as keyof typeof ids]);
    const times = await timesOf(path, token);
    // Needs `times` in ascending order. Of 100 times, 0.5 gives index 49, the 50th, and 0.95 gives
    // index 94, the 95th.
    const at = (share: number) => (times[Math.floor((times.length - 1) * share)] ?? 0).toFixed(1).padStart(7);
    console.log(at(0.5), at(0.95), ' ', template);
  }
}

await server.stop();
rmSync(data, { recursive: true, force: true });
process.exit();
