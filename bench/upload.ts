/**
 * Somebody sends a film of nearly 200 MiB from the chat and somebody else downloads it: the memory of the page and of the
 * server has to stay as it was. A film of a second goes first, which tells what the first file of a page takes whatever
 * its size. Then another team sends a photo, alone and beside three pictures that take long: it has to be there as soon, within
 * 100 ms. Needs built pages.
 */
import { execFileSync } from 'node:child_process';
import { mkdtempSync, readFileSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { basename, join } from 'node:path';
import { setInterval } from 'node:timers/promises';
import { chromium } from '@playwright/test';
import sharp from 'sharp';
import { closeDatabase, openDatabase } from '#server/core/database.ts';
import { SESSION_COOKIE } from '#server/core/routes.ts';
import { makeOrganization, makePerson } from '#server/core/testing.ts';
import { makeConversation } from '#server/domains/chat/public/testing.ts';
import { domains } from '#server/domains/index.ts';
import { launchOptions } from '../tests/support/chromium.ts';
import { startServer } from '../tests/support/server.ts';
import { monitoring, sinceLast } from '../tests/support/server-monitor.ts';

const data = mkdtempSync(join(tmpdir(), 'varno-bench-'));
const server = await startServer(data, monitoring);
openDatabase(join(data, 'varno.db'), domains);
const ann = makePerson(makeOrganization(), 'Ann');
const ben = makePerson(makeOrganization(), 'Ben');
const conversationId = makeConversation([ann], { name: 'tea' });
closeDatabase();

/** 23 Mbit a second, as phones film. */
function film(seconds: number): string {
  const path = join(data, `${seconds}-seconds.mp4`);
  const size = ['-b:v', '23.5M', '-minrate', '23.5M', '-maxrate', '23.5M', '-bufsize', '2M'];
  const coding = ['-c:v', 'libx264', '-preset', 'ultrafast', '-x264-params', 'nal-hrd=cbr', ...size];
  const picture = ['-f', 'lavfi', '-i', 'testsrc2=s=1280x720:r=30', '-t', String(seconds)];
  execFileSync('ffmpeg', ['-v', 'error', ...picture, ...coding, path]);
  return path;
}
const [short, long] = [film(1), film(70)];

const browser = await chromium.launch(launchOptions);
const context = await browser.newContext({ baseURL: server.address });
await context.addCookies([{ name: SESSION_COOKIE, value: ann.token, url: server.address }]);
const page = await context.newPage();
await page.goto(`/app/chat/${conversationId}`);
await page.getByRole('button', { name: 'Attach files' }).waitFor();

const devTools = await context.newCDPSession(page);
const { processInfo } = await (await browser.newBrowserCDPSession()).send('SystemInfo.getProcessInfo');
const pages = processInfo.filter(({ type }) => type === 'renderer');
/** In MB. */
const pageMemory = () =>
  pages.reduce((total, { id }) => {
    const status = readFileSync(`/proc/${id}/status`, 'utf8');
    return total + Math.round(Number(/RssAnon:\s+(\d+)/.exec(status)?.[1]) / 1024);
  }, 0);

/** Without what only waits to be tidied up. */
async function pageMemoryAtRest(): Promise<number> {
  // What shows the last film that was sent is still being fetched.
  await page.waitForTimeout(2000);
  await devTools.send('HeapProfiler.collectGarbage');
  await page.waitForTimeout(300);
  return pageMemory();
}

/**
 * Attaches a film, and tells how much page and server took until it was there, and for how long. The page takes most while
 * the browser decodes the film's first picture.
 */
async function send(path: string) {
  const before = { page: await pageMemoryAtRest(), server: 0 };
  const sizes: number[] = [];
  const watching = new AbortController();
  const watch = async () => {
    for await (const _ of setInterval(20, undefined, watching)) sizes.push(pageMemory());
  };
  await sinceLast();
  before.server = (await sinceLast()).memory;
  const watched = watch().catch(() => {});
  const start = performance.now();
  const chooser = page.waitForEvent('filechooser');
  await page.getByRole('button', { name: 'Attach files' }).click();
  await (await chooser).setFiles(path);
  await page.locator('li[data-state="ready"]').waitFor({ timeout: 120_000 });
  const seconds = ((performance.now() - start) / 1000).toFixed(1);
  watching.abort();
  await watched;
  const server = (await sinceLast()).memory;
  sizes.sort((a, b) => a - b);
  await page.getByRole('form', { name: 'Message #tea' }).getByRole('textbox').press('Enter');
  await page.locator('li[data-state="ready"]').waitFor({ state: 'detached' });
  console.log(
    `${basename(path)} went up in ${seconds} s: the page's memory went from ${before.page} MB to ${sizes.at(-1)} MB at most ` +
      `(${sizes[sizes.length >> 1]} MB half of the time), the server's from ${before.server} MB to ${server} MB.`,
  );
}

await send(short);
await send(long);
const address = await page.getByRole('link', { name: 'Download' }).last().getAttribute('href');
// Each time leaves as much behind as Node takes its time to tidy up: it must not add up.
for (let time = 1; time <= 5; time += 1) {
  const before = (await sinceLast()).memory;
  await (await fetch(new URL(address ?? '', server.address))).body?.pipeTo(new WritableStream());
  const { memory } = await sinceLast();
  console.log(
    `While it went down, time ${time}: the server's memory went from ${before} MB to ${memory} MB at most.`,
  );
}

await browser.close();

/** Answers how many ms it took until the picture could be seen. */
async function sendPicture({ token }: { token: string }, name: string, body: Uint8Array<ArrayBuffer>) {
  const start = performance.now();
  const headers = { authorization: `Bearer ${token}`, 'x-ketto-request': '1', 'x-file-name': name };
  const answer = await fetch(`${server.address}/api/v1/files`, { method: 'POST', headers, body });
  const { viewable } = (await answer.json()) as { viewable: boolean };
  if (!viewable) throw new Error(`${name} cannot be seen.`);
  return performance.now() - start;
}

const moving = join(data, 'moving.gif');
const frames = ['-f', 'lavfi', '-i', 'testsrc2=s=800x600:r=25', '-t', '5'];
execFileSync('ffmpeg', ['-v', 'error', ...frames, moving]);
const gif = new Uint8Array(readFileSync(moving));
const pixels = { width: 1200, height: 900, channels: 3, background: 'teal' } as const;
const photo = new Uint8Array(await sharp({ create: pixels }).jpeg().toBuffer());
/** Half of the photos are there within this time. */
async function usualMs(): Promise<number> {
  const times: number[] = [];
  for (let time = 1; time <= 9; time += 1) times.push(await sendPicture(ben, 'photo.jpg', photo));
  return Math.round(times.toSorted((a, b) => a - b)[4] ?? 0);
}
await sendPicture(ben, 'photo.jpg', photo);
const alone = await usualMs();
const slow = Promise.all([1, 2, 3].map((n) => sendPicture(ann, `moving-${n}.gif`, gif)));
const beside = await usualMs();
console.log(
  `Another team's photo is there after ${alone} ms, and after ${beside} ms beside three pictures ` +
    `that take up to ${Math.round(Math.max(...(await slow)) / 1000)} s.`,
);
await server.stop();
rmSync(data, { recursive: true, force: true });
process.exit();
