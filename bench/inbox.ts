/**
 * How the inbox of a busy company feels: from the click on its link to the first tickets on the screen, at most 300 ms;
 * how long the page works when one of 100 rows is picked, at most 16 ms, or the tick would miss its frame;
 * and what it asks for when a colleague changes 200 tickets at once, a few requests. Whatever else the computer does
 * slows it too, so the best of several runs counts. Needs built pages.
 */
import { rmSync } from 'node:fs';
import { join } from 'node:path';
import { type BrowserContext, chromium } from '@playwright/test';
import { closeDatabase, openDatabase } from '#server/core/database.ts';
import { SESSION_COOKIE } from '#server/core/routes.ts';
import { domains } from '#server/domains/index.ts';
import type { TicketListItem } from '#shared/records/tickets.ts';
import { seedBusyCompany, signInAs } from '../tests/support/busy-company.ts';
import { launchOptions } from '../tests/support/chromium.ts';
import { startServer } from '../tests/support/server.ts';

const RUNS = 9;

const data = seedBusyCompany();
openDatabase(join(data, 'varno.db'), domains);
const [reader, colleague] = [signInAs('Priya Nair'), signInAs('Nora Finch')];
closeDatabase();
const server = await startServer(data);
const browser = await chromium.launch(launchOptions);

async function signedIn(): Promise<BrowserContext> {
  const context = await browser.newContext({ baseURL: server.address });
  await context.addCookies([{ name: SESSION_COOKIE, value: reader, url: server.address }]);
  return context;
}

/** In a browser that has not opened the inbox before. */
async function timeToOpen(): Promise<number> {
  const context = await signedIn();
  const page = await context.newPage();
  await page.goto('/app/language');
  await page.getByRole('heading', { level: 1, name: 'Language' }).waitFor();
  await page.waitForLoadState('load');
  await page.evaluate(() => {
    document.addEventListener('click', () => performance.mark('clicked'), { capture: true, once: true });
    const watcher = new MutationObserver(() => {
      if (!document.querySelector('a[href^="/app/tickets/"]')) return;
      watcher.disconnect();
      // The frame after next begins once this one is on the screen.
      requestAnimationFrame(() => requestAnimationFrame(() => performance.mark('shown')));
    });
    watcher.observe(document, { childList: true, subtree: true });
  });
  await page.getByLabel('Sidebar').getByRole('link', { name: 'Inbox' }).click();
  await page.waitForFunction(() => performance.getEntriesByName('shown').length > 0);
  const time = await page.evaluate(() => performance.measure('opened', 'clicked', 'shown').duration);
  await context.close();
  return time;
}

/** The page's own work for each of several picks, until it can draw. */
async function timesToPick(): Promise<number[]> {
  const context = await signedIn();
  const page = await context.newPage();
  await page.goto('/app/inbox?who=all&view=done');
  await page.getByRole('button', { name: 'Select', exact: true }).click();
  await page.getByRole('checkbox').nth(99).waitFor({ state: 'attached' });
  const times = await page.evaluate(async (runs) => {
    const found: number[] = [];
    for (const row of [...document.querySelectorAll<HTMLElement>('[role="checkbox"]')].slice(0, runs)) {
      const start = performance.now();
      row.click();
      // Styles and places too.
      document.body.getBoundingClientRect();
      found.push(performance.now() - start);
      await new Promise(requestAnimationFrame);
    }
    return found;
  }, RUNS);
  await context.close();
  return times;
}

/** What the open inbox asks for while a colleague gives 200 tickets another status. */
async function requestsForManyChanges(): Promise<string[]> {
  const context = await signedIn();
  const page = await context.newPage();
  const stream = page.waitForResponse('**/api/v1/events*');
  await page.goto('/app/inbox?who=all&view=done');
  await stream;
  await page.getByRole('list', { name: 'Tickets' }).waitFor();
  await page.waitForTimeout(1000);
  const asked: string[] = [];
  page.on('request', (request) => asked.push(new URL(request.url()).pathname.replace('/api/v1', '')));

  const ask = async (path: string, body?: object) => {
    const headers = { authorization: `Bearer ${colleague}`, 'x-ketto-request': '1' };
    const method = body ? 'POST' : 'GET';
    const answer = await fetch(`${server.address}/api/v1${path}`, {
      method,
      headers,
      body: JSON.stringify(body),
    });
    return answer.json();
  };
  const list = (await ask('/tickets?view=done&limit=200')) as { data: TicketListItem[] };
  const start = performance.now();
  const answer = await ask('/tickets/bulk', { ids: list.data.map(({ id }) => id), action: 'waiting' });
  console.log(`${JSON.stringify(answer)} in ${(performance.now() - start).toFixed(0)} ms`);
  await new Promise((resolve) => setTimeout(resolve, 3000));
  await context.close();
  return asked;
}

const times: number[] = [];
// They would slow each other.
for (let run = 0; run < RUNS; run += 1) times.push(await timeToOpen());
console.log(`${Math.min(...times).toFixed(0)} ms from the click to the first tickets (at most 300 ms)`);
console.log(`${Math.min(...(await timesToPick())).toFixed(1)} ms to pick one of 100 rows (at most 16 ms)`);
const asked = await requestsForManyChanges();
console.log(`${asked.length} requests after 200 changes (a few): ${asked.join(' ')}`);

await browser.close();
await server.stop();
rmSync(data, { recursive: true, force: true });
process.exit();
