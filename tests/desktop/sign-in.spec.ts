/** Signing in to the desktop app through the person's own browser, from the first start to a revoked session. */
import { randomUUID } from 'node:crypto';
import { existsSync, statSync } from 'node:fs';
import { join } from 'node:path';
import { all, run, sql, write } from '#server/core/database.ts';
import { makeOrganization, makePerson, type TestPerson } from '#server/core/testing.ts';
import type { DesktopBridge } from '#shared/desktop-bridge.ts';
import { expect, test } from './support/desktop.ts';
import { signInButton, signInInBrowser, startSigningIn, waitingText } from './support/signing-in.ts';

declare const varnoDesktop: DesktopBridge;

/**
 * The random part keeps the names apart when `signInInBrowser` looks for a person's button by
 * name.
 */
const makeAnn = () => makePerson(makeOrganization(), `Ann ${randomUUID()}`, 'owner');

/** One that the test made for them, and the app's. */
const sessionsOf = ({ userId }: TestPerson) => all(sql`select id from sessions where userId = ${userId}`);

test('a person signs in through their browser, and stays signed in until the server ends it', async ({
  startDesktop,
  context: browser,
}) => {
  const ann = makeAnn();
  const desktop = await startDesktop({ keyring: true });
  const page = await desktop.page('/app');
  await expect(page.getByRole('heading', { name: 'Welcome to Halvo Varno' })).toBeVisible();

  const link = await signInInBrowser(browser, await startSigningIn(desktop, page), ann);
  await desktop.startAgain(link);
  await expect(page.locator('#main')).toBeVisible();

  expect(await page.evaluate(() => varnoDesktop.about())).toMatchObject({ keepsSession: true });
  const file = join(desktop.userData, 'session.bin');
  // The mask drops the bits for the file type: 0o100600 becomes 0o600, which lets the owner read
  // and write and nobody else.
  expect(statSync(file).mode & 0o777).toBe(0o600);
  expect(sessionsOf(ann)).toHaveLength(2);
  // What a script in the page can read must hold no run of 43 letters, digits, underscores or
  // hyphens. A cookie marked HttpOnly would not show up in `document.cookie`.
  expect(await page.evaluate(() => document.cookie + JSON.stringify(localStorage))).not.toMatch(/[\w-]{43}/);

  // The browser still shows its page, whose button opens the same link.
  await desktop.startAgain(link);
  await expect(page.locator('#main')).toBeVisible();
  expect(sessionsOf(ann)).toHaveLength(2);

  // The rows go behind the app's back, so it still takes itself for signed in. The request that
  // follows is what lets it find out.
  write(() => run(sql`delete from sessions where userId = ${ann.userId}`));
  await page.evaluate(() => fetch('/api/v1/me'));
  await expect(signInButton(page)).toBeVisible();
  // Read once, without polling: the file has to be gone by the time the button is back.
  expect(existsSync(file)).toBe(false);
});

test('who breaks off can begin anew, and the old way in is closed', async ({
  startDesktop,
  context: browser,
  server,
}) => {
  const ann = makeAnn();
  const desktop = await startDesktop();
  const page = await desktop.page('/app');
  // The link is fetched but not yet handed over, so that the attempt can be broken off in between.
  const oldLink = await signInInBrowser(browser, await startSigningIn(desktop, page), ann);
  await page.getByRole('button', { name: 'Cancel' }).click();
  await expect(signInButton(page)).toBeVisible();
  await expect(page.getByRole('alert')).toHaveCount(0);
  await desktop.startAgain(oldLink);
  await expect(signInButton(page)).toBeVisible();

  // A second attempt now waits, with an address of its own. The old link must neither complete it
  // nor end it.
  const address = await startSigningIn(desktop, page);
  await desktop.startAgain(oldLink);
  await expect(waitingText(page)).toBeVisible();
  // The page then no longer knows that it waits.
  await page.reload();
  await expect(signInButton(page)).toBeVisible();
  // The reload cost the page its waiting text but not the attempt: the address from before it
  // still leads to a link that signs the person in.
  await desktop.startAgain(await signInInBrowser(browser, address, ann));
  await expect(page.locator('#main')).toBeVisible();

  const account = page.getByRole('button', { name: 'Your account' });
  await account.click();
  await page.getByRole('menuitem', { name: 'Your Halvo Account' }).click();
  await expect
    .poll(async () => (await desktop.system.look()).openedLinks.at(-1))
    .toBe(`${server.address}/halvo-account`);
  await account.click();
  await page.getByRole('menuitem', { name: 'Sign out' }).click();
  await expect(signInButton(page)).toBeVisible();
  expect(sessionsOf(ann)).toHaveLength(1);
});

test('a computer without a browser is told as such', async ({ startDesktop }) => {
  const desktop = await startDesktop();
  const page = await desktop.page('/app');
  // Links are refused before the click. `startSigningIn` is no help here, since it expects the
  // address to be opened.
  await desktop.system.refuseLinks();
  await signInButton(page).click();
  await expect(page.getByRole('alert')).toHaveText('Your browser could not be opened.');
});
