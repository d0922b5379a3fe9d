/**
 * The phone app. With the processor slowed four times the inbox has to stand 1.2 s after the start. And a thousand phones get a
 * push at once, meanwhile others may not wait for longer than 20 ms (99 of 100).
 */
import { randomUUID } from 'node:crypto';
import { mkdtempSync, rmSync } from 'node:fs';
import type { IncomingMessage, ServerResponse } from 'node:http';
import { createServer } from 'node:https';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { chromium } from '@playwright/test';
import { startSession } from '#server/core/accounts.ts';
import { closeDatabase, get, openDatabase, sql } from '#server/core/database.ts';
import { ownCertificate } from '#server/core/requests/certificate.ts';
import { makeOrganization, makePerson } from '#server/core/testing.ts';
import { makeConversation } from '#server/domains/chat/public/testing.ts';
import { domains } from '#server/domains/index.ts';
import { launchOptions } from '../tests/support/chromium.ts';
import { appFile, openPhone } from '../tests/support/phone.ts';
import { listenAnywhere } from '../tests/support/ports.ts';
import { startServer } from '../tests/support/server.ts';
import { monitoring, sinceLast } from '../tests/support/server-monitor.ts';
import { markWhen, whenMarked } from '../tests/support/slow-phone.ts';

const STARTS = 5;
/** With fewer it is quick to try: `PHONES=50 npm run bench phone`. */
const PHONES = Number(process.env.PHONES || 1000);

const data = mkdtempSync(join(tmpdir(), 'varno-bench-'));
const server = await startServer(data, monitoring);
openDatabase(join(data, 'varno.db'), domains);
/**
 * The server has already started on this directory, so its demo companies are there to be read.
 * Without an owner nobody could be signed in on the phone.
 */
const owner = get<{ userId: string; organizationId: string }>(
  sql`select userId, organizationId from memberships where role = 'owner'`,
);
if (!owner) throw new Error('The demo companies have no owner.');
const token = startSession(owner.userId, owner.organizationId);
const organizationId = makeOrganization();
const writer = makePerson(organizationId, 'Writer');
const people = Array.from({ length: PHONES }, (_, number) => makePerson(organizationId, `Person ${number}`));
const channel = makeConversation([writer, ...people], {}, { notify: 'all' });
closeDatabase();

/** On a phone the pages come from the phone itself, and neither a test nor a network is in between. */
const files = new Map<string, ReturnType<typeof appFile>>();
/**
 * Keeps the promise and not the file, so a path asked for twice is looked up once, even while the
 * first lookup is still running. A lookup that failed is kept as well and answered with 404.
 */
const givePage = async ({ url = '/' }: IncomingMessage, answer: ServerResponse) => {
  const { pathname } = new URL(url, 'https://localhost');
  const found = files.get(pathname) ?? appFile(pathname, server.address);
  files.set(pathname, found);
  const file = await found.catch(() => null);
  answer.writeHead(file ? 200 : 404, { 'content-type': file?.type ?? 'text/plain' }).end(file?.body);
};
const pages = createServer(await ownCertificate(data), (asked, answer) => void givePage(asked, answer));
const port = await listenAnywhere(pages);
const browser = await chromium.launch({
  ...launchOptions,
  args: [
    ...launchOptions.args,
    `--host-resolver-rules=MAP localhost 127.0.0.1:${port}`,
    '--ignore-certificate-errors',
  ],
});
const starts: number[] = [];
for (let start = 0; start < STARTS; start += 1) {
  const { page, context } = await openPhone(browser, { platform: 'android', address: server.address, token });
  // Takes away the routes that openPhone set on the context. Requests then go straight to the page
  // server, and the test process does not add its own time to them.
  await context.unrouteAll();
  const devTools = await context.newCDPSession(page);
  // Slowed before the page is opened, so that loading and starting the app are slowed too.
  await devTools.send('Emulation.setCPUThrottlingRate', { rate: 4 });
  // Has to be set up before goto, or the first ticket link could show before anything looks for
  // it.
  await markWhen(page, 'inbox', 'main a[href^="/app/tickets/"]');
  await page.goto('https://localhost/app/inbox');
  starts.push(await whenMarked(page, 'inbox'));
  // Every start gets a fresh context, so nothing the browser stored in one start helps the next.
  await context.close();
}
await browser.close();
pages.close();
// The quickest of the five starts counts, which leaves out what else the computer was busy with.
console.log(`The inbox stands ${Math.min(...starts).toFixed(0)} ms after the start (at most 1200 ms)`);

/**
 * The token is that of whoever asks, and hides the owner's token from above.
 */
const ask = (token: string, method: string, path: string, body: object) =>
  fetch(`${server.address}/api/v1${path}`, {
    method,
    headers: { authorization: `Bearer ${token}`, 'x-ketto-request': '1' },
    body: JSON.stringify(body),
  });
for (const person of people) {
  // The membership's id doubles as the device token. That is how the pushes of each person are
  // found again under /phone-push/ below.
  const device = { platform: 'ios', token: person.membershipId, appVersion: '1.4.0 (41)' };
  await ask(person.token, 'PUT', '/push/devices', device);
}
// Begins a new span, so that signing up the phones one by one is not counted.
await sinceLast();
await ask(writer.token, 'POST', `/chat/conversations/${channel}/messages`, {
  text: 'All hands',
  mentions: people.slice(0, 50).map(({ membershipId }) => membershipId),
  clientKey: randomUUID(),
});
/**
 * Adds up what arrived at all the phones. One push for each would make 1000 with the usual number.
 */
const came = async () => {
  const counts = people.map(async ({ membershipId }) => {
    const answer = await fetch(`${server.address}/api/phone-push/${membershipId}`);
    return ((await answer.json()) as { data: object[] }).data.length;
  });
  return (await Promise.all(counts)).reduce((sum, count) => sum + count, 0);
};
await new Promise((resolve) => setTimeout(resolve, 3000));
/**
 * Read before came() runs, because that sends one request per phone and would add to the delays.
 */
const { delay } = await sinceLast();
console.log(
  `${await came()} pushes to ${PHONES} phones: others waited ${delay.most.toFixed(1)} ms (99 of 100, at most 20 ms), ${delay.longest.toFixed(1)} ms (longest)`,
);
await server.stop();
rmSync(data, { recursive: true, force: true });
process.exit();
