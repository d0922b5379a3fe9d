/**
 * Somebody sends 200 MiB from the chat and somebody else downloads them: the memory of the page and of the server has to
 * stay as it was. Needs built pages.
 */
import { randomBytes } from 'node:crypto';
import { appendFileSync, mkdtempSync, readFileSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { setInterval } from 'node:timers/promises';
import { chromium } from '@playwright/test';
import { closeDatabase, openDatabase } from '#server/core/database.ts';
import { SESSION_COOKIE } from '#server/core/routes.ts';
import { makeOrganization, makePerson } from '#server/core/testing.ts';
import { makeConversation } from '#server/domains/chat/public/testing.ts';
import { domains } from '#server/domains/index.ts';
import { MAX_LINK_BYTES, UPLOAD_PIECE_BYTES } from '#shared/vocabulary/files.ts';
import { launchOptions } from '../tests/support/chromium.ts';
import { startServer } from '../tests/support/server.ts';
import { monitoring, sinceLast } from '../tests/support/server-monitor.ts';

const data = mkdtempSync(join(tmpdir(), 'varno-bench-'));
const server = await startServer(data, monitoring);
openDatabase(join(data, 'varno.db'), domains);
const ann = makePerson(makeOrganization(), 'Ann');
const conversationId = makeConversation([ann], { name: 'tea' });
closeDatabase();
const film = join(data, 'film.mov');
for (let size = 0; size < MAX_LINK_BYTES; size += UPLOAD_PIECE_BYTES) {
  appendFileSync(film, randomBytes(UPLOAD_PIECE_BYTES));
}

const browser = await chromium.launch(launchOptions);
const context = await browser.newContext({ baseURL: server.address });
await context.addCookies([{ name: SESSION_COOKIE, value: ann.token, url: server.address }]);
const page = await context.newPage();
await page.goto(`/app/chat/${conversationId}`);
const chooser = page.waitForEvent('filechooser');
await page.getByRole('button', { name: 'Attach files' }).click();

const { processInfo } = await (await browser.newBrowserCDPSession()).send('SystemInfo.getProcessInfo');
const pages = processInfo.filter(({ type }) => type === 'renderer');
/** In MB. */
const pageMemory = () =>
  pages.reduce((total, { id }) => {
    const status = readFileSync(`/proc/${id}/status`, 'utf8');
    return total + Math.round(Number(/RssAnon:\s+(\d+)/.exec(status)?.[1]) / 1024);
  }, 0);
const watching = new AbortController();
const before = { page: pageMemory(), server: 0 };
let most = before.page;
const watch = async () => {
  for await (const _ of setInterval(20, undefined, watching)) most = Math.max(most, pageMemory());
};
const watched = watch().catch(() => {});
await sinceLast();
before.server = (await sinceLast()).memory;

const start = performance.now();
await (await chooser).setFiles(film);
await page.getByText('200 MB · Temporary link').waitFor({ timeout: 120_000 });
const seconds = ((performance.now() - start) / 1000).toFixed(1);
watching.abort();
await watched;
await page.getByRole('form', { name: 'Message #tea' }).getByRole('textbox').press('Enter');
const address = await page.getByRole('link', { name: 'Download' }).getAttribute('href');
await (await fetch(address ?? '')).body?.pipeTo(new WritableStream());
const { memory } = await sinceLast();
console.log(`200 MiB went up in ${seconds} s.`);
console.log(`The page's memory went from ${before.page} MB to ${most} MB at most.`);
console.log(`The server's memory went from ${before.server} MB to ${memory} MB at most.`);

await browser.close();
await server.stop();
rmSync(data, { recursive: true, force: true });
process.exit();
