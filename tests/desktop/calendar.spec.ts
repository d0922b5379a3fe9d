/** A calendar is connected from the desktop app, while nobody is signed in in the browser that asks for the consent. */
import { randomUUID } from 'node:crypto';
import { makeOrganization, makePerson } from '#server/core/testing.ts';
import { expect, test } from './support/desktop.ts';
import { signInInBrowser, startSigningIn } from './support/signing-in.ts';

test('what a person allows in their browser comes back to the app', async ({
  startDesktop,
  browser,
  context,
}) => {
  const ann = makePerson(makeOrganization(), `Ann ${randomUUID()}`);
  const desktop = await startDesktop();
  const page = await desktop.page('/app');
  // Read from the inside out: the app begins the sign-in, the browser completes it as Ann, and a
  // second start hands the result to the running app.
  await desktop.startAgain(await signInInBrowser(context, await startSigningIn(desktop, page), ann));
  await page.getByRole('link', { name: 'Apps and API' }).click();
  await page.getByRole('button', { name: 'Connect Google Calendar' }).click();
  await expect(page.getByText('Finish connecting in your browser.')).toBeVisible();
  // The last link that the app had the system open, or an empty string before there is one, so
  // that it can be polled.
  const opened = async () => (await desktop.system.look()).openedLinks.at(-1) ?? '';
  await expect.poll(opened).toContain('/google/consent');

  // `browser.newPage` brings a context of its own, without the cookies of the one in which Ann
  // signed in.
  const stranger = await browser.newPage();
  await stranger.goto(await opened());
  await stranger.getByLabel('Email address').fill('desk@cal.example');
  await stranger.getByRole('button', { name: 'Allow' }).click();
  await expect(stranger.getByText('The calendar is being connected')).toBeVisible();
  const link = stranger.getByRole('link', { name: 'Open Halvo Varno' });
  // The link leads out of the browser into the app, so its address is read and handed over by a
  // second start instead of being clicked.
  await desktop.startAgain((await link.getAttribute('href')) ?? '');
  await expect(page.getByText('desk@cal.example')).toBeVisible();
  await stranger.close();
});
