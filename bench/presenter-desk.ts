/**
 * The presenter's desk. With the processor slowed four times and 300 strokes on the slide, the line follows the pen within one
 * frame, and whoever follows sees it within 150 ms. The grid of 300 slides opens within 300 ms. After 500 changes among 50
 * slides the page takes no more than 30 % above what it took after the first 50. Needs built pages.
 */
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { setTimeout as pause } from 'node:timers/promises';
import { type CDPSession, chromium, type Page } from '@playwright/test';
import { closeDatabase, openDatabase, write } from '#server/core/database.ts';
import { SESSION_COOKIE } from '#server/core/routes.ts';
import { settings } from '#server/core/settings.ts';
import { makeOrganization, makePerson } from '#server/core/testing.ts';
import { addMessage } from '#server/domains/chat/public/add-message.ts';
import { makeConversation } from '#server/domains/chat/public/testing.ts';
import { addFile } from '#server/domains/files/public/records.ts';
import { domains } from '#server/domains/index.ts';
import type { Presentation } from '#shared/records/presentations.ts';
import { withDevices } from '../tests/support/calls/devices.ts';
import { startServer } from '../tests/support/server.ts';
import { makeSlides } from '../tests/support/slides.ts';

const SLIDES = 300;
const STROKES = 300;
/**
 * Points of one stroke. As x and y lie one after the other in pts, that makes 260 numbers.
 */
const STROKE_POINTS = 130;
const DRAWN = 12;
const TURNED = 50;
const TURNS = 500;
const GRID_RUNS = 5;

const data = mkdtempSync(join(tmpdir(), 'varno-bench-'));
// Set before addFile, which runs in this process and not in the server. The server gets the same
// directory when it starts.
settings.data = data;
openDatabase(join(data, 'varno.db'), domains);
const organizationId = makeOrganization();
const ann = makePerson(organizationId, 'Ann Marlow');
const channel = makeConversation([ann], { name: 'heating' });
const { id: fileId } = await addFile([await makeSlides(SLIDES)], {
  organizationId,
  name: 'Heat pumps.pdf',
  uploadedById: ann.membershipId,
});
write(() => addMessage(channel, { authorId: ann.membershipId, text: '', fileIds: [fileId] }));
closeDatabase();

const server = await startServer(data);
const browser = await chromium.launch(withDevices.launchOptions);

/**
 * For an even count this takes the upper of the two in the middle: of 12 values index 6, the
 * seventh. No values give 0.
 */
const median = (values: number[]) => values.toSorted((a, b) => a - b)[Math.floor(values.length / 2)] ?? 0;

/**
 * Even places in pts are x, odd ones y. The x grows by 1 from point to point, and y swings by 20
 * around a height of its own. Stroke 0 begins at x = 30 and y = round(6000 + 2000 × sin(1/9)) /
 * 100 = 62.22. Every stroke is the same on each run, so runs can be compared.
 */
const strokes = Array.from({ length: STROKES }, (_, number) => ({
  id: `s${number}`,
  color: '#1f5fd6',
  width: 3,
  alpha: 1,
  pts: Array.from({ length: STROKE_POINTS * 2 }, (_, at) =>
    at % 2 === 0
      ? 30 + ((number * 29) % 700) + at / 2
      : Math.round(6000 + 100 * ((number * 17) % 400) + 2000 * Math.sin(at / 9)) / 100,
  ),
}));

/** Begins the presentation with its strokes, and opens the presenter's page on it. */
async function openPresenter(): Promise<{ page: Page; code: string }> {
  const headers = {
    authorization: `Bearer ${ann.token}`,
    'x-ketto-request': '1',
    'content-type': 'application/json',
  };
  const ask = (method: string, path: string, body: object) =>
    fetch(`${server.address}/api/v1${path}`, { method, headers, body: JSON.stringify(body) });
  const begun = await ask('POST', '/presentations', { fileId, pages: SLIDES });
  const { id, link, code } = (await begun.json()) as Presentation;
  // The strokes are there before the page opens, so it starts with a full slide. Marks are kept by
  // the number of the slide counted from 0, whereas the page's labels count from 1.
  await ask('PUT', `/presentations/${id}/state`, { slide: 0, black: false, marks: { 0: strokes } });
  const context = await browser.newContext({ viewport: { width: 1280, height: 800 } });
  await context.addCookies([{ name: SESSION_COOKIE, value: ann.token, url: server.address }]);
  const page = await context.newPage();
  // An init script runs before the page's own scripts, so the app finds the presentation begun
  // above already in its storage when it starts.
  await page.addInitScript(([key, value]) => localStorage.setItem(key, value), [
    `varno-presentation:${fileId}`,
    JSON.stringify({ id, link }),
  ] as const);
  await page.goto(`${server.address}/app/chat/${channel}`);
  await page.getByRole('button', { name: /^Open Heat pumps/ }).click();
  await page.getByRole('button', { name: 'Present Heat pumps.pdf' }).click();
  await page.getByRole('img', { name: `Slide 1 of ${SLIDES}`, exact: true }).waitFor();
  return { page, code };
}

/**
 * Joins by code in a context of its own, without Ann's cookie. Waiting for the path at index 299
 * means that all 300 strokes have come; otherwise nextStroke could take a late one of them for the
 * new stroke.
 */
async function follow(code: string): Promise<Page> {
  const page = await (await browser.newContext({ viewport: { width: 1280, height: 800 } })).newPage();
  await page.goto(`${server.address}/p/${code}`);
  await page.getByLabel('Your name').fill('Vera');
  await page.getByRole('button', { name: 'Join' }).click();
  await page
    .locator('main path[stroke-opacity]')
    .nth(STROKES - 1)
    .waitFor({ state: 'attached' });
  return page;
}

declare global {
  interface Window {
    /** From a move of the pen to the end of the frame that shows it, and whether that was the next frame. */
    followed: { ms: number; isNext: boolean }[];
    /**
     * When the pen was last set down, in milliseconds since 1970. Each page counts
     * performance.now() from its own start, so timeOrigin is added to compare moments of two
     * pages.
     */
    penAt: number;
  }
}

/** Notes how the line follows each move of the pen. */
const watchPen = (presenter: Page) =>
  presenter.evaluate(() => {
    window.followed = [];
    // The shape of the last stroke in the dialog, which is the one being drawn. It changes when
    // the line gets longer.
    const drawn = () =>
      [...document.querySelectorAll('dialog path[stroke-opacity]')].at(-1)?.getAttribute('d');
    let before = drawn();
    addEventListener('pointerdown', () => {
      window.penAt = performance.timeOrigin + performance.now();
    });
    addEventListener('pointermove', ({ timeStamp, buttons }) => {
      // A move without a pressed button draws nothing and would count as a line that did not
      // follow.
      if (buttons === 0) return;
      requestAnimationFrame(() => {
        const now = drawn();
        const isNext = now !== before;
        before = now;
        // A timeout set within a frame callback runs after that callback, so the work of the frame
        // is in the measured time. The event's timeStamp and performance.now() run on the same
        // clock.
        setTimeout(() => window.followed.push({ ms: performance.now() - timeStamp, isNext }));
      });
    });
  });

/** Resolves with the moment at which one stroke more shows. */
const nextStroke = (follower: Page) =>
  follower.evaluate(
    () =>
      new Promise<number>((resolve) => {
        // Counts the strokes at the start and looks again once per frame until there are more. It
        // has to be called before the pen is set down, or the new stroke would already be in the
        // first count.
        const count = () => document.querySelectorAll('main path[stroke-opacity]').length;
        const before = count();
        const look = () =>
          count() > before
            ? setTimeout(() => resolve(performance.timeOrigin + performance.now()))
            : requestAnimationFrame(look);
        look();
      }),
  );

const { page: presenter, code } = await openPresenter();
const follower = await follow(code);
const devTools = await presenter.context().newCDPSession(presenter);
await presenter.getByRole('button', { name: 'Pen', exact: true }).click();
// Begins after the pen was chosen, so that click is not among the moves.
await watchPen(presenter);
await devTools.send('Emulation.setCPUThrottlingRate', { rate: 4 });
await pause(2000);
const seen: number[] = [];
for (let stroke = 0; stroke < DRAWN; stroke += 1) {
  // Not awaited yet: it watches the follower's page while the stroke is drawn on the presenter's.
  const arrives = nextStroke(follower);
  await presenter.mouse.move(200, 200 + stroke * 20);
  await presenter.mouse.down();
  for (let step = 1; step <= 30; step += 1) {
    // Thirty steps of 15 px to the right, up to x = 650, with a zigzag of 0 to 16 px. Step 4 is at
    // x = 260 and 16 px lower, step 5 at x = 275 and back at the stroke's own height.
    await presenter.mouse.move(200 + step * 15, 200 + stroke * 20 + (step % 5) * 4);
  }
  await presenter.mouse.up();
  // The next pointerdown overwrites penAt, so it is read before the next stroke begins.
  seen.push((await arrives) - (await presenter.evaluate(() => window.penAt)));
}
// From here on the processor runs at full speed, so the grid and the memory are measured without
// slowing.
await devTools.send('Emulation.setCPUThrottlingRate', { rate: 1 });
const moves = await presenter.evaluate(() => window.followed);
const inNext = moves.filter(({ isNext }) => isNext).length;
console.log(
  `The line is in the next frame after ${inNext} of ${moves.length} moves of the pen, ${median(moves.map(({ ms }) => ms)).toFixed(1)} ms after them (median, at most 17)`,
);
console.log(`and at whoever follows ${median(seen).toFixed(0)} ms after the pen was set down (at most 150)`);

/** From the key until the slide that shows now is there, small. */
const openGrid = () =>
  presenter.evaluate(
    () =>
      new Promise<number>((resolve) => {
        const from = performance.now();
        // The key is made inside the page, so the way from the test to the browser is not in the
        // time. It bubbles, as a listener may sit further up than the focused element.
        document.activeElement?.dispatchEvent(new KeyboardEvent('keydown', { key: 'g', bubbles: true }));
        const look = () =>
          document.querySelector('dialog li > [aria-current="true"] canvas')
            ? setTimeout(() => resolve(performance.now() - from))
            : requestAnimationFrame(look);
        look();
      }),
  );
const opened: number[] = [];
for (let run = 0; run < GRID_RUNS; run += 1) {
  opened.push(await openGrid());
  await pause(500);
  // The same key closes the grid again, and the pause after it lets the page settle before the
  // next run.
  await presenter.keyboard.press('g');
  await pause(200);
}
console.log(`The grid of ${SLIDES} slides opens in ${median(opened).toFixed(0)} ms (at most 300)`);

/** What scripts hold, and the pixels that are drawn. */
async function memoryOf(page: Page, devTools: CDPSession): Promise<number> {
  await pause(1000);
  await devTools.send('HeapProfiler.collectGarbage');
  const { usedSize } = await devTools.send('Runtime.getHeapUsage');
  const pixels = await page.evaluate(() =>
    [...document.querySelectorAll('canvas')].reduce((sum, { width, height }) => sum + width * height, 0),
  );
  return usedSize + 4 * pixels;
}
async function turn(count: number): Promise<void> {
  for (let change = 0; change < count; change += 1) {
    // Counts on starting at the first slide. Changes 1 to 49 go forward and the 50th goes back to
    // the start, so 500 changes are ten rounds through the same 50 slides.
    await presenter.keyboard.press((change + 1) % TURNED === 0 ? 'Home' : 'ArrowRight');
    await pause(20);
  }
}
// Takes the strokes off the slide first, so that they do not weigh in either measurement.
await presenter.getByRole('button', { name: 'Clear slide' }).click();
await turn(TURNED);
/**
 * By now each of the 50 slides has shown once. Whatever the page keeps per slide is thus in the
 * first number already, and growth after it comes from turning back and forth. From 60 MB to 78 MB
 * would be 30 %.
 */
const first = await memoryOf(presenter, devTools);
await turn(TURNS);
const last = await memoryOf(presenter, devTools);
const megabytes = (bytes: number) => (bytes / 1024 / 1024).toFixed(1);
console.log(
  `After ${TURNS} changes of slide the page takes ${megabytes(last)} MB, ${((last / first - 1) * 100).toFixed(0)} % more than the ${megabytes(first)} MB after the first ${TURNED} (at most 30 %)`,
);

await browser.close();
await server.stop();
rmSync(data, { recursive: true, force: true });
process.exit();
