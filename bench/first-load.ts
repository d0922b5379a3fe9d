/**
 * What a person waits for when they open the app: the built pages on the real server, in a browser that never saw
 * them, with the processor slowed four times. Whatever else the computer does slows it too, so the best of several
 * runs counts. Then the same in German, and how long another language takes to show once it is chosen.
 */
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join, relative } from 'node:path';
import { type Browser, chromium, type Page } from '@playwright/test';
import { build, type Rolldown } from 'vite';
import { startSession } from '#server/core/accounts.ts';
import { closeDatabase, get, openDatabase, sql } from '#server/core/database.ts';
import { SESSION_COOKIE } from '#server/core/routes.ts';
import { domains } from '#server/domains/index.ts';
import { launchOptions } from '../tests/support/chromium.ts';
import { startServer } from '../tests/support/server.ts';

const RUNS = 9;

/** Builds the pages. Answers what comes with the first scripts although some place in the source loads it on demand. */
async function misplacedModules(): Promise<string[]> {
  const onDemand = new Set<string>();
  const noteImports = {
    name: 'note-imports',
    moduleParsed: ({ dynamicallyImportedIds }: Rolldown.ModuleInfo) => {
      for (const id of dynamicallyImportedIds) onDemand.add(id);
    },
  };
  const { output } = (await build({ logLevel: 'error', plugins: [noteImports] })) as Rolldown.RolldownOutput;
  const chunks = new Map(output.flatMap((file) => (file.type === 'chunk' ? [[file.fileName, file]] : [])));
  const entry = [...chunks.values()].find(({ facadeModuleId }) => facadeModuleId?.endsWith('/index.html'));
  const first = [entry, ...(entry?.imports ?? []).map((name) => chunks.get(name))];
  return first.flatMap((chunk) => chunk?.moduleIds.filter((id) => onDemand.has(id)) ?? []);
}

/** Signs the owner of a demo company in. */
function startDemoSession(data: string): string {
  openDatabase(join(data, 'varno.db'), domains);
  const owner = get<{ userId: string; organizationId: string }>(
    sql`select userId, organizationId from memberships where role = 'owner'`,
  );
  if (!owner) throw new Error('The demo companies have no owner.');
  const token = startSession(owner.userId, owner.organizationId);
  closeDatabase();
  return token;
}

async function speak(language: 'en' | 'de'): Promise<void> {
  const { ok } = await fetch(`${server.address}/api/v1/me/language`, {
    method: 'PUT',
    headers: {
      cookie: `${SESSION_COOKIE}=${token}`,
      'content-type': 'application/json',
      'x-ketto-request': '1',
    },
    body: JSON.stringify({ language }),
  });
  if (!ok) throw new Error('The language was not saved.');
}

type Load = { script: number; all: number; shown: number; longestTask: number };

async function slowPage(browser: Browser, url: string, token: string): Promise<Page> {
  const context = await browser.newContext();
  await context.addCookies([{ name: SESSION_COOKIE, value: token, url }]);
  const page = await context.newPage();
  const devTools = await context.newCDPSession(page);
  await devTools.send('Emulation.setCPUThrottlingRate', { rate: 4 });
  return page;
}

/** From the choice until the page stands in German. */
async function chooseGerman(browser: Browser, url: string, token: string): Promise<number> {
  const page = await slowPage(browser, url, token);
  await page.goto(`${url}/app/language`);
  await page.locator('select').first().waitFor();
  await page.waitForLoadState('networkidle');
  const took = await page.evaluate(async () => {
    const list = document.querySelector('select');
    if (!list) throw new Error('There is no list of languages.');
    const start = performance.now();
    list.value = 'de';
    list.dispatchEvent(new Event('change', { bubbles: true }));
    await new Promise<void>((resolve) => {
      const watcher = new MutationObserver(() => {
        if (document.documentElement.lang !== 'de') return;
        watcher.disconnect();
        requestAnimationFrame(() => requestAnimationFrame(() => resolve()));
      });
      watcher.observe(document.documentElement, { attributes: true });
    });
    return performance.now() - start;
  });
  await page.context().close();
  return took;
}

async function openApp(browser: Browser, url: string, token: string): Promise<Load> {
  const page = await slowPage(browser, url, token);
  await page.addInitScript(() => {
    const watcher = new MutationObserver(() => {
      if (!document.querySelector('nav a[href^="/app/chat/"]')) return;
      watcher.disconnect();
      // The frame after next begins once this one is on the screen.
      requestAnimationFrame(() => requestAnimationFrame(() => performance.mark('shown')));
    });
    watcher.observe(document, { childList: true, subtree: true });
  });
  await page.goto(`${url}/app`);
  await page.waitForFunction(() => performance.getEntriesByName('shown').length > 0);
  const load = await page.evaluate(async () => {
    const shown = performance.getEntriesByName('shown')[0]?.startTime ?? 0;
    const files = [
      ...(performance.getEntriesByType('navigation') as PerformanceResourceTiming[]),
      ...(performance.getEntriesByType('resource') as PerformanceResourceTiming[]),
    ].filter(({ startTime }) => startTime < shown);
    const sizeOf = (some: PerformanceResourceTiming[]) =>
      some.reduce((sum, { encodedBodySize }) => sum + encodedBodySize, 0);
    // The browser tells only of tasks that take 50 ms and more.
    const tasks = await new Promise<PerformanceEntry[]>((resolve) => {
      new PerformanceObserver((list) => resolve(list.getEntries())).observe({
        type: 'longtask',
        buffered: true,
      });
      setTimeout(() => resolve([]), 500);
    });
    return {
      script: sizeOf(files.filter(({ name }) => name.endsWith('.js'))),
      all: sizeOf(files),
      shown,
      longestTask: Math.max(50, ...tasks.map(({ duration }) => duration)),
    };
  });
  await page.context().close();
  return load;
}

const misplaced = await misplacedModules();
const data = mkdtempSync(join(tmpdir(), 'varno-bench-'));
const server = await startServer(data);
const token = startDemoSession(data);
const browser = await chromium.launch(launchOptions);
const loads: Load[] = [];
const germanLoads: Load[] = [];
const choices: number[] = [];
// One after the other, or they would slow each other; in turn, or the last ones had a warmer server.
for (let run = 0; run < RUNS; run += 1) {
  await speak('en');
  loads.push(await openApp(browser, server.address, token));
  choices.push(await chooseGerman(browser, server.address, token));
  germanLoads.push(await openApp(browser, server.address, token));
}
await browser.close();
await server.stop();
rmSync(data, { recursive: true, force: true });

const best = (part: keyof Load, some = loads) => Math.min(...some.map((load) => load[part]));
const moreInGerman = (part: keyof Load) => best(part, germanLoads) - best(part);
const kilobytes = (part: keyof Load) => `${(best(part) / 1024).toFixed(0)} KB`;
console.log(`The first load of /app, the best of ${RUNS} runs:
  ${kilobytes('script')} of compressed scripts (at most 250 KB)
  ${kilobytes('all')} in all before the sidebar has its data (at most 350 KB)
  ${best('shown').toFixed(0)} ms until then (at most 1200 ms)
  ${best('longestTask').toFixed(0)} ms for the longest task (at most 300 ms)
  ${(moreInGerman('all') / 1024).toFixed(0)} KB more in German (at most 160 KB), and ${moreInGerman('shown').toFixed(0)} ms (at most 150 ms)
  ${Math.min(...choices).toFixed(0)} ms until another language shows once it is chosen (at most 600 ms)
  ${misplaced.length} modules that should come on demand (none)`);
for (const id of misplaced) console.log(`    ${relative('.', id)}`);
