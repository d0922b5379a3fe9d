/**
 * What e-mail from before a mailbox was connected costs everybody else: while 50,000 of them are counted, nobody waits for
 * more than 20 ms (99 of 100 times); while they are brought in, the inbox of a busy company answers within 50 ms (19 of 20
 * times).
 */
import { rmSync } from 'node:fs';
import { join } from 'node:path';
import { setTimeout as pause } from 'node:timers/promises';
import { closeDatabase, get, openDatabase, sql, update, write } from '#server/core/database.ts';
import { settings } from '#server/core/settings.ts';
import { domains } from '#server/domains/index.ts';
import { saveMailServer } from '#server/domains/mail/connecting/mail-servers.ts';
import { rawMail } from '#server/domains/mail/public/testing.ts';
import { newsletter } from '#server/domains/tickets/demo/ticket.ts';
import type { Mailbox, OlderMail } from '#shared/records/mailboxes.ts';
import { seedBusyCompany, signInAs } from '../tests/support/busy-company.ts';
import { startMailServer } from '../tests/support/mail-server.ts';
import { startServer } from '../tests/support/server.ts';
import { monitoring, sinceLast } from '../tests/support/server-monitor.ts';

const MAILS = 50_000;
const BRINGING_MS = 60_000;
const PATHS = ['/tickets/counts', '/tickets', '/tickets?view=done', '/tickets?view=done&q=boiler'];

const tell = (ms: number, what: string) => console.log(`${ms.toFixed(1).padStart(8)} ms  ${what}`);

const address = 'service@older.example';
const mailServer = await startMailServer();
const items = Array.from({ length: 40 }, () => ['Valve', 'It closes by itself.'] as const);
const html = newsletter({
  from: 'Pipe & Co',
  colour: '#1b6b5a',
  title: 'New',
  intro: 'Quiet.',
  items,
  button: 'More',
});
/**
 * 60,000 bytes become 80,000 characters of base64. The replace breaks them after every 76, which
 * makes 1052 full lines and a rest of 48 characters.
 */
const plan = Buffer.alloc(60_000, 'plan').toString('base64').replace(/.{76}/g, '$&\n');
/**
 * The parts are divided by "--a", which has to match the boundary=a in the headers of the rich
 * mails below.
 */
const body = `--a\nContent-Type: text/html\n\n${html}\n--a\nContent-Type: application/pdf; name=plan.pdf
Content-Transfer-Encoding: base64\n\n${plan}\n--a--`;
const at = new Date('2024-01-08T09:00:00Z');
for (let number = 0; number < MAILS; number += 1) {
  const headers = { Subject: `Question ${number}`, 'Message-ID': `<${number}@older.example>` };
  // Mails 0, 10, 20 and so on carry the newsletter and the PDF, 5,000 of the 50,000; the others
  // are one line of text. Each has a Message-ID of its own.
  const isRich = number % 10 === 0;
  const rich = { ...headers, 'Content-Type': 'multipart/mixed; boundary=a' };
  mailServer.deliver(address, isRich ? rawMail(rich, body) : rawMail(headers, 'Could someone come?'), { at });
}

const data = seedBusyCompany();
// Set before saveMailServer runs in this process, and handed to the server below, so that both
// work with the same key.
settings.secretKey = 'key of the measurements';
openDatabase(join(data, 'varno.db'), domains);
const token = signInAs('Priya Nair');
const mailbox = get<{ id: string }>(sql`select id from mailboxes where name = 'Service'`)?.id ?? '';
// The mailbox gets the very address the mails were delivered to, and Priya Nair becomes an owner
// before the server starts, as the requests below are made with her token.
write(() => {
  update('mailboxes', { address }, sql`id = ${mailbox}`);
  const login = { host: '127.0.0.1', port: mailServer.port, secure: false, username: address };
  saveMailServer(mailbox, 'imap', { ...login, password: mailServer.password });
  update(
    'memberships',
    { role: 'owner' },
    sql`userId in (select id from users where displayName = 'Priya Nair')`,
  );
});
closeDatabase();

const server = await startServer(data, { VARNO_SECRET_KEY: settings.secretKey, ...monitoring });
/**
 * Without json, JSON.stringify gives undefined and fetch sends no body, which a GET requires. A
 * refusal throws, so it cannot pass for a quick answer.
 */
async function ask<Body>(method: string, path: string, json?: object): Promise<Body> {
  const headers = { authorization: `Bearer ${token}`, 'x-ketto-request': '1' };
  const answer = await fetch(`${server.address}/api/v1${path}`, {
    method,
    headers,
    body: JSON.stringify(json),
  });
  const text = await answer.text();
  if (!answer.ok) throw new Error(`${method} ${path} answered ${answer.status}: ${text}`);
  return (text ? JSON.parse(text) : undefined) as Body;
}
/**
 * Asks again every half second, without a limit, until isSo accepts the state of this mailbox; a
 * mailbox that has no such state yet counts as not there. What is timed with it can therefore come
 * out about 500 ms too long.
 */
async function until(isSo: (older: OlderMail) => boolean): Promise<OlderMail> {
  for (;;) {
    const { data } = await ask<{ data: Mailbox[] }>('GET', '/mailboxes');
    const older = data.find(({ id }) => id === mailbox)?.older;
    if (older && isSo(older)) return older;
    await pause(500);
  }
}

// The first time, the mail server has to look into each of them.
for (const round of ['for the first time', 'once more']) {
  await sinceLast();
  const start = performance.now();
  await ask('POST', `/mailboxes/${mailbox}/older/measure`);
  // The count is null as long as there is no result, so a mailbox that is not measuring yet does
  // not end the first round.
  const { count } = await until(({ measuring, count }) => !measuring && count !== null);
  tell(performance.now() - start, `to count ${count} e-mails ${round}`);
  const { delay } = await sinceLast();
  tell(delay.most, 'that others waited meanwhile, 99 of 100 times (at most 20 ms)');
  tell(delay.longest, 'at most');
}

await ask('POST', `/mailboxes/${mailbox}/history`, { action: 'start' });
// Waits for the first e-mail to be brought in, so that the requests below are timed while the work
// is under way.
await until(({ history }) => history.done > 0);
const times: number[] = [];
// The time is checked between passes, so a pass that has begun still asks for all four paths.
for (const end = performance.now() + BRINGING_MS; performance.now() < end; ) {
  for (const path of PATHS) {
    const start = performance.now();
    await ask('GET', path);
    times.push(performance.now() - start);
    await pause(20);
  }
}
/**
 * Accepts whatever state comes first, which makes it a single look at how far the history has got.
 */
const { history } = await until(() => true);
// Of 400 times this takes index floor(400 × 0.95) = 380, the 381st quickest.
tell(
  times.toSorted((a, b) => a - b)[Math.floor(times.length * 0.95)] ?? 0,
  'for the inbox, 19 of 20 times (at most 50 ms)',
);
console.log(`${history.done} e-mails were brought in within ${BRINGING_MS / 1000} s.`);

await server.stop();
await mailServer.remove();
rmSync(data, { recursive: true, force: true });
process.exit();
