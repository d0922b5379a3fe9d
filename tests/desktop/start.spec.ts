/*
 * Drives a started app from outside and checks how it deals with addresses: links given on the
 * command line, requests that a page makes to its own origin, links and new windows out of a page;
 * and, besides, how a selection is printed. Each test starts an app of its own, finds a page by
 * the beginning of its path, and acts either inside that page or through `system`. What came of it
 * is mostly read from `system.look()`, which is a snapshot, so results that take time are polled.
 */
import { makeOrganization, makePerson } from '#server/core/testing.ts';
import { expect, test } from './support/desktop.ts';

test('links open their path in the one main window, however the app is started', async ({ startDesktop }) => {
  const desktop = await startDesktop({ args: ['halvovarno://open/app/tickets/abc?x=1'] });
  const page = await desktop.page('/app');
  const window = async () => (await desktop.system.look()).windows;
  // As the one element of the array it also fixes the number of windows, so a second one would
  // fail the comparison.
  const inFront = [expect.objectContaining({ visible: true, focused: true, state: 'normal' })];
  await expect(page).toHaveURL(/\/app\/tickets\/abc\?x=1$/);

  await desktop.system.useWindow(1, 'minimize');
  // The path lies outside `/app`: the window comes to the front, but its page stays where it was.
  await desktop.startAgain('halvovarno://open/settings');
  await expect.poll(window).toEqual(inFront);
  await expect(page).toHaveURL(/\/app\/tickets\/abc\?x=1$/);

  await desktop.system.useWindow(1, 'close');
  expect(await window()).toMatchObject([{ visible: false }]);
  await desktop.startAgain('halvovarno://open/app/inbox');
  await expect.poll(window).toEqual(inFront);
  await expect(page).toHaveURL(/\/app\/inbox$/);
});

test('the private origin serves the pages and nothing beside them, and asks the server for the rest', async ({
  startDesktop,
}) => {
  const page = await (await startDesktop()).page('/app');
  // The request is made inside the page, so a bare path goes to the app's own origin. `evaluate`
  // passes one argument, hence the pair.
  const ask = (path: string, headers: Record<string, string> = {}) =>
    page.evaluate(
      async ([path, headers]) => {
        const answer = await fetch(path, { headers });
        return { status: answer.status, type: answer.headers.get('content-type'), text: await answer.text() };
      },
      [path, headers] as const,
    );
  const index = { status: 200, type: 'text/html; charset=utf-8' };
  expect(await ask('/app/tickets/123')).toMatchObject(index);
  expect(await ask('/img/mark.svg')).toMatchObject({
    status: 200,
    type: expect.stringContaining('image/svg+xml'),
  });
  expect(await ask('/sounds/missing.m4a')).toMatchObject({ status: 404, text: 'Not found' });
  // Written as `%2F` the slashes survive the URL parser, which would resolve a plain `/../` before
  // anything is sent.
  expect(await ask('/..%2Fdesktop%2Fmain.js')).toMatchObject({ status: 404 });

  const { token } = makePerson(makeOrganization(), 'Ann');
  expect((await ask('/api/v1/me')).status).toBe(401);
  const asAnn = await ask('/api/v1/me', { authorization: `Bearer ${token}` });
  expect(JSON.parse(asAnn.text)).toMatchObject({ user: { displayName: 'Ann' } });
});

test('pages stay in the app, and open only its own windows', async ({ startDesktop }) => {
  const { page: pageAt, system } = await startDesktop();
  const page = await pageAt('/app');
  await page.getByRole('button', { name: 'Sign in' }).waitFor();
  const follow = (href: string) =>
    page.evaluate((href) => Object.assign(document.createElement('a'), { href }).click(), href);
  await follow('https://example.com/one');
  await follow('mailto:ann@example.com?subject=Hello');
  await page.evaluate(() => window.open('https://example.com/two'));
  await page.evaluate(() => window.open('/app/inbox'));
  // Four addresses were tried, and two may reach the system: the mail address and the app's own
  // path are not among them.
  await expect
    .poll(async () => (await system.look()).openedLinks)
    .toEqual(['https://example.com/one', 'https://example.com/two']);
  await expect(page).toHaveURL(/\/app$/);

  await page.evaluate(() => window.open('/app/tickets/t-1/print/m-1'));
  await pageAt('/app/tickets/t-1/print/m-1');
  // The second display has to be there before the presentation opens, which is then expected at x
  // 1920 in full screen.
  await system.addDisplay(1024, 768);
  // Whoever presents finds the TV, and their own screen stays on.
  const found = await page.evaluate(async () => {
    const { screens } = await (
      window as unknown as { getScreenDetails: () => Promise<{ screens: unknown[] }> }
    ).getScreenDetails();
    const lock = await navigator.wakeLock.request('screen');
    await lock.release();
    return screens.length;
  });
  expect(found).toBe(2);
  await page.evaluate(() => window.open('/present-window/p-1'));
  await pageAt('/present-window/p-1');
  expect((await system.look()).windows).toMatchObject([
    {},
    { bounds: { width: 900, height: 1000 } },
    { bounds: { x: 1920, y: 0 }, state: 'fullscreen' },
  ]);
});

test('the right-click menu prints what is selected, markup and all', async ({ startDesktop }) => {
  const { page: pageAt, system } = await startDesktop();
  const page = await pageAt('/app');
  const text = page.getByText('Team chat and your shared inbox.');
  await text.evaluate((element) => {
    // Set as text, `<b>` is three characters and no element. Printed as markup without escaping,
    // it would vanish from the text.
    element.textContent = 'if a <b> & c';
    getSelection()?.selectAllChildren(element);
  });
  // The first locator goes by the old text and would no longer find the element.
  await page.getByText('if a <b> & c').click({ button: 'right' });
  await expect.poll(async () => (await system.look()).contextMenu).toHaveLength(5);
  await system.press('context', 'Print selection');
  await expect.poll(async () => (await system.look()).printed).toMatchObject([{ text: 'if a <b> & c' }]);
  await expect.poll(async () => (await system.look()).windows).toHaveLength(1);
});
