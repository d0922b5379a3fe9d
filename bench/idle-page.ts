/** What an open page costs while nobody touches it: with Sibbo's figure in its corner, less than 2 % of a core. Needs built pages. */
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { chromium } from '@playwright/test';
import { closeDatabase, openDatabase } from '#server/core/database.ts';
import { SESSION_COOKIE } from '#server/core/routes.ts';
import { makeOrganization, makePerson } from '#server/core/testing.ts';
import { domains } from '#server/domains/index.ts';
import { launchOptions } from '../tests/support/chromium.ts';
import { startServer } from '../tests/support/server.ts';

/** The figure moves once in eight seconds. */
const WATCHED_MS = 24_000;
/** Once is quick to try: `RUNS=1 npm run bench idle-page`. */
const RUNS = Number(process.env.RUNS || 3);
const MOST = 2;

const data = mkdtempSync(join(tmpdir(), 'varno-bench-'));
const server = await startServer(data);
openDatabase(join(data, 'varno.db'), domains);
const ann = makePerson(makeOrganization(), 'Ann Marlow', 'owner');
closeDatabase();
await fetch(`${server.address}/api/v1/ketto-ai`, {
  method: 'PATCH',
  headers: {
    authorization: `Bearer ${ann.token}`,
    'x-ketto-request': '1',
    'content-type': 'application/json',
  },
  body: '{"enabled":true}',
});

const browser = await chromium.launch(launchOptions);
const devTools = await browser.newBrowserCDPSession();
/** Of all the browser's processes, in ms. */
async function processorTime(): Promise<number> {
  const { processInfo } = await devTools.send('SystemInfo.getProcessInfo');
  return processInfo.reduce((sum, { cpuTime }) => sum + cpuTime * 1000, 0);
}
const context = await browser.newContext({ baseURL: server.address, viewport: { width: 1440, height: 900 } });
await context.addCookies([{ name: SESSION_COOKIE, value: ann.token, url: server.address }]);
const page = await context.newPage();

async function share(): Promise<number> {
  // The page has settled, and the figure has greeted.
  await page.waitForTimeout(8000);
  const before = await processorTime();
  await page.waitForTimeout(WATCHED_MS);
  return ((await processorTime()) - before) / (WATCHED_MS / 100);
}
let least = Number.POSITIVE_INFINITY;
for (let run = 0; run < RUNS; run += 1) {
  await page.goto('/app');
  await page.getByRole('button', { name: 'Sibbo', exact: true }).waitFor();
  least = Math.min(least, await share());
}
console.log(`${least.toFixed(1)} % of a core for a page that nobody touches (at most ${MOST} %)`);
if (least > MOST) process.exitCode = 1;
await browser.close();
await server.stop();
rmSync(data, { recursive: true, force: true });
