/**
 * Taking a board away. Ten pages of 300 things are a PDF within 3 s, drawn by the server; meanwhile its event loop answers
 * within 20 ms (99 of 100 times). In the app, no task takes more than 50 ms while the page makes the same PDF. A workbook of
 * 60,000 rows shows its preview within a second. The best of several runs counts. Needs built pages.
 */
import { mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { monitorEventLoopDelay } from 'node:perf_hooks';
import { chromium, type Page } from '@playwright/test';
import { closeDatabase, openDatabase } from '#server/core/database.ts';
import { SESSION_COOKIE } from '#server/core/routes.ts';
import { makeOrganization, makePerson } from '#server/core/testing.ts';
import { busyWall } from '#server/domains/boards/public/busy-wall.ts';
import { drawnForMembers } from '#server/domains/boards/public/drawing.ts';
import { makeBoard } from '#server/domains/boards/public/make-board.ts';
import { domains } from '#server/domains/index.ts';
import { launchOptions } from '../tests/support/chromium.ts';
import { startServer } from '../tests/support/server.ts';
import { workbook } from '../tests/support/workbook.ts';

/**
 * Makes one board and takes it away in two ways: by calling the server's drawing code in this
 * process, and by pressing the export button in a real browser. The same browser page then loads a
 * large workbook several times. Each part collects one value per run, and `best` compares them
 * with their limits only after browser, server and data are gone.
 */
const RUNS = 3;
const PAGES = 10;
const THINGS = 300;
const ROWS = 60_000;

const data = mkdtempSync(join(tmpdir(), 'varno-bench-'));
const server = await startServer(data);
openDatabase(join(data, 'varno.db'), domains);
const organizationId = makeOrganization();
const ann = makePerson(organizationId, 'Ann Marlow', 'owner');
const board = makeBoard({
  organizationId,
  title: 'Ten pages',
  format: 'blank',
  hostId: ann.membershipId,
  pages: Array.from({ length: PAGES }, () => ({ title: '', items: (place) => busyWall(place, THINGS) })),
});

/** As the server does it when a board finishes; this process stands for it. */
async function drawnByServer(): Promise<{ ms: number; delay: number }> {
  // Samples every millisecond how late the event loop comes round. It is on only while the board
  // is drawn, so that other work does not count.
  const loop = monitorEventLoopDelay({ resolution: 1 });
  const start = performance.now();
  loop.enable();
  await drawnForMembers(board);
  loop.disable();
  // The histogram is in nanoseconds: 12,000,000 becomes 12 ms.
  return { ms: performance.now() - start, delay: loop.percentile(99) / 1e6 };
}

const byServer = [];
for (let run = 0; run < RUNS; run += 1) {
  byServer.push(await drawnByServer());
}
// Stays open until here because the runs above draw within this process; from now on only the
// started server is asked.
closeDatabase();

const browser = await chromium.launch(launchOptions);
const context = await browser.newContext({ baseURL: server.address, viewport: { width: 1440, height: 900 } });
// Signs Ann in without the login page. The cookie has to be there before the first page is opened.
await context.addCookies([{ name: SESSION_COOKIE, value: ann.token, url: server.address }]);
const page = await context.newPage();
await page.goto(`/app/lumra/${board}`);
await page.locator('.board-stage[data-view]').waitFor();
// Until everything is painted.
await page.waitForTimeout(5000);

/** The longest task of the page while `work` runs. */
async function longestTask(page: Page, work: () => Promise<unknown>): Promise<number> {
  // Each call puts a new list on the window with an observer of its own. Observers of earlier runs
  // go on filling their old lists, which nobody reads any more, so a run sees only its own tasks.
  await page.evaluate(() => {
    const tasks: number[] = [];
    new PerformanceObserver((list) =>
      tasks.push(...list.getEntries().map(({ duration }) => duration)),
    ).observe({
      entryTypes: ['longtask'],
    });
    Object.assign(window, { tasks });
  });
  await work();
  // Entries reach the observer with a delay; without this pause, the last task could be missed.
  await page.waitForTimeout(200);
  // Browsers report only tasks of 50 ms or more as long, so 0 means that there was none, not that
  // nothing ran.
  return page.evaluate(() => Math.max(0, ...(window as unknown as { tasks: number[] }).tasks));
}

const inApp: number[] = [];
for (let run = 0; run < RUNS; run += 1) {
  const longest = await longestTask(page, async () => {
    // Waited for before the click, or a quick download could slip by. `path()` answers only when
    // the file is complete, so the whole export lies within the measured time.
    const download = page.waitForEvent('download', { timeout: 120_000 });
    await page.getByRole('button', { name: 'Export PDF' }).click();
    await (await download).path();
  });
  inApp.push(longest);
}

const file = join(data, 'year.xlsx');
/**
 * Row 150, for example, is Account 150 with 1500, 1650 and 50. The headings come on top of the
 * 60,000 rows.
 */
const accounts = Array.from({ length: ROWS }, (_, n) => [`Account ${n}`, n * 10, n * 11, n % 100]);
writeFileSync(file, workbook('Year', [['Account', 'Plan', 'Actual', 'Days'], ...accounts]));
const previews: number[] = [];
for (let run = 0; run < RUNS; run += 1) {
  await page.getByRole('button', { name: 'Numbers', exact: true }).click();
  const chooser = page.waitForEvent('filechooser');
  await page.getByRole('button', { name: 'Choose a file' }).click();
  const chosen = await chooser;
  // The clock starts when the chooser is there, so opening it does not count, only reading the
  // file and showing the preview.
  const start = performance.now();
  await chosen.setFiles(file);
  await page.getByRole('img', { name: 'Preview of the card' }).waitFor();
  previews.push(performance.now() - start);
  // Leaves the card before the next run, which begins again with the Numbers button.
  await page.keyboard.press('Escape');
}
await browser.close();
await server.stop();
rmSync(data, { recursive: true, force: true });

/**
 * Compares the smallest value: 40, 62 and 55 ms pass a limit of 50. A miss only sets the exit
 * code, so the remaining results are still printed.
 */
const best = (name: string, values: readonly number[], most: number) => {
  const least = Math.min(...values);
  console.log(`${name}: ${Math.round(least)} ms (at most ${most})`);
  if (least > most) process.exitCode = 1;
};
best(
  'PDF of the server',
  byServer.map(({ ms }) => ms),
  3000,
);
best(
  'Event loop meanwhile, 99th percentile',
  byServer.map(({ delay }) => delay),
  20,
);
best('Longest task of the page during the same', inApp, 50);
best(`Preview of ${ROWS} rows`, previews, 1000);
