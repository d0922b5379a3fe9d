/** What the system shows of the app, and the main window through its days. */
import { randomUUID } from 'node:crypto';
import { readFileSync } from 'node:fs';
import { join } from 'node:path';
import { makeOrganization, makePerson } from '#server/core/testing.ts';
import type { DesktopBridge } from '#shared/desktop-bridge.ts';
import { expect, test } from './support/desktop.ts';
import { signInInBrowser, startSigningIn } from './support/signing-in.ts';

declare const varnoDesktop: DesktopBridge;

test('news reach the person around a hidden window, in the language of their system', async ({
  startDesktop,
  context: browser,
}) => {
  const ann = makePerson(makeOrganization(), `Ann ${randomUUID()}`, 'owner');
  // Swedish comes first in the list, yet German is expected below: the first entry is passed over,
  // and `de_AT` counts as German.
  const desktop = await startDesktop({ env: { LANGUAGE: 'sv:de_AT' } });
  const { system } = desktop;
  const page = await desktop.page('/app');
  // Listening starts before the sign-in, because a response that came earlier would be missed and
  // the wait would run out.
  const counted = page.waitForResponse(/push\/badge/);
  await desktop.startAgain(await signInInBrowser(browser, await startSigningIn(desktop, page), ann));
  await expect(page.locator('#main')).toBeVisible();
  // The page shows its own number of news as soon as it knows it.
  await counted;
  await expect.poll(async () => (await system.look()).windows[0]?.visible).toBe(true);
  await system.useWindow(1, 'close');
  expect(await system.look()).toMatchObject({
    windows: [{ visible: false }],
    tray: {
      toolTip: 'Halvo Varno',
      menu: [{ label: 'Halvo Varno öffnen' }, '-', { label: 'Halvo Varno beenden' }],
    },
  });

  // The tooltip follows the new choice without a restart, with the number from the notice: 5 gives
  // `nieprzeczytane: 5`.
  await system.chooseLanguages(['pl']);
  await page.evaluate(() => varnoDesktop.notify({ title: 'Zadanie', url: '/app/tickets/42', badge: 5 }));
  await expect.poll(async () => (await system.look()).notifications).toMatchObject([{ title: 'Zadanie' }]);
  expect(await system.look()).toMatchObject({
    badge: 5,
    tray: { toolTip: 'Halvo Varno (nieprzeczytane: 5)' },
  });
  // A click both opens the address given to `notify` and brings the hidden window to the front.
  await system.clickNotification('Zadanie');
  await expect(page).toHaveURL(/\/app\/tickets\/42$/);
  expect(await system.look()).toMatchObject({ windows: [{ visible: true, focused: true }] });

  // The menu entry still answers to its German name, although the tooltip has turned Polish.
  await system.press('tray', 'Halvo Varno beenden');
  expect(await desktop.ended).toBe(0);
});

test('whoever saves a file is told when it breaks off', async ({ startDesktop, context: browser }) => {
  const ann = makePerson(makeOrganization(), `Ann ${randomUUID()}`, 'owner');
  const desktop = await startDesktop({ keyring: true });
  const page = await desktop.page('/app');
  await desktop.startAgain(await signInInBrowser(browser, await startSigningIn(desktop, page), ann));
  await expect(page.locator('#main')).toBeVisible();
  // The link is never added to the document; its `download` attribute makes the click save the
  // address instead of opening it.
  const save = (href: string, download: string) =>
    page.evaluate((link) => Object.assign(document.createElement('a'), link).click(), { href, download });
  await save('/api/health', 'health.json');
  await expect.poll(async () => (await desktop.system.look()).downloads).toMatchObject([{ finished: true }]);
  await save(`/api/v1/files/${randomUUID()}`, 'gone.pdf');
  await expect(page.getByText('“gone.pdf” could not be downloaded. Try again.')).toBeVisible();
  // The pattern leaves out the file name, so a message about `health.json` would be counted too.
  await expect(page.getByText(/could not be downloaded/)).toHaveCount(1);
});

test('a page that crashes opens again, away from what crashed it', async ({ startDesktop }) => {
  const { system, page } = await startDesktop();
  const first = await page('/app');
  // The address changes without a page being loaded. Waiting until the system sees it makes sure
  // that the crash happens away from `/app`.
  await first.evaluate(() => history.pushState(null, '', '/app/tickets/42'));
  const address = async () => (await system.look()).windows[0]?.url;
  await expect.poll(address).toBe('app://varno/app/tickets/42');
  const session = await first.context().newCDPSession(first);
  // Neither awaited nor allowed to fail the test: the page that should answer is the one that goes
  // down.
  session.send('Page.crash').catch(() => {});
  await expect.poll(address).toBe('app://varno/app');
});

test('the window comes back as it was, and at login only when it is wanted', async ({ startDesktop }) => {
  const first = await startDesktop({ platform: 'win32' });
  const page = await first.page('/app');
  await expect.poll(async () => (await first.system.look()).windows[0]?.visible).toBe(true);
  await first.system.press('tray', 'Open at Login');
  expect(await first.system.look()).toMatchObject({
    loginItem: { openAtLogin: true },
    tray: { menu: expect.arrayContaining([{ label: 'Open at Login', checked: true }]) },
  });
  const bounds = { x: 200, y: 100, width: 900, height: 700 };
  // Moved first, then maximized: the file must keep the bounds from before beside `maximized:
  // true`, or there would be nothing to go back to.
  await first.system.moveWindow(1, bounds);
  await first.system.useWindow(1, 'maximize');
  const saved = () => JSON.parse(readFileSync(join(first.userData, 'window.json'), 'utf8')) as unknown;
  // `toPass` repeats the reading as well, so a file that is not there yet or half written is tried
  // again.
  await expect(() => expect(saved()).toEqual({ ...bounds, maximized: true })).toPass();
  // The page may be gone before it has told that the keys were pressed.
  page.keyboard.press('Control+Q').catch(() => {});
  expect(await first.ended).toBe(0);

  // `start` spreads `env` last, so the second app gets the first one's folder in place of its own.
  // The folder outlives the first app, as it is removed after the test.
  const {
    system,
    ended,
    page: pageAt,
  } = await startDesktop({
    args: ['--hidden'],
    platform: 'win32',
    env: { VARNO_DESKTOP_USER_DATA: first.userData },
  });
  await expect((await pageAt('/app')).getByRole('heading')).toBeVisible();
  // Still hidden, the window has its plain bounds; it is maximized when it is shown.
  expect(await system.look()).toMatchObject({ windows: [{ visible: false, bounds, state: 'normal' }] });
  await system.clickTray();
  await expect.poll(async () => (await system.look()).windows[0]?.state).toBe('maximized');
  await system.useWindow(1, 'unmaximize');
  expect(await system.look()).toMatchObject({ windows: [{ visible: true, bounds }] });
  await system.press('tray', 'Quit Halvo Varno');
  await ended;
});

test('who quits while files are being sent is asked, and can stay', async ({ startDesktop }) => {
  const { page: pageAt, system, ended } = await startDesktop();
  const page = await pageAt('/app');
  // Otherwise the test's own browser would answer.
  page.on('dialog', () => {});
  await page.evaluate(() => addEventListener('beforeunload', (event) => event.preventDefault()));
  // Chromium asks about leaving a page that somebody has interacted with, so without this click
  // the listener would have no effect.
  await page.getByRole('heading').click();
  const window = async () => (await system.look()).windows;

  // Hidden before the quit, the window has to come back by itself for the question to be seen.
  await system.useWindow(1, 'close');
  await system.press('tray', 'Quit Halvo Varno');
  await expect.poll(window).toMatchObject([{ visible: true }]);
  // The quit was called off, so closing must hide the window again and not end the app.
  await system.useWindow(1, 'close');
  expect(await window(), 'it goes on in the tray as before').toMatchObject([{ visible: false }]);

  await system.answerDialogs('Leave Anyway');
  await system.press('tray', 'Quit Halvo Varno');
  expect(await ended).toBe(0);
});
