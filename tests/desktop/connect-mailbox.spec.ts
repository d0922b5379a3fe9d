/** Connecting a mailbox from the desktop app: its owner allows it in the browser. */
import { makeOrganization, makePerson } from '#server/core/testing.ts';
import { expect, test } from './support/desktop.ts';
import { signInInBrowser, startSigningIn } from './support/signing-in.ts';

test('a mailbox is connected through the browser, and whoever breaks off can begin anew', async ({
  startDesktop,
  context: browser,
}) => {
  const ann = makePerson(makeOrganization(), 'Ann of the desktop', 'owner');
  const desktop = await startDesktop();
  const page = await desktop.page('/app');
  // The sign-in goes from the app to the browser and back. The second start only delivers the
  // link; `page` stays the same window.
  await desktop.startAgain(await signInInBrowser(browser, await startSigningIn(desktop, page), ann));
  await page.getByRole('link', { name: 'Mailboxes' }).click();
  await page.getByRole('button', { name: 'Add a mailbox' }).first().click();
  const connect = page.getByRole('button', { name: 'Connect Google' });
  const waiting = page.getByText('Finish connecting in your browser.');
  await connect.click();
  // The Cancel button is looked for inside the waiting notice, so no other Cancel on the page can
  // be meant.
  await waiting.getByRole('button', { name: 'Cancel' }).click();
  await expect(waiting).toBeHidden();

  // The broken-off try may have opened a link as well. The count is taken before the second click
  // and one more is waited for; otherwise `at(-1)` below could still give the abandoned consent.
  const { openedLinks } = await desktop.system.look();
  await connect.click();
  await expect
    .poll(async () => (await desktop.system.look()).openedLinks.length)
    .toBe(openedLinks.length + 1);
  // This tab shares the context in which Ann signed in.
  const tab = await browser.newPage();
  await tab.goto((await desktop.system.look()).openedLinks.at(-1) ?? '');
  await tab.getByLabel('Email address').fill('ann@office.example');
  await tab.getByRole('button', { name: 'Allow' }).click();
  const link = await tab.getByRole('link', { name: 'Open Halvo Varno' }).getAttribute('href');
  await desktop.startAgain(link ?? '');
  await expect(
    page.getByText('Mailbox connected. Halvo Varno checks it for new email about every minute.'),
  ).toBeVisible();
  await expect(page.getByRole('article', { name: 'ann' })).toContainText('Connected with Google');
});
