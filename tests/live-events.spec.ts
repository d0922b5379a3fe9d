import { randomUUID } from 'node:crypto';
import { makeConversation } from '#server/domains/chat/public/testing.ts';
import { startServer } from './support/server.ts';
import { expect, test } from './support/test.ts';

test('a refused stream is tried again after 3, 6 and 12 s; then everything is read again, once', async ({
  team,
}) => {
  const { page } = await team.join('Ann');
  const reads: string[] = [];
  const countOf = (path: string) => reads.filter((read) => read === path).length;
  page.on('request', (request) => {
    if (request.method() === 'GET') reads.push(new URL(request.url()).pathname.replace('/api/v1', ''));
  });
  await page.route('**/api/v1/events', (route) =>
    countOf('/events') < 4 ? route.fulfill({ status: 503 }) : route.continue(),
  );
  // From here on the page's time stands still but for our steps.
  await page.clock.install({ time: 0 });
  await page.clock.pauseAt(1000);
  await page.goto('/app');

  const expectNextTryAfter = async (seconds: number, tries: number) => {
    // After each refusal the page asks whether it is still signed in.
    await expect.poll(() => countOf('/me')).toBe(tries + 1);
    await page.clock.runFor(seconds * 1000 - 1);
    await page.evaluate(() => fetch('/api/health'));
    expect(countOf('/events')).toBe(tries);
    await page.clock.runFor(1);
    await expect.poll(() => countOf('/events')).toBe(tries + 1);
  };
  await expectNextTryAfter(3, 1);
  await expectNextTryAfter(6, 2);
  await expectNextTryAfter(12, 3);

  reads.length = 0;
  const moveOn = () => page.clock.runFor(100).then(() => countOf('/chat/sidebar'));
  await expect.poll(moveOn).toBe(1);
  await page.clock.runFor(5000);
  await page.evaluate(() => fetch('/api/health'));
  expect(reads).toEqual([...new Set(reads)]);
});

test('a page notices that its session has ended elsewhere', async ({ team }) => {
  const { page, api } = await team.join('Ann');
  const stream = page.waitForResponse('**/api/v1/events');
  await page.goto('/app');
  await stream;
  await api.post('/api/v1/session/logout');
  await page.waitForURL('**/halvo-account/sign-in?*');
});

test('over HTTP/2 a colleague’s message reaches more pages than a browser has connections', async ({
  browser,
  playwright,
  server,
  team,
}) => {
  const [ann, ben] = [await team.join('Ann'), await team.join('Ben')];
  const tea = makeConversation([ann, ben], { name: 'tea' });
  const secure = await startServer(server.data, { VARNO_HTTP2: '1' });
  const over = { baseURL: secure.address, ignoreHTTPSErrors: true };
  const context = await browser.newContext({
    ...over,
    storageState: await ann.page.context().storageState(),
  });
  const pages = await Promise.all(Array.from({ length: 8 }, () => context.newPage()));
  await Promise.all(
    pages.map(async (page) => {
      const stream = page.waitForResponse('**/api/v1/events');
      await page.goto('/app');
      await stream;
    }),
  );

  const refreshed = pages.map((page) => page.waitForResponse('**/api/v1/chat/sidebar', { timeout: 10_000 }));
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
