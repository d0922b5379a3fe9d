/**
 * What a CRM that never answers costs: ten people open 300 of 20,000 tickets, each page asking for the customer's card too. A
 * ticket comes as fast as without a CRM.
 */
import { rmSync } from 'node:fs';
import { createServer } from 'node:net';
import { join } from 'node:path';
import {
  all,
  closeDatabase,
  insert,
  type NewRow,
  openDatabase,
  run,
  sql,
  update,
  write,
} from '#server/core/database.ts';
import { domains } from '#server/domains/index.ts';
import { seedBusyCompany, signInAs } from '../tests/support/busy-company.ts';
import { startServer } from '../tests/support/server.ts';

const PEOPLE = 10;
const TICKETS = 300;
/** Whatever else the computer does slows it too, so the best round counts. */
const ROUNDS = 3;

/** Takes every connection, and says nothing. */
const silent = createServer(() => {}).listen(0, '127.0.0.1');
// Port 0 lets the system pick a free port, so the address can be read only once the server
// listens.
await new Promise((resolve) => {
  silent.once('listening', resolve);
});
const { port } = silent.address() as { port: number };

const data = seedBusyCompany();
const file = join(data, 'varno.db');
openDatabase(file, domains);
const token = signInAs('Nora Finch');
const tickets = all<{ id: string }>(
  sql`select id from tickets where customerEmail is not null and deletedAt is null order by rowKey desc limit ${TICKETS}`,
).map(({ id }) => id);
const client = { clientId: crypto.randomUUID(), clientName: 'Helen Ashworth' };
// All the chosen tickets get the same client, so every card asked for belongs to one customer.
write(() => {
  for (const id of tickets) update('tickets', client, sql`id = ${id}`);
});

/**
 * The database must be open when this is called: it is closed here while the server runs on the
 * same folder, and opened again at the end because the caller writes to it before the next round.
 * Answers the times in ascending order.
 */
async function timesToOpen(): Promise<number[]> {
  closeDatabase();
  const server = await startServer(data);
  const ask = async (path: string) => {
    const answer = await fetch(`${server.address}/api/v1${path}`, {
      headers: { authorization: `Bearer ${token}` },
    });
    // Reading the body to its end makes the time cover the whole answer, not just its headers.
    await answer.text();
  };
  // The first requests are slow for everybody.
  for (const id of tickets.slice(0, PEOPLE)) await ask(`/tickets/${id}`);
  const times: number[] = [];
  const cards: Promise<void>[] = [];
  const waiting = [...tickets];
  const openTickets = async () => {
    // The ten loops share one list. Taking an id is synchronous, so no two of them open the same
    // ticket.
    for (let id = waiting.pop(); id !== undefined; id = waiting.pop()) {
      // Asked first and not awaited, so the card is under way while the ticket is timed but its
      // own wait is not counted.
      cards.push(ask(`/tickets/${id}/customer`));
      const start = performance.now();
      await ask(`/tickets/${id}`);
      times.push(performance.now() - start);
    }
  };
  await Promise.all(Array.from({ length: PEOPLE }, openTickets));
  await Promise.all(cards);
  await server.stop();
  openDatabase(file, domains);
  return times.toSorted((one, other) => one - other);
}

/**
 * Kept in memory, because each round empties the table and puts this row back with another
 * address.
 */
const [link] = all<NewRow<'crmLinks'>>(sql`select * from crmLinks`);
const best = { 'with a CRM that never answers': Infinity, 'without a CRM': Infinity };
for (let round = 0; round < ROUNDS; round += 1) {
  for (const which of ['without a CRM', 'with a CRM that never answers'] as const) {
    write(() => {
      run(sql`delete from crmLinks`);
      if (link && which !== 'without a CRM') insert('crmLinks', { ...link, url: `http://127.0.0.1:${port}` });
    });
    const times = await timesToOpen();
    // With 300 times the index is 285, the 286th fastest, so 14 slower ones are left out.
    best[which] = Math.min(best[which], times[Math.floor(times.length * 0.95)] ?? Infinity);
  }
}
for (const [which, time] of Object.entries(best)) {
  console.log(`${which}, 95 of 100 tickets within ${time.toFixed(1)} ms`);
}

closeDatabase();
silent.close();
rmSync(data, { recursive: true, force: true });
// Closing the silent server only stops new connections; this ends the process even if old ones are
// still open.
process.exit();
