/**
 * The first minutes of a workshop. A visitor's phone is slow (the processor four times slower, 1.6 Mbit/s): they can type
 * the code within 2 s, and see a board of 300 things 3 s after "Join". A letter in a note is on the screen with the next
 * frame, also among 3,000 things. While 100 people join within ten seconds, the server keeps nobody waiting for more than
 * 20 ms (99 of 100 times). Whatever else the computer does slows it too, so the best of several runs counts. Needs built
 * pages.
 *
 * A key that comes right after a frame waits 17 ms for the next one, on an empty page as well. So what counts of a letter is how
 * long the processor works on it: with half a frame, 8 ms, it makes the next one.
 */
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { setTimeout as pause } from 'node:timers/promises';
import { type Browser, chromium, type Page } from '@playwright/test';
import { closeDatabase, openDatabase } from '#server/core/database.ts';
import { SESSION_COOKIE } from '#server/core/routes.ts';
import { makeOrganization, makePerson } from '#server/core/testing.ts';
import { busyWall } from '#server/domains/boards/public/busy-wall.ts';
import { makeBoard } from '#server/domains/boards/public/make-board.ts';
import { domains } from '#server/domains/index.ts';
import type { BoardShareState, JoinedBoard, OpenedBoard } from '#shared/records/boards.ts';
import { launchOptions } from '../tests/support/chromium.ts';
import { startServer } from '../tests/support/server.ts';
import { monitoring, sinceLast } from '../tests/support/server-monitor.ts';
import { markWhen, openSlowPhone, timeFromJoining, whenMarked } from '../tests/support/slow-phone.ts';

const RUNS = 5;
const CROWD = 100;
const CROWD_MS = 10_000;
const LETTERS = 120;

const data = mkdtempSync(join(tmpdir(), 'varno-bench-'));
const server = await startServer(data, monitoring);
openDatabase(join(data, 'varno.db'), domains);
const organizationId = makeOrganization();
const ann = makePerson(organizationId, 'Ann Marlow');
const newWall = (count: number) =>
  makeBoard({
    organizationId,
    title: `${count} things`,
    format: 'blank',
    hostId: ann.membershipId,
    pages: [{ title: '', items: (place) => busyWall(place, count) }],
  });
const [small, large] = [newWall(300), newWall(3000)];
closeDatabase();

const headers = { authorization: `Bearer ${ann.token}`, 'x-ketto-request': '1' };
async function ask<Answer>(method: string, path: string, body?: object): Promise<Answer> {
  const response = await fetch(server.address + path, {
    method,
    headers,
    body: body ? JSON.stringify(body) : null,
  });
  return (response.status === 204 ? undefined : await response.json()) as Answer;
}
const { key: hostKey } = await ask<OpenedBoard>('POST', `/api/v1/boards/${small}/open`);
await ask('PATCH', `/api/j/${hostKey}/board`, { visitorMode: 'notes' });
const { code } = await ask<BoardShareState>('POST', `/api/v1/boards/${small}/share`, { code: 'new' });

async function joinOnPhone(browser: Browser): Promise<{ canType: number; seesBoard: number }> {
  const page = await openSlowPhone(browser);
  await markWhen(page, 'can-type', 'input');
  await markWhen(page, 'sees-board', '.board-stage[data-view]:not([data-items-count="0"])');
  await page.goto(`${server.address}/lumra-join`);
  const canType = await whenMarked(page, 'can-type');
  await page.getByRole('textbox', { name: 'Code on the screen' }).fill(code ?? '');
  await page.getByRole('textbox', { name: 'Your name on the board' }).fill('Vera');
  const seesBoard = await timeFromJoining(page, 'sees-board');
  await page.context().close();
  return { canType, seesBoard };
}

type Trace = {
  name: string;
  pid: number;
  tid: number;
  /** In µs: when it began, how long it took, and how long the processor worked on it. */
  ts: number;
  dur: number;
  tdur: number;
  args: { data?: { type?: string } };
};

/** In ms, the shortest first: how long the processor works on the page from each key to the next one. */
async function typeInto(page: Page): Promise<number[]> {
  await browser.startTracing(page, {
    categories: ['devtools.timeline', 'disabled-by-default-devtools.timeline'],
  });
  for (let letter = 0; letter < LETTERS; letter += 1) {
    await page.keyboard.type(letter % 6 === 5 ? ' ' : 'e');
    await pause(30);
  }
  const { traceEvents } = JSON.parse((await browser.stopTracing()).toString()) as { traceEvents: Trace[] };
  const keys = traceEvents.filter(
    ({ name, args }) => name === 'EventDispatch' && args.data?.type === 'keydown',
  );
  const work = keys.map(() => 0);
  for (const { name, pid, tid, ts, dur, tdur } of traceEvents) {
    if (name !== 'RunTask' || pid !== keys[0]?.pid || tid !== keys[0].tid) continue;
    const letter = keys.findLastIndex((key) => key.ts < ts + dur);
    if (letter >= 0) work[letter] = (work[letter] ?? 0) + tdur / 1000;
  }
  return work.toSorted((a, b) => a - b);
}

async function openNote(): Promise<Page> {
  const context = await browser.newContext({ viewport: { width: 1440, height: 900 } });
  await context.addCookies([{ name: SESSION_COOKIE, value: ann.token, url: server.address }]);
  const page = await context.newPage();
  await page.goto(`${server.address}/app/lumra/${large}`);
  await page.locator('.board-stage[data-view]').waitFor();
  await pause(4000);
  await page.keyboard.press('n');
  await page.locator('.board-stage').click({ position: { x: 500, y: 400 } });
  await page.getByRole('textbox', { name: 'Note text' }).waitFor();
  return page;
}

/** Tells how fast this machine is right now. */
async function openEmpty(): Promise<Page> {
  const page = await browser.newPage();
  await page.setContent('<!doctype html><textarea></textarea>');
  await page.getByRole('textbox').click();
  return page;
}

/** Each page asks as a real one does, and keeps its stream open. */
async function crowd(): Promise<void> {
  const streams = new AbortController();
  await sinceLast();
  await Promise.all(
    Array.from({ length: CROWD }, async (_, number) => {
      await pause((CROWD_MS / CROWD) * number);
      const { key } = await ask<JoinedBoard>('POST', '/api/j/join', { key: code, name: `Person ${number}` });
      await ask('GET', `/api/j/${key}/snapshot?tf=1`);
      const stream = await fetch(`${server.address}/api/j/${key}/stream?tf=1`, { signal: streams.signal });
      stream.body?.pipeTo(new WritableStream()).catch(() => {});
    }),
  );
  await pause(500);
  const { delay } = await sinceLast();
  streams.abort();
  console.log(
    `While ${CROWD} people join within ${CROWD_MS / 1000} s, others wait ${delay.most.toFixed(1)} ms (99 of 100 times, at most 20), ${delay.longest.toFixed(0)} ms at the longest`,
  );
}

const browser = await chromium.launch(launchOptions);
const phones: { canType: number; seesBoard: number }[] = [];
for (let run = 0; run < RUNS; run += 1) phones.push(await joinOnPhone(browser));
const best = (part: 'canType' | 'seesBoard') =>
  `${(Math.min(...phones.map((phone) => phone[part])) / 1000).toFixed(1)} s`;
console.log(`On a slow phone one can type the code after ${best('canType')} (at most 2)`);
console.log(`and sees a board of 300 things ${best('seesBoard')} after "Join" (at most 3)`);
for (const [where, open] of [
  ['on an empty page, for comparison', openEmpty],
  ['in a note among 3,000 things (at most 8)', openNote],
] as const) {
  const page = await open();
  const times = await typeInto(page);
  const at = (share: number) => `${times[Math.floor((times.length - 1) * share)]?.toFixed(1)} ms`;
  console.log(`The processor works on a letter for ${at(0.5)}, 19 of 20 times for ${at(0.95)}: ${where}`);
  await page.context().close();
}
await browser.close();
await crowd();

await server.stop();
rmSync(data, { recursive: true, force: true });
process.exit();
