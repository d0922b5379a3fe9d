/**
 * Somebody signed in to a company of their own sends the largest bodies and pictures and the oddest searches that are
 * allowed, one after the other of each. Meanwhile the inbox of a busy company has to answer within 50 ms (19 of 20
 * times), and the memory that the server takes has to level off.
 */
import { rmSync } from 'node:fs';
import { join } from 'node:path';
import { setTimeout as pause } from 'node:timers/promises';
import sharp from 'sharp';
import { closeDatabase, openDatabase } from '#server/core/database.ts';
import { MAX_JSON_BYTES } from '#server/core/requests/bodies.ts';
import { makeOrganization, makePerson } from '#server/core/testing.ts';
import { domains } from '#server/domains/index.ts';
import { seedBusyCompany, signInAs } from '../tests/support/busy-company.ts';
import { startServer } from '../tests/support/server.ts';
import { monitoring, sinceLast } from '../tests/support/server-monitor.ts';

const PARTS = 8;
const PART_MS = 10_000;

const data = seedBusyCompany();
openDatabase(join(data, 'varno.db'), domains);
const reader = signInAs('Priya Nair');
const stranger = makePerson(makeOrganization(), 'Sam', 'owner').token;
closeDatabase();
const server = await startServer(data, monitoring);

type Asked = { method?: string; body?: BodyInit; headers?: Record<string, string> };

async function ask(token: string, path: string, request: Asked = {}): Promise<number> {
  const headers = { authorization: `Bearer ${token}`, 'x-ketto-request': '1', ...request.headers };
  const answer = await fetch(`${server.address}/api/v1${path}`, { ...request, headers });
  await answer.arrayBuffer();
  return answer.status;
}

const body = JSON.stringify({ name: 'x'.repeat(MAX_JSON_BYTES - 100) });
/** 49 megapixels in 47 KB. */
const picture = new Uint8Array(
  await sharp({ create: { width: 7000, height: 7000, channels: 3, background: 'teal' } })
    .png({ palette: true, compressionLevel: 9 })
    .toBuffer(),
);

/** Each number gives another kind of search: words of one letter, words of three, and numbers, in another order. */
function search(number: number): string {
  const kinds = number.toString(3).padStart(26, '0');
  return Array.from(kinds, (kind, place) => {
    const letter = String.fromCharCode(97 + place);
    return [letter, place, `${letter}he`][Number(kind)];
  }).join(' ');
}

const over = new AbortController();
const done: Record<string, number> = {};
/** Counts the answers by their status. */
async function again(what: string, send: (time: number) => Promise<number>): Promise<void> {
  for (let time = 0; !over.signal.aborted; time += 1) {
    const key = `${what} (${await send(time)})`;
    done[key] = (done[key] ?? 0) + 1;
  }
}
const sendBody = () => ask(stranger, '/rules', { method: 'POST', body });
const sendPicture = (time: number) =>
  ask(stranger, '/files', { method: 'POST', body: picture, headers: { 'x-file-name': `${time}.png` } });
const sendSearch = (time: number) =>
  ask(stranger, `/tickets?view=all&match=words&q=${encodeURIComponent(search(time))}`);

/** Reads the inbox as a page does, now and then. */
async function timeInbox(): Promise<void> {
  const times: number[] = [];
  const end = performance.now() + PART_MS;
  while (performance.now() < end) {
    const start = performance.now();
    await ask(reader, '/tickets');
    times.push(performance.now() - start);
    await pause(50);
  }
  const inOrder = times.toSorted((a, b) => a - b);
  const at = (share: number) => `${inOrder[Math.floor(inOrder.length * share)]?.toFixed(0).padStart(4)} ms`;
  const { memory } = await sinceLast();
  console.log(`${at(0.5)} (half), ${at(0.95)} (19 of 20), ${memory} MB  ${JSON.stringify(done)}`);
}

console.log(`The inbox by itself, then while the stranger is there, every ${PART_MS / 1000} seconds:`);
await timeInbox();
const sending = [again('bodies', sendBody), again('pictures', sendPicture), again('searches', sendSearch)];
for (let part = 0; part < PARTS; part += 1) await timeInbox();

over.abort();
await Promise.all(sending);
await server.stop();
rmSync(data, { recursive: true, force: true });
process.exit();
