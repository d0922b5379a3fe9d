/**
 * How files feel. With the processor slowed four times, a picture is there within 100 ms of the press, and the first page of
 * a PDF of 300 pages within 1 s. While 500 MB become one ZIP, nothing keeps the page busy for more than 50 ms. While the
 * server converts a film, the inbox answers within 50 ms (95 of 100 times). Whatever else the computer does slows it too, so
 * the best of several runs counts. Needs built pages and ffmpeg.
 */
import { execFileSync } from 'node:child_process';
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { PDFDocument } from '@cantoo/pdf-lib';
import { chromium } from '@playwright/test';
import sharp from 'sharp';
import { closeDatabase, openDatabase } from '#server/core/database.ts';
import { SESSION_COOKIE } from '#server/core/routes.ts';
import { makeOrganization, makePerson } from '#server/core/testing.ts';
import { makeConversation } from '#server/domains/chat/public/testing.ts';
import { domains } from '#server/domains/index.ts';
import type { FileInfo, PlayInfo } from '#shared/records/files.ts';
import { launchOptions } from '../tests/support/chromium.ts';
import { startServer } from '../tests/support/server.ts';

const RUNS = 7;
const data = mkdtempSync(join(tmpdir(), 'varno-bench-'));
const server = await startServer(data);
openDatabase(join(data, 'varno.db'), domains);
const ann = makePerson(makeOrganization(), 'Ann');
const conversationId = makeConversation([ann], { name: 'tea' });
closeDatabase();

const browser = await chromium.launch(launchOptions);
/**
 * Requests made through `context.request` share the cookies and extra headers of the context, so
 * the uploads below act as Ann, just like the page.
 */
const context = await browser.newContext({
  baseURL: server.address,
  extraHTTPHeaders: { 'x-ketto-request': '1' },
});
await context.addCookies([{ name: SESSION_COOKIE, value: ann.token, url: server.address }]);
const api = context.request;

/**
 * A header cannot carry every character a file name may have, so the name is encoded: `film 1.mp4`
 * goes as `film%201.mp4`.
 */
async function upload(name: string, data: Uint8Array): Promise<FileInfo> {
  const headers = { 'x-file-name': encodeURIComponent(name) };
  return (await api.post('/api/v1/files', { data: Buffer.from(data), headers, timeout: 120_000 })).json();
}
async function send(...files: FileInfo[]): Promise<void> {
  const message = { text: '', fileIds: files.map(({ id }) => id), clientKey: crypto.randomUUID() };
  await api.post(`/api/v1/chat/conversations/${conversationId}/messages`, { data: message });
}

/**
 * A plain colour would shrink to a tiny JPEG. Noise keeps the file large and gives the browser
 * real work to decode.
 */
const noise = { type: 'gaussian', mean: 128, sigma: 30 } as const;
const photo = await sharp({ create: { width: 4000, height: 3000, channels: 3, background: 'teal', noise } })
  .jpeg()
  .toBuffer();
await send(await upload('leak.jpg', photo));
const plan = await PDFDocument.create();
for (let page = 1; page <= 300; page += 1)
  plan.addPage([595, 842]).drawText(`Page ${page}`, { x: 60, y: 700 });
await send(await upload('plan.pdf', await plan.save()));

const page = await context.newPage();
await page.goto(`/app/chat/${conversationId}`);
await page.getByRole('button', { name: 'Open leak.jpg' }).waitFor();
// Lets the page finish what it does after loading, which would otherwise slow the first runs.
await page.waitForTimeout(3000);
const devTools = await context.newCDPSession(page);

/** From a press until something is drawn in the viewer. */
async function timeToShow(label: string, shown: string): Promise<number> {
  // The clock runs inside the page, so the way between this process and the browser is not
  // counted.
  const time = await page.evaluate(
    ([label = '', shown = '']) =>
      new Promise<number>((resolve) => {
        const start = performance.now();
        const look = () => {
          const found = document.querySelector<HTMLImageElement>(shown);
          // A picture that failed to load is `complete` too, but has a width of 0. Anything other
          // than an image, such as the canvas of the PDF, counts as soon as it is in the document.
          const isDrawn = found && (found.tagName !== 'IMG' || (found.complete && found.naturalWidth > 0));
          // This runs before the frame is painted. The timeout lets the browser get to the
          // painting before the time is taken.
          if (isDrawn) setTimeout(() => resolve(performance.now() - start));
          else requestAnimationFrame(look);
        };
        document.querySelector<HTMLElement>(`button[aria-label^="${label}"]`)?.click();
        requestAnimationFrame(look);
      }),
    [label, shown],
  );
  // The viewer has to be gone before the next run, which would otherwise find the old picture at
  // once.
  await page.keyboard.press('Escape');
  await page.waitForTimeout(300);
  return time;
}

async function best(measure: () => Promise<number>): Promise<string> {
  const times: number[] = [];
  // One run after the other, as they share the page and its viewer.
  for (let run = 0; run < RUNS; run += 1) times.push(await measure());
  const [least = 0, ...others] = times.toSorted((one, other) => one - other);
  return `${Math.round(least)} ms (median ${Math.round(others[RUNS >> 1] ?? 0)})`;
}

await devTools.send('Emulation.setCPUThrottlingRate', { rate: 4 });
console.log(`A picture: ${await best(() => timeToShow('Open leak.jpg', 'dialog [data-place="0"] img'))}`);
console.log(`300 pages: ${await best(() => timeToShow('Open plan.pdf', 'dialog canvas'))}`);
// Back to full speed: the ZIP and the conversion are measured without the brake.
await devTools.send('Emulation.setCPUThrottlingRate', { rate: 1 });

/**
 * `how` is split at each space, so no argument may contain one. The film comes back through a
 * pipe, in which ffmpeg cannot go back to fill in a header; hence the fragments asked for in the
 * MP4. Node's usual limit for output is far too small for films, so it is raised.
 */
const ffmpeg = (how: string) =>
  execFileSync('ffmpeg', `-v error -f lavfi -i ${how} pipe:1`.split(' '), { maxBuffer: 500_000_000 });
/** A short film with much behind it that no player reads. */
const short = ffmpeg('testsrc -t 1 -pix_fmt yuv420p -movflags frag_keyframe+empty_moov -f mp4');
/**
 * Fills the film up to exactly 100,000,000 bytes: a film of 200,000 bytes gets 99,800,000 more.
 */
const rest = Buffer.alloc(100_000_000 - short.length);
// An MP4 is a row of boxes, each starting with its size in four bytes, big end first, and its type
// in four more. The size counts these eight bytes too, so the whole buffer is one box, of the type
// that players skip.
rest.writeUInt32BE(rest.length);
rest.write('free', 4);
const large = Buffer.concat([short, rest]);
// All five go into one message, which is what the button for saving all 5 needs.
await send(...(await Promise.all([1, 2, 3, 4, 5].map((number) => upload(`film ${number}.mp4`, large)))));
// Init scripts run before the page's own scripts, but only from the next load on, so the reload
// below is what brings both into effect.
await page.addInitScript(() => Object.assign(window, { varnoDesktop: { onOpen() {}, setBadge() {} } }));
await page.addInitScript('delete window.showDirectoryPicker');
await page.reload();
const saving = page.getByRole('button', { name: /^Save all 5/ });
await saving.waitFor();
await page.waitForTimeout(2000);
// Watching begins after the page has settled, so its loading does not count. Browsers report only
// tasks of more than 50 ms here: an empty list means that none took longer, and is printed as 0.
await page.evaluate(() => {
  const tasks: number[] = [];
  new PerformanceObserver((list) => tasks.push(...list.getEntries().map(({ duration }) => duration))).observe(
    {
      type: 'longtask',
    },
  );
  // The observer keeps adding to this same array, which is read through `window` once the download
  // has come.
  Object.assign(window, { tasks });
});
/**
 * The wait has to begin before the click, or a quick download could be missed.
 */
const download = page.waitForEvent('download', { timeout: 120_000 });
const start = performance.now();
await saving.click();
await download;
const tasks = await page.evaluate(() => (window as unknown as { tasks: number[] }).tasks);
const seconds = ((performance.now() - start) / 1000).toFixed(1);
console.log(`500 MB as a ZIP: ${seconds} s, longest task ${Math.round(Math.max(0, ...tasks))} ms`);

const film = ffmpeg('testsrc2=size=1920x1080:rate=30 -t 20 -c:v mpeg4 -q:v 3 -f avi');
const { id } = await upload('film.avi', film);
const answers: number[] = [];
// Asks for the inbox again and again until the film is no longer pending. Only the request is
// timed, not the pause after it.
for (;;) {
  const begun = performance.now();
  await api.get('/api/v1/tickets');
  answers.push(performance.now() - begun);
  await page.waitForTimeout(20);
  // The film's state is asked for after every 20th answer only, to disturb the measuring little.
  // So there are at least 20 answers, even if the conversion ends at once.
  if (answers.length % 20 > 0) continue;
  const { play } = (await (await api.get(`/api/v1/files/${id}/play`)).json()) as PlayInfo;
  if (play?.status !== 'pending') break;
}
/**
 * Of 40 answers this takes index 38, the second slowest.
 */
const slow = answers.toSorted((one, other) => one - other)[Math.floor(answers.length * 0.95)] ?? 0;
console.log(`The inbox while a film is converted: ${slow.toFixed(1)} ms (95 of 100 of ${answers.length})`);

await browser.close();
await server.stop();
rmSync(data, { recursive: true, force: true });
process.exit();
