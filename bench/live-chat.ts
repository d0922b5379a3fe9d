/**
 * The chat on websites. A website carries less than 3 kB for it, asks once besides the script, holds no frame before the
 * first press, and works less than 20 ms with the processor slowed four times. The visitor's page has less than 90 kB. An
 * answer is on their screen within 150 ms. While 1,000 chats are open and a stranger sends 500 requests a second, the inbox
 * of a busy company answers within 50 ms (19 of 20 times). Needs built pages.
 */
import { rmSync } from 'node:fs';
import { join } from 'node:path';
import { setTimeout as pause } from 'node:timers/promises';
import { type Browser, chromium, type Page } from '@playwright/test';
import { accountOfToken } from '#server/core/accounts.ts';
import { closeDatabase, openDatabase, write } from '#server/core/database.ts';
import { domains } from '#server/domains/index.ts';
import { openVisitorChat } from '#server/domains/live-chat/public/chats.ts';
import type { LiveChatSettings, PersonChatNews } from '#shared/records/live-chat.ts';
import { seedBusyCompany, signInAs } from '../tests/support/busy-company.ts';
import { startServer } from '../tests/support/server.ts';
import { findsWebsites, openWebsite } from '../tests/support/website.ts';

/**
 * Nine runs serve two measures: of the visits the least work counts, of the answers the slowest
 * one.
 */
const RUNS = 9;
const CHATS = 1000;
const REQUESTS_PER_SECOND = 500;
const MEASURED_MS = 20_000;

/**
 * The database is filled and closed again in this process before the server starts on the same
 * folder.
 */
const data = seedBusyCompany();
openDatabase(join(data, 'varno.db'), domains);
const reader = signInAs('Nora Finch');
const organizationId = accountOfToken(reader)?.organizationId ?? '';
const visitor = { organizationId, name: null, email: null };
/**
 * One write opens all the chats. The token of each one is needed further down, where its visitor
 * follows it.
 */
const chats = write(() =>
  Array.from({ length: CHATS }, (_, number) => openVisitorChat({ ...visitor, text: `Question ${number}` })),
);
closeDatabase();
// Each visitor has a network address of their own.
const server = await startServer(data, { VARNO_PROXIES: '127.0.0.1' });

/**
 * Asks as the reader. Any status that isn't a success throws and so ends the benchmark, because a
 * refused request would otherwise count as a fast one.
 */
async function ask<Answer>(method: string, path: string, body?: object): Promise<Answer> {
  const headers = { authorization: `Bearer ${reader}`, 'x-ketto-request': '1' };
  const answer = await fetch(`${server.address}/api/v1${path}`, {
    method,
    headers,
    body: body ? JSON.stringify(body) : null,
  });
  if (!answer.ok) throw new Error(`${path} answers ${answer.status}`);
  return (await answer.json()) as Answer;
}

/**
 * The website gets a function instead of the text, so the snippet assigned further down can reach
 * it without a restart. While this is empty, the page is measured without the chat.
 */
let line = '';
const website = await openWebsite(() => line);
const shop = `http://shop.example:${website.port}`;
const { snippet } = await ask<LiveChatSettings>('PUT', '/live-chat', { enabled: true, origins: [shop] });

type Visit = { page: Page; work: number; requests: { path: string; size: number }[] };

/**
 * Each visit has a new context, so no script is cached from the one before. The processor is
 * slowed before the page loads and gets its full speed back after the metrics are read, since one
 * visited page is used further.
 */
async function visit(browser: Browser): Promise<Visit> {
  const context = await browser.newContext();
  const page = await context.newPage();
  const devTools = await context.newCDPSession(page);
  await devTools.send('Emulation.setCPUThrottlingRate', { rate: 4 });
  await devTools.send('Performance.enable');
  const requests: Visit['requests'] = [];
  page.on('requestfinished', (request) => {
    const path = new URL(request.url()).pathname;
    // The sizes come later than the event, so an entry may be added shortly after its request has
    // finished.
    void request.sizes().then(({ responseBodySize: size }) => requests.push({ path, size }));
  });
  await page.goto(shop, { waitUntil: 'networkidle' });
  const { metrics } = await devTools.send('Performance.getMetrics');
  // The metrics are in seconds: 0.012 of script and 0.003 of layout make 15 ms of work.
  const work = metrics
    .filter(({ name }) => ['ScriptDuration', 'LayoutDuration', 'RecalcStyleDuration'].includes(name))
    .reduce((sum, { value }) => sum + value * 1000, 0);
  await devTools.send('Emulation.setCPUThrottlingRate', { rate: 1 });
  return { page, work, requests };
}

/**
 * Whatever else the computer does can only add time, so the least of the runs is closest to the
 * work of the page itself.
 */
async function leastWork(browser: Browser): Promise<number> {
  const times: number[] = [];
  for (let run = 0; run < RUNS; run += 1) {
    const { page, work } = await visit(browser);
    times.push(work);
    await page.context().close();
  }
  return Math.min(...times);
}

const browser = await chromium.launch(findsWebsites);
const without = await leastWork(browser);
// From here on the website carries the chat. The visits before this line have to be over, as their
// time is subtracted from the next ones.
line = snippet;
const added = (await leastWork(browser)) - without;
/**
 * This visit stays open: its page is the visitor's for the rest of the browser part, and its
 * listener goes on filling the same list of requests.
 */
const { page, requests } = await visit(browser);
/**
 * What the website itself loads is left out. The script is still among the rest, hence the 1
 * subtracted below; the page's main frame is subtracted likewise.
 */
const ours = requests.filter(({ path }) => path !== '/' && path !== '/favicon.ico');
const script = ours.find(({ path }) => path === '/lc/embed');
console.log(`The script has ${((script?.size ?? 0) / 1000).toFixed(1)} kB (less than 3)`);
console.log(`and asks ${ours.length - 1} time (1), with ${page.frames().length - 1} frames (0)`);
console.log(`It works ${added.toFixed(0)} ms on a slow phone (less than 20)`);

// Emptied in place, because the listener of the visit holds this very array. A new one would stay
// empty.
requests.length = 0;
await page.locator('#halvovarno-lc button').click();
const chat = page.frameLocator('#halvovarno-lc iframe');
const box = chat.getByRole('textbox', { name: /^Your message to/ });
await box.waitFor();
// Leaves time for requests that finish after the text box shows, and for their sizes.
await pause(500);
const size = requests.filter(({ path }) => !path.startsWith('/api/')).reduce((sum, one) => sum + one.size, 0);
console.log(`The visitor's page has ${(size / 1000).toFixed(0)} kB (less than 90)`);

await box.fill('Hello there');
await box.press('Enter');
await chat.getByText('Hello there').waitFor();
/**
 * Looks again every 200 ms until the visitor's first message is the subject of a ticket.
 */
async function begunTicket(): Promise<string> {
  const { data } = await ask<{ data: { id: string; subject: string }[] }>('GET', '/tickets');
  const ticket = data.find(({ subject }) => subject === 'Hello there');
  if (ticket) return ticket.id;
  await pause(200);
  return begunTicket();
}
const ticketId = await begunTicket();
const frame = page.frames().find((one) => one.url().includes('/lc/'));
const answers: number[] = [];
for (let run = 0; run < RUNS; run += 1) {
  const text = `Answer ${run}`;
  // The wait begins before the answer is sent, so the text can't appear unnoticed. Each run has a
  // text of its own, or an earlier answer would end the wait at once.
  const shown = frame?.waitForFunction((text) => document.body.innerText.includes(text), text);
  const sentAt = performance.now();
  await ask('POST', `/tickets/${ticketId}/messages`, {
    kind: 'reply',
    text,
    clientKey: crypto.randomUUID(),
  });
  await shown;
  // Both the server's reply to the sender and the text on the screen have been awaited, so the
  // later of the two counts.
  answers.push(performance.now() - sentAt);
}
const slowest = Math.max(...answers).toFixed(0);
console.log(`An answer is on the visitor's screen after ${slowest} ms at most (150)`);
await browser.close();

/** How long it takes to read the inbox, as a page does now and then. */
async function timeInbox(): Promise<string> {
  const times: number[] = [];
  const end = performance.now() + MEASURED_MS;
  while (performance.now() < end) {
    const start = performance.now();
    await ask('GET', '/tickets');
    times.push(performance.now() - start);
    await pause(50);
  }
  const inOrder = times.toSorted((a, b) => a - b);
  // Of 400 sorted times, a share of 0.95 picks index 380, which only 19 slower ones follow.
  const at = (share: number) => `${inOrder[Math.floor(inOrder.length * share)]?.toFixed(0)} ms`;
  return `${at(0.5)} (half), ${at(0.95)} (19 of 20, at most 50)`;
}
console.log(`The inbox by itself answers in ${await timeInbox()}`);

const over = new AbortController();
const { signal } = over;
/**
 * Splits the number into two bytes, so each chat has another address: 999 becomes 10.3.231.1.
 */
const from = (number: number) => `10.${number >> 8}.${number & 255}.1`;

/** As a visitor's page does, for as long as this lasts. */
async function follow(token: string, number: number): Promise<void> {
  const headers = { 'x-varno-chat-token': token, 'x-forwarded-for': from(number) };
  let after = '';
  while (!signal.aborted) {
    const query = after && `&after=${after}`;
    const answer = await fetch(`${server.address}/api/lc/chat?wait=25${query}`, { headers, signal });
    const { messages } = (await answer.json()) as PersonChatNews;
    // An answer without messages keeps the last id, so the next request goes on from the same
    // place.
    after = messages.at(-1)?.id ?? after;
  }
}
/**
 * Aborting makes the open requests fail. Catching that here lets the wait for all of them at the
 * end succeed.
 */
const following = chats.map(({ token }, number) => follow(token, number).catch(() => {}));
await pause(3000);

const widget = /data-widget="(\w+)"/.exec(snippet)?.[1];
const paths = [`/api/lc/w/${widget}/design`, `/api/lc/w/${widget}/puzzle`, '/api/lc/chat', `/lc/${widget}`];
const statuses: Record<number, number> = {};
/**
 * All these requests share one address, unlike those of the visitors.
 */
const headers = { 'x-forwarded-for': '198.51.100.1', 'x-varno-chat-token': 'guess' };
async function send(path = ''): Promise<void> {
  const answer = await fetch(server.address + path, { headers, signal });
  statuses[answer.status] = (statuses[answer.status] ?? 0) + 1;
  // The body is read to its end so that its connection can be used again.
  await answer.arrayBuffer();
}
async function bother(): Promise<void> {
  for (let sent = 0; !signal.aborted; sent += 1) {
    // Not awaited, so slow answers don't lower the rate. Five requests and then a pause of 5 *
    // 1000 / 500 = 10 ms make about 500 a second.
    send(paths[sent % paths.length]).catch(() => {});
    // Timers are no more exact than this.
    if (sent % 5 === 4) await pause((5 * 1000) / REQUESTS_PER_SECOND);
  }
}
const bothering = bother();

const withStrangers = await timeInbox();
// Has to come before the wait below, because these loops run until the signal is aborted.
over.abort();
await Promise.all([...following, bothering]);
console.log(`With ${CHATS} open chats and a stranger (${JSON.stringify(statuses)}) in ${withStrangers}`);

website.close();
await server.stop();
rmSync(data, { recursive: true, force: true });
process.exit();
