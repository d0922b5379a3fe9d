/**
 * How a board feels on a computer without a graphics card. With 10,000 things on it, the view moves at 55 frames a
 * second, for less than 30 ms of processor time each (of all the browser's processes). While twenty others draw among
 * 3,000, one's own line is on the screen within 33 ms (19 of 20 times). Whatever else the computer does slows it too, so
 * the best of several runs counts. After a second of panning on a board that was opened just now, nothing in view is empty, nor
 * where the computer is six times slower. Needs built pages.
 */
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { type CDPSession, chromium, type Page } from '@playwright/test';
import { closeDatabase, openDatabase } from '#server/core/database.ts';
import { SESSION_COOKIE } from '#server/core/routes.ts';
import { makeOrganization, makePerson, type TestPerson } from '#server/core/testing.ts';
import { busyWall } from '#server/domains/boards/public/busy-wall.ts';
import { makeBoard } from '#server/domains/boards/public/make-board.ts';
import { domains } from '#server/domains/index.ts';
import type { BoardPresence, BoardSnapshot, OpenedBoard } from '#shared/records/boards.ts';
import { launchOptions } from '../tests/support/chromium.ts';
import { startServer } from '../tests/support/server.ts';

const RUNS = 5;
const RUN_MS = 3000;
const OTHERS = 20;

const data = mkdtempSync(join(tmpdir(), 'varno-bench-'));
const server = await startServer(data);
openDatabase(join(data, 'varno.db'), domains);
const organizationId = makeOrganization();
const ann = makePerson(organizationId, 'Ann Marlow');
const others = Array.from({ length: OTHERS }, (_, number) => makePerson(organizationId, `Person ${number}`));
const newWall = (count: number) =>
  makeBoard({
    organizationId,
    title: `${count} things`,
    format: 'blank',
    hostId: ann.membershipId,
    pages: [{ title: '', items: (place) => busyWall(place, count) }],
  });
const [full, busy] = [newWall(10_000), newWall(3000)];
closeDatabase();

const browser = await chromium.launch(launchOptions);
const devTools = await browser.newBrowserCDPSession();

/** Of all the browser's processes, in ms. */
async function processorTime(): Promise<number> {
  const { processInfo } = await devTools.send('SystemInfo.getProcessInfo');
  return processInfo.reduce((sum, { cpuTime }) => sum + cpuTime * 1000, 0);
}

async function comeTo(id: string, slower = 1): Promise<Page> {
  const context = await browser.newContext({
    baseURL: server.address,
    viewport: { width: 1440, height: 900 },
  });
  await context.addCookies([{ name: SESSION_COOKIE, value: ann.token, url: server.address }]);
  const page = await context.newPage();
  if (slower > 1) await slowDown(page, slower);
  await page.goto(`/app/lumra/${id}`);
  await page.locator('.board-stage[data-view]').waitFor();
  return page;
}

async function slowDown(page: Page, rate: number): Promise<void> {
  await (await page.context().newCDPSession(page)).send('Emulation.setCPUThrottlingRate', { rate });
}

async function open(id: string): Promise<Page> {
  const page = await comeTo(id);
  // Until everything is painted.
  await page.waitForTimeout(5000);
  return page;
}

const frames = (page: Page) =>
  page.evaluate(() => {
    const counter = { frames: 0 };
    const count = () => {
      counter.frames += 1;
      requestAnimationFrame(count);
    };
    requestAnimationFrame(count);
    Object.assign(window, { counter });
  });
const framesSoFar = (page: Page) =>
  page.evaluate(() => (window as unknown as { counter: { frames: number } }).counter.frames);

type Panning = { perSecond: number; each: number };

/** Turns the wheel to and fro, as somebody looks round. `zoom`: how close, in steps of a quarter. */
async function panning(zoom: number): Promise<Panning[]> {
  const page = await open(full);
  for (let step = 0; step < zoom; step += 1) await page.getByRole('button', { name: 'Zoom in' }).click();
  await page.waitForTimeout(3000);
  await page.mouse.move(800, 500);
  await frames(page);
  const runs: Panning[] = [];
  for (let run = 0; run < RUNS; run += 1) {
    const [time, count, start] = [await processorTime(), await framesSoFar(page), performance.now()];
    for (let turn = 0; performance.now() - start < RUN_MS; turn += 1) {
      const way = Math.floor(turn / 60) % 2 ? -1 : 1;
      await page.mouse.wheel(12 * way, 8 * way);
    }
    const drawn = (await framesSoFar(page)) - count;
    runs.push({
      perSecond: (drawn / (performance.now() - start)) * 1000,
      each: ((await processorTime()) - time) / drawn,
    });
  }
  await page.context().close();
  return runs;
}

/** Of each square of the view, the share that something is painted on. */
const paintedParts = (page: Page) =>
  page.evaluate(() => {
    const canvas = document.querySelector<HTMLCanvasElement>('.board-stage canvas');
    if (!canvas) return [];
    const { width, height } = canvas;
    const paper = new OffscreenCanvas(width, height).getContext('2d');
    paper?.drawImage(canvas, 0, 0);
    const side = 16;
    const parts: number[] = [];
    for (let y = 0; y + side <= height; y += side) {
      for (let x = 0; x + side <= width; x += side) {
        const { data } = paper?.getImageData(x, y, side, side) ?? { data: [] };
        let painted = 0;
        // The paper is almost white.
        for (let at = 0; at < data.length; at += 4) if ((data[at + 2] ?? 255) < 225) painted += 1;
        parts.push(painted / side ** 2);
      }
    }
    return parts;
  });

/** The share of what lies in view that is still empty after a second of panning. `zoom`: see `panning`. */
async function emptyAtFirst(zoom: number, slower: number): Promise<number> {
  const page = await comeTo(full, slower);
  for (let step = 0; step < zoom; step += 1) await page.getByRole('button', { name: 'Zoom in' }).click();
  await page.mouse.move(800, 500);
  const start = performance.now();
  while (performance.now() - start < 1000) await page.mouse.wheel(12, 8);
  const early = await paintedParts(page);
  await slowDown(page, 1);
  await page.waitForTimeout(8000);
  const late = await paintedParts(page);
  await page.context().close();
  const there = late.flatMap((share, part) => (share > 0.5 ? [early[part] ?? 0] : []));
  return there.filter((share) => share < 0.1).length / there.length;
}

/** Somebody who draws one line after the other, a piece every 80 ms. Answers what ends it. */
async function drawForever({ token }: TestPerson, number: number): Promise<() => void> {
  const headers = { authorization: `Bearer ${token}`, 'x-ketto-request': '1' };
  const opened = await fetch(`${server.address}/api/v1/boards/${busy}/open`, { method: 'POST', headers });
  const { key } = (await opened.json()) as OpenedBoard;
  const snapshot = await fetch(`${server.address}/api/j/${key}/snapshot`);
  const pageId = ((await snapshot.json()) as BoardSnapshot).pages[0]?.id ?? '';
  let piece = 0;
  let id: string = crypto.randomUUID();
  const timer = setInterval(() => {
    piece += 1;
    const done = piece % 25 === 0;
    const [x, y] = [500 + (piece % 25) * 40, 400 + number * 200];
    const points = Array.from({ length: 8 }, (_, step) => [x + step * 5, y + (step % 3) * 9, 0.5]).flat();
    const ink = { id, pageId, tool: 'pen', colour: '#2563eb', width: 8, points, done } as const;
    if (done) id = crypto.randomUUID();
    const presence: BoardPresence = { cursor: { pageId, x, y }, ink };
    const sent = { method: 'POST', headers, body: JSON.stringify(presence) };
    // What gets lost is followed by something newer.
    fetch(`${server.address}/api/j/${key}/live`, sent).catch(() => {});
  }, 80);
  return () => clearInterval(timer);
}

/** From the movement of the pen until what follows the frame with the line. */
async function ownLine(): Promise<number[]> {
  const page = await open(busy);
  const pen: CDPSession = await page.context().newCDPSession(page);
  await page.keyboard.press('p');
  await page.evaluate(() => {
    const times: number[] = [];
    Object.assign(window, { times });
    document.addEventListener(
      'pointermove',
      ({ timeStamp, buttons }) => {
        if (buttons === 0) return;
        requestAnimationFrame(() => setTimeout(() => times.push(performance.now() - timeStamp)));
      },
      { capture: true },
    );
  });
  const ends = await Promise.all(others.map(drawForever));
  await page.waitForTimeout(2000);
  const press = (type: 'mousePressed' | 'mouseMoved' | 'mouseReleased', x: number, y: number) =>
    pen.send('Input.dispatchMouseEvent', {
      type,
      x,
      y,
      button: 'left',
      buttons: type === 'mouseReleased' ? 0 : 1,
      clickCount: 1,
      pointerType: 'pen',
      force: 0.6,
    });
  for (let stroke = 0; stroke < 12; stroke += 1) {
    await press('mousePressed', 500, 300 + stroke * 20);
    for (let step = 0; step < 60; step += 1) {
      await press('mouseMoved', 500 + step * 8, 300 + stroke * 20 + (step % 7) * 3);
      await new Promise((resolve) => {
        setTimeout(resolve, 8);
      });
    }
    await press('mouseReleased', 980, 300 + stroke * 20);
  }
  const times = await page.evaluate(() => (window as unknown as { times: number[] }).times);
  for (const end of ends) end();
  await page.context().close();
  return times.toSorted((a, b) => a - b);
}

for (const [name, zoom] of [
  ['the whole page', 0],
  ['a part of it', 8],
] as const) {
  const runs = await panning(zoom);
  const fastest = Math.max(...runs.map(({ perSecond }) => perSecond));
  const least = Math.min(...runs.map(({ each }) => each));
  console.log(
    `10,000 things, ${name}: ${fastest.toFixed(0)} frames a second (at least 55), ${least.toFixed(1)} ms of processor time each (at most 30)`,
  );
}
for (const slower of [1, 6]) {
  const [whole, part] = [await emptyAtFirst(0, slower), await emptyAtFirst(8, slower)];
  const percent = (share: number) => `${(share * 100).toFixed(0)} %`;
  console.log(
    `A second after opening, ${slower} times slower: ${percent(whole)} of the whole page is empty, ${percent(part)} of a part of it (0 %)`,
  );
}
const times = await ownLine();
const at = (share: number) => `${times[Math.floor((times.length - 1) * share)]?.toFixed(0)} ms`;
console.log(
  `One's own line while ${OTHERS} others draw: ${at(0.5)} (median), ${at(0.95)} (19 of 20, at most 33 ms)`,
);

await browser.close();
await server.stop();
rmSync(data, { recursive: true, force: true });
process.exit();
