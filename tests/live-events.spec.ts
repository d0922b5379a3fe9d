/*
 * Tests what pages do around the event stream at /api/v1/events when it is refused, opens late,
 * ends with its session or is shared by many pages. Most tests watch or hold back a page's
 * requests through routes while a colleague posts messages through the API, then check what the
 * page shows or reads again. Waits for a request or an answer are set up before the step that
 * causes it, as one that has already passed would be missed. The last test runs against a second
 * server, which works on a copy of the first one's database.
 */
import { randomUUID } from 'node:crypto';
import { mkdirSync } from 'node:fs';
import { join } from 'node:path';
import type { BrowserContext, Page } from '@playwright/test';
import { get, sql } from '#server/core/database.ts';
import { makeConversation } from '#server/domains/chat/public/testing.ts';
import { startServer } from './support/server.ts';
import { expect, test } from './support/test.ts';

test('a refused stream is tried again after 3, 6 and 12 s; then everything is read again, once', async ({
  team,
}) => {
  const { page } = await team.join('Ann');
  // The list is shared by the listener that fills it, the route that decides by it and the checks.
  // A request for the stream is already in it when its route runs, so tries 1 to 3 are refused and
  // the fourth goes through.
  const reads: string[] = [];
  const countOf = (path: string) => reads.filter((read) => read === path).length;
  page.on('request', (request) => {
    if (request.method() === 'GET') reads.push(new URL(request.url()).pathname.replace('/api/v1', ''));
  });
  await page.route('**/api/v1/events*', (route) =>
    countOf('/events') < 4 ? route.fulfill({ status: 503 }) : route.continue(),
  );
  // From here on the page's time stands still but for our steps.
  await page.clock.install({ time: 0 });
  await page.clock.pauseAt(1000);
  await page.goto('/app');

  const expectNextTryAfter = async (seconds: number, tries: number) => {
    // After each refusal the page asks whether it is still signed in.
    await expect.poll(() => countOf('/me')).toBe(tries + 1);
    // Stops a millisecond short, at 2999 for the first wait, when there must be no new try yet.
    // The last millisecond then has to bring it.
    await page.clock.runFor(seconds * 1000 - 1);
    // A round trip to the server, which gives a try that came too early the time to show up in the
    // list.
    await page.evaluate(() => fetch('/api/health'));
    expect(countOf('/events')).toBe(tries);
    await page.clock.runFor(1);
    await expect.poll(() => countOf('/events')).toBe(tries + 1);
  };
  await expectNextTryAfter(3, 1);
  await expectNextTryAfter(6, 2);
  await expectNextTryAfter(12, 3);

  // Forgets the reads made while the stream was refused, so that only those after its opening are
  // counted.
  reads.length = 0;
  // Time stands still, so each look moves it on by 100 ms; a read that waits for a timer would
  // never come otherwise.
  const moveOn = () => page.clock.runFor(100).then(() => countOf('/chat/sidebar'));
  await expect.poll(moveOn).toBe(1);
  await page.clock.runFor(5000);
  await page.evaluate(() => fetch('/api/health'));
  // The set drops doubles, so the two are equal only if no path was read twice, even in the five
  // seconds after.
  expect(reads).toEqual([...new Set(reads)]);
});

test('what happens between a page’s first answers and its stream is not lost', async ({ team }) => {
  const [ann, ben] = [await team.join('Ann'), await team.join('Ben')];
  const [tea, milk] = ['tea', 'milk'].map((name) => makeConversation([ann, ben], { name }));
  const say = (id = '', text = '') =>
    ben.api.post(`/api/v1/chat/conversations/${id}/messages`, { data: { text, clientKey: randomUUID() } });
  await say(tea, 'The kettle is on');
  // Holds the stream until the page has shown its first answers, then posts two messages before
  // letting it open. The stream was not there to carry them, so the page has to catch up by
  // itself.
  await ann.page.route('**/api/v1/events*', async (route) => {
    await ann.page.getByText('The kettle is on').waitFor();
    await ann.page.getByRole('link', { name: 'milk', exact: true }).waitFor();
    await say(tea, 'Tea is ready');
    await say(milk, 'Milk is out');
    await route.continue();
  });
  // On a bad line, who is there is known long after the conversation.
  const read = ann.page.waitForResponse('**/messages?*');
  await ann.page.route('**/api/v1/me', async (route) => {
    await read;
    await say(tea, 'Sugar is gone');
    await route.continue();
  });
  await ann.page.goto(`/app/chat/${tea}`);
  await expect(ann.page.getByText('Tea is ready')).toBeVisible();
  await expect(ann.page.getByText('Sugar is gone')).toBeVisible();
  await expect(ann.page.getByRole('link', { name: 'milk 1 unread' })).toBeVisible();
});

test('a page notices that its session has ended elsewhere', async ({ team }) => {
  const { page, api } = await team.join('Ann');
  // The stream must be open before the session ends, for the page gets no reload or click that
  // could tell it.
  const stream = page.waitForResponse('**/api/v1/events*');
  await page.goto('/app');
  await stream;
  await api.post('/api/v1/session/logout');
  await page.waitForURL('**/halvo-account/sign-in?*');
});

/** Pages of one browser that show the conversation “tea”. */
async function openPages(context: BrowserContext, count: number): Promise<Page[]> {
  // All pages come from one context and so share its cookies and storage, like tabs of one
  // browser.
  const pages = await Promise.all(Array.from({ length: count }, () => context.newPage()));
  await Promise.all(
    pages.map(async (page) => {
      await page.goto('/app');
      // So many at once take their time.
      await page.getByRole('link', { name: 'tea', exact: true }).waitFor({ timeout: 60_000 });
    }),
  );
  return pages;
}

/**
 * Has to be called before the message is sent; the read of the sidebar is the sign that a page has
 * heard of it.
 */
const readsSidebar = (page: Page) => page.waitForResponse('**/api/v1/chat/sidebar', { timeout: 10_000 });

test('more pages than a browser has connections share one stream, and go on without a gap when its page closes', async ({
  team,
}) => {
  const [ann, ben] = [await team.join('Ann'), await team.join('Ben')];
  const tea = makeConversation([ann, ben], { name: 'tea' });
  const say = (text: string) =>
    ben.api.post(`/api/v1/chat/conversations/${tea}/messages`, { data: { text, clientKey: randomUUID() } });
  /** The pages that opened a stream. */
  const holders: Page[] = [];
  const context = ann.page.context();
  context.on('request', (request) => {
    if (request.url().includes('/api/v1/events')) holders.push(request.frame().page());
  });
  // Browsers open about six connections to a host over HTTP/1.1. With a stream in each of eight
  // pages, some would have none left for anything else.
  const pages = await openPages(context, 8);
  expect(holders).toHaveLength(1);

  const heard = pages.map(readsSidebar);
  await say('Tea is ready');
  await Promise.all(heard);

  // Whoever comes next opens its stream only after this message.
  await context.route('**/api/v1/events?*', async (route) => {
    await say('Milk is out');
    await route.continue();
  });
  // The page with the stream is left out, since it closes in the next step and would never read
  // again.
  const heardAgain = pages.filter((page) => page !== holders[0]).map(readsSidebar);
  await holders[0]?.close();
  await Promise.all(heardAgain);
  // One stream before and one after: a single page takes over, not all seven that are left.
  expect(holders).toHaveLength(2);
});

test('over HTTP/2 a colleague’s message reaches more pages than a browser has connections', async ({
  browser,
  playwright,
  team,
}, testInfo) => {
  const [ann, ben] = [await team.join('Ann'), await team.join('Ben')];
  const tea = makeConversation([ann, ben], { name: 'tea' });
  // A data folder belongs to one server: this one gets a copy.
  const data = testInfo.outputPath('data');
  mkdirSync(data);
  // Writes a complete copy of the database into a new file while the first server goes on using
  // its own. It comes after the people and the conversation have been made, so that the copy has
  // them too.
  get(sql`vacuum into ${join(data, 'varno.db')}`);
  const secure = await startServer(data, { VARNO_HTTP2: '1' });
  const over = { baseURL: secure.address, ignoreHTTPSErrors: true };
  // Ann's cookies are taken along, as the session they belong to is in the copied database.
  const context = await browser.newContext({
    ...over,
    storageState: await ann.page.context().storageState(),
  });
  const pages = await openPages(context, 8);

  const refreshed = pages.map(readsSidebar);
  // Ben's own API object talks to the first server, so he needs another one, with his cookies, for
  // this address.
  const ask = await playwright.request.newContext({
    ...over,
    extraHTTPHeaders: { 'x-ketto-request': '1' },
    storageState: await ben.api.storageState(),
  });
  const posted = await ask.post(`/api/v1/chat/conversations/${tea}/messages`, {
    data: { text: 'Tea is ready', clientKey: randomUUID() },
  });
  expect(posted.status()).toBe(200);
  await Promise.all(refreshed);
  await context.close();
  await secure.stop();
});
