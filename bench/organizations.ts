/**
 * What it costs everybody else when an organization with 200,000 e-mails and 1 GB of files is taken along as a ZIP, and
 * when it is erased: nobody waits for more than 20 ms (99 of 100 times), and the server takes less than 300 MB.
 */

import { randomBytes, randomUUID } from 'node:crypto';
import { mkdirSync, rmSync, writeFileSync } from 'node:fs';
import { dirname, join } from 'node:path';
import { setTimeout as pause } from 'node:timers/promises';
import { fromNow, now } from '#server/core/clock.ts';
import { all, get, insert, openDatabase, run, sql, write } from '#server/core/database.ts';
import { pathOf } from '#server/core/files.ts';
import { settings } from '#server/core/settings.ts';
import { domains } from '#server/domains/index.ts';
import type { DataExports } from '#shared/records/organizations.ts';
import { DAY_MS } from '#shared/vocabulary/durations.ts';
import { seedBusyCompany, signInAs } from '../tests/support/busy-company.ts';
import { startServer } from '../tests/support/server.ts';
import { monitoring, sinceLast } from '../tests/support/server-monitor.ts';

/**
 * One file per ticket, so 1000 files of 1 MiB need as many tickets that came through a mailbox.
 * With fewer tickets the export gets smaller.
 */
const FILES = 1000;
const FILE_BYTES = 1024 * 1024;

const data = seedBusyCompany();
settings.data = data;
// Stays open to the end, beside the server's own connection: the sessions are changed through it
// later, and the end of the erasing is read from it.
openDatabase(join(data, 'varno.db'), domains);
/**
 * Nora's company is the one that is exported and erased. Rosa belongs to another, so her token
 * still works while Nora's company goes.
 */
const [nora, rosa] = [signInAs('Nora Finch'), signInAs('Rosa Lindqvist')];
const company = get<{ id: string; name: string }>(
  sql`select organizations.id, name from organizations join memberships on organizationId = organizations.id
      join users on users.id = userId where displayName = 'Nora Finch'`,
);
const tickets = all<{ id: string }>(
  sql`select id from tickets where organizationId = ${company?.id} and mailboxId is not null limit ${FILES}`,
);
// The bytes are written directly, so the directory that pathOf points into has to exist first.
mkdirSync(dirname(pathOf('')), { recursive: true });
write(() => {
  for (const { id: placeId } of tickets) {
    const file = { id: randomUUID(), organizationId: company?.id ?? '' };
    // Random bytes hardly compress, so the ZIP gets about as big as the files themselves.
    writeFileSync(pathOf(file.id), randomBytes(FILE_BYTES));
    insert('files', { ...file, name: 'photo.jpg', size: FILE_BYTES, createdAt: now() });
    insert('fileRecords', file);
    // The carrier's id is made up; placeId is what ties the file to a real ticket.
    const carrier = { carrierId: randomUUID(), area: 'tickets', placeId };
    insert('fileCarriers', { fileId: file.id, organizationId: file.organizationId, ...carrier });
  }
});

const server = await startServer(data, monitoring);
async function ask<Body>(token: string, method: string, path: string, json?: object): Promise<Body> {
  const answer = await fetch(`${server.address}/api/v1${path}`, {
    method,
    headers: { authorization: `Bearer ${token}`, 'x-ketto-request': '1' },
    body: JSON.stringify(json),
  });
  const text = await answer.text();
  if (!answer.ok) throw new Error(`${method} ${path} answered ${answer.status}: ${text}`);
  return (text ? JSON.parse(text) : undefined) as Body;
}

/** Somebody of another organization goes on working, and saves something again and again. */
async function measure(what: string, isOver: () => Promise<boolean>): Promise<void> {
  await sinceLast();
  const start = performance.now();
  const waits: number[] = [];
  while (!(await isOver())) {
    for (let k = 0; k < 20; k += 1) {
      const asked = performance.now();
      // Medium and large take turns, also from one batch of 20 to the next, so each save changes
      // the value.
      await ask(rosa, 'PUT', '/me/text-size', { size: k % 2 ? 'large' : 'medium' });
      waits.push(performance.now() - asked);
      await pause(25);
    }
  }
  const seconds = (performance.now() - start) / 1000;
  const { delay, memory } = await sinceLast();
  // Of 200 waits this takes index 198, the 199th quickest. If isOver says yes at once there are
  // none, and it is 0.
  const saved = waits.toSorted((one, other) => one - other)[Math.floor(waits.length * 0.99)] ?? 0;
  console.log(`${what}: ${seconds.toFixed(0)} s
  ${delay.most.toFixed(1).padStart(6)} ms  that others waited, 99 of 100 times (at most 20 ms)
  ${delay.longest.toFixed(1).padStart(6)} ms  at most
  ${saved.toFixed(1).padStart(6)} ms  to save something, 99 of 100 times
  ${String(memory).padStart(6)} MB  of memory (at most 300 MB)`);
}

await ask(nora, 'POST', '/exports');
// An empty list counts as not ready yet. A failed export throws, as the loop would otherwise go on
// for good.
await measure('Taken along', async () => {
  const { exports } = await ask<DataExports>(nora, 'GET', '/exports');
  if (exports[0]?.status === 'failed') throw new Error('The export could not be made.');
  return exports[0]?.status === 'ready';
});

await ask(nora, 'POST', '/company/delete', { confirmName: company?.name });
// Whoever goes on working meanwhile stays signed in.
write(() => run(sql`update sessions set lastSeenAt = ${fromNow(30 * DAY_MS)}`));
// Comes after lastSeenAt was set the same 30 days ahead: by the moved clock those sessions were
// seen just now, not a month ago.
server.moveClock(30 * DAY_MS);
await measure('Erased', async () => !get(sql`select 1 from organizations where id = ${company?.id}`));

await server.stop();
rmSync(data, { recursive: true, force: true });
process.exit();
