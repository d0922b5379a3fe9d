/**
 * Twenty wrong passwords for protected e-mails at once: how long they keep everybody else waiting. The event loop has to
 * be free again within 20 ms.
 */
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { closeDatabase, get, openDatabase, sql, write } from '#server/core/database.ts';
import { domains } from '#server/domains/index.ts';
import { hashPassword, lockEmail } from '#server/domains/mail/public/locked-emails.ts';
import { startServer } from '../tests/support/server.ts';
import { monitoring, sinceLast } from '../tests/support/server-monitor.ts';

const GUESSES = 20;

const data = mkdtempSync(join(tmpdir(), 'varno-bench-'));
/**
 * Started once and stopped again so that the data directory is filled: the outgoing message that
 * gets locked below comes from there.
 */
const first = await startServer(data);
await first.stop();
openDatabase(join(data, 'varno.db'), domains);
/**
 * Hashed beforehand, because hashing has to be awaited and the callback given to write is not
 * async.
 */
const password = await hashPassword('blue kettle');
const message = get<{ id: string }>(sql`select id from ticketMessages where kind = 'out'`);
write(() => lockEmail(message?.id ?? '', { subject: 'Test results', password, days: 7 }));
const key = get<{ key: string }>(sql`select key from lockedEmails`)?.key;
closeDatabase();

const server = await startServer(data, monitoring);
/**
 * Sends no session, just the key of the locked e-mail. No guess equals "blue kettle", so each one
 * is a wrong password.
 */
const guess = (number: number) =>
  fetch(`${server.address}/api/v1/locked-emails/${key}`, {
    method: 'POST',
    headers: { 'x-ketto-request': '1' },
    body: JSON.stringify({ password: `guess ${number}` }),
  });
// The first one of all also loads what the others need.
await guess(0);
const aMoment = () =>
  new Promise((resolve) => {
    setTimeout(resolve, 1500);
  });
// The first moment lets the start and the first guess die down, and its delays are dropped. The
// second is measured with nothing going on, to compare with. Reading it also begins the span of
// the guesses.
await aMoment();
await sinceLast();
await aMoment();
const idle = (await sinceLast()).delay;
const began = performance.now();
const answers = await Promise.all(Array.from({ length: GUESSES }, (_, number) => guess(number)));
const took = Math.round(performance.now() - began);
const { delay } = await sinceLast();
/**
 * A 403 is taken as a password that was compared and found wrong. Guesses answered otherwise are
 * left out, so the printed number shows how many did the costly work.
 */
const checked = answers.filter(({ status }) => status === 403).length;
console.log(`${GUESSES} guesses, ${checked} of them checked, in ${took} ms`);
const inWords = ({ most, longest }: typeof delay) =>
  `${most.toFixed(1)} ms, 99 times of 100, and ${longest.toFixed(1)} ms once`;
console.log(`others waited ${inWords(delay)}`);
console.log(`without them ${inWords(idle)}`);
await server.stop();
rmSync(data, { recursive: true, force: true });
process.exit();
