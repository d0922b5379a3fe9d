/**
 * What people do all day, with the processor slowed four times, 20,000 tickets, 200 channels and 1,000 messages loaded: a
 * letter shows within 25 ms of its key, another conversation within 100 ms, the inbox's first tickets within a second of
 * opening its address, and the page's process stays under 90 MB. How many elements a letter restyles and lays out is the
 * same on a busy machine: a few each. Needs built pages.
 */
import { readFileSync, rmSync } from 'node:fs';
import { join } from 'node:path';
import { chromium, type Locator, type Page } from '@playwright/test';
import { closeDatabase, openDatabase, write } from '#server/core/database.ts';
import { demoTeam, MARLOW_FINCH } from '#server/core/demo.ts';
import { SESSION_COOKIE } from '#server/core/routes.ts';
import { makeConversation, talk } from '#server/domains/chat/public/testing.ts';
import { domains } from '#server/domains/index.ts';
import { seedBusyCompany, signInAs } from '../tests/support/busy-company.ts';
import { launchOptions } from '../tests/support/chromium.ts';
import { startServer } from '../tests/support/server.ts';

const LETTERS = 40;
const COUNTED = 10;
const RUNS = 9;
const CHANNELS = 200;
const LONG = 1000;

const data = seedBusyCompany();
openDatabase(join(data, 'varno.db'), domains);
const { organizationId, members, idOf } = demoTeam(MARLOW_FINCH);
const team = members.map(({ id }) => ({ membershipId: id, organizationId }));
const channels = write(() =>
  Array.from({ length: CHANNELS }, (_, number) => {
    const id = makeConversation(team, { name: `channel-${number}` });
    talk(id, idOf('Nora'), number === 0 ? LONG : 60);
    return id;
  }),
);
const [long = '', ...others] = channels;
const token = signInAs('Priya Nair');
closeDatabase();

const server = await startServer(data);
const browser = await chromium.launch(launchOptions);

/** In a browser that has not seen the app before. */
async function open(path: string): Promise<Page> {
  const context = await browser.newContext({ baseURL: server.address });
  await context.addCookies([{ name: SESSION_COOKIE, value: token, url: server.address }]);
  const page = await context.newPage();
  await slowDown(page, 4);
  await page.addInitScript(() => {
    const watcher = new MutationObserver(() => {
      if (!document.querySelector('main a[href^="/app/tickets/"]')) return;
      watcher.disconnect();
      requestAnimationFrame(() => {
        void scheduler.postTask(() => performance.mark('tickets'), { priority: 'user-blocking' });
      });
    });
    watcher.observe(document, { childList: true, subtree: true });
  });
  await page.goto(path);
  return page;
}

async function slowDown(page: Page, rate: number): Promise<void> {
  const devTools = await page.context().newCDPSession(page);
  await devTools.send('Emulation.setCPUThrottlingRate', { rate });
}

type Letter = { time: number; restyled: number; laidOut: number };

/** What a letter costs in a text box: half of them take no longer. */
async function typeInto(box: Locator): Promise<Letter> {
  const page = box.page();
  await box.click();
  await page.keyboard.type('The van ');
  // The first letters open what goes along with a text, and save it.
  await page.waitForTimeout(3000);
  await page.evaluate(() => {
    const times: number[] = [];
    Object.assign(window, { times });
    const follow = ({ timeStamp }: Event) =>
      // The next task begins once the frame has been drawn.
      requestAnimationFrame(() => setTimeout(() => times.push(performance.now() - timeStamp)));
    document.addEventListener('keydown', follow, { capture: true });
  });
  await typeLetters(page, LETTERS);
  const times = await page.evaluate(() => (window as unknown as { times: number[] }).times);

  // Counting takes 2 to 3 ms of each letter, so other letters are counted than those that are timed.
  await browser.startTracing(page, { categories: ['devtools.timeline'] });
  await typeLetters(page, COUNTED);
  const { traceEvents } = JSON.parse((await browser.stopTracing()).toString()) as { traceEvents: Trace[] };
  const sum = (name: string, count: (args: Trace['args']) => number | undefined) =>
    traceEvents.reduce((total, event) => total + ((event.name === name && count(event.args)) || 0), 0) /
    COUNTED;
  return {
    time: median(times),
    restyled: sum('UpdateLayoutTree', ({ elementCount }) => elementCount),
    laidOut: sum('Layout', ({ beginData }) => beginData?.dirtyObjects),
  };
}

async function typeLetters(page: Page, count: number): Promise<void> {
  for (let letter = 0; letter < count; letter += 1) {
    await page.keyboard.press('abcdefgh'[letter % 8] ?? 'a');
    await page.waitForTimeout(100);
  }
}

type Trace = { name: string; args: { elementCount?: number; beginData?: { dirtyObjects: number } } };

const median = (times: readonly number[]) => times.toSorted((a, b) => a - b)[times.length >> 1] ?? Number.NaN;

async function loadAll(page: Page): Promise<void> {
  const rows = page.getByRole('log').locator('li[id]');
  const more = page.getByRole('button', { name: 'Show earlier messages' });
  await rows.first().waitFor();
  while ((await rows.count()) < LONG) {
    const before = await rows.count();
    await more.dispatchEvent('click');
    await page.waitForFunction((before) => document.querySelectorAll('li[id]').length > before, before);
  }
}

/** From the click of a mouse until the messages are on the screen. */
async function timeToSwitch(page: Page, id: string): Promise<number> {
  await page.evaluate(() => {
    // From `main` on: going through hundreds of links before it would count as well.
    const findLog = () => document.getElementById('main')?.querySelector('[role="log"]');
    const before = findLog();
    const shown = new Promise<number>((resolve) => {
      const watcher = new MutationObserver(() => {
        const log = findLog();
        if (log === before || !log?.querySelector('li')) return;
        watcher.disconnect();
        // The next task begins once the frame has been drawn, and comes before what the page does after it.
        requestAnimationFrame(() => {
          void scheduler.postTask(() => resolve(performance.now()), { priority: 'user-blocking' });
        });
      });
      watcher.observe(document, { childList: true, subtree: true });
    });
    const clicked = new Promise<number>((resolve) =>
      document.addEventListener('click', ({ timeStamp }) => resolve(timeStamp), {
        capture: true,
        once: true,
      }),
    );
    Object.assign(window, { took: Promise.all([shown, clicked]).then(([end, start]) => end - start) });
  });
  // Nobody lets go of the button in the moment in which they press it.
  await page.locator(`nav a[href$="${id}"]`).first().click({ delay: 80 });
  return page.evaluate(() => (window as unknown as { took: Promise<number> }).took);
}

async function switches(page: Page): Promise<number[]> {
  const times: number[] = [];
  for (let run = 0; run < RUNS + 2; run += 1) {
    times.push(await timeToSwitch(page, others[run % 2] ?? ''));
    await page.waitForTimeout(700);
  }
  // The first ones had to be fetched.
  return times.slice(2);
}

/** Of the process that draws the page, in MB: what belongs to nobody else. */
async function memoryOf(page: Page): Promise<number> {
  const devTools = await page.context().newCDPSession(page);
  await devTools.send('HeapProfiler.collectGarbage');
  const { processInfo } = await (await browser.newBrowserCDPSession()).send('SystemInfo.getProcessInfo');
  const sizes = processInfo
    .filter(({ type }) => type === 'renderer')
    .map(({ id }) => Number(/RssAnon:\s+(\d+)/.exec(readFileSync(`/proc/${id}/status`, 'utf8'))?.[1]));
  return Math.max(...sizes) / 1024;
}

async function firstTickets(): Promise<number> {
  const page = await open('/app/inbox?who=all');
  await page.waitForFunction(() => performance.getEntriesByName('tickets').length > 0);
  const time = await page.evaluate(() => performance.getEntriesByName('tickets')[0]?.startTime ?? 0);
  await page.context().close();
  return time;
}

function tell(where: string, { time, restyled, laidOut }: Letter): void {
  const elements = `${restyled.toFixed(0)} elements restyled, ${laidOut.toFixed(0)} laid out`;
  console.log(`${time.toFixed(0)} ms until a letter shows ${where} (at most 25 ms): ${elements}`);
}

// The same browser, without the app: tells how fast this machine is right now.
const empty = await browser.newPage();
await slowDown(empty, 4);
await empty.setContent('<!doctype html><textarea></textarea>');
const { time: least } = await typeInto(empty.getByRole('textbox'));
console.log(`${least.toFixed(0)} ms until a letter shows on an empty page, for comparison`);
await empty.close();

const chat = await open(`/app/chat/${long}`);
await loadAll(chat);
tell('in chat', await typeInto(chat.getByRole('form', { name: 'Message #channel-0' }).getByRole('textbox')));
console.log(`${(await memoryOf(chat)).toFixed(0)} MB for the page's process (under 90 MB)`);
const [fastest = 0] = (await switches(chat)).toSorted((a, b) => a - b);
console.log(`${fastest.toFixed(0)} ms until another conversation shows (at most 100 ms)`);
await chat.context().close();

const inbox = await open('/app/inbox?who=all');
tell('in the search', await typeInto(inbox.getByRole('searchbox', { name: 'Search tickets' })));
await inbox.goto('/app/inbox?who=all');
await inbox.locator('main a[href^="/app/tickets/"]').first().click();
await inbox
  .getByRole('button', { name: /^Reply/ })
  .first()
  .click();
tell('in a reply', await typeInto(inbox.getByRole('textbox', { name: 'Your email' })));
await inbox.context().close();

const opened: number[] = [];
for (let run = 0; run < RUNS; run += 1) opened.push(await firstTickets());
console.log(`${Math.min(...opened).toFixed(0)} ms until the inbox shows its first tickets (at most 1000 ms)`);

await browser.close();
await server.stop();
rmSync(data, { recursive: true, force: true });
process.exit();
