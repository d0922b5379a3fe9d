/** Colleagues see a window that somebody shows from the desktop app. */
import { randomUUID } from 'node:crypto';
import { makePerson } from '#server/core/testing.ts';
import { makeConversation } from '#server/domains/chat/public/testing.ts';
import { withDevices } from '../support/calls/devices.ts';
import { expect, test } from './support/desktop.ts';
import { signInInBrowser, startSigningIn } from './support/signing-in.ts';

test.use(withDevices);

test('whoever shares a window chooses it first, and everybody in the call sees it', async ({
  startDesktop,
  context: browser,
  team,
}) => {
  const ben = await team.join('Ben');
  const ann = makePerson(ben.organizationId, `Ann ${randomUUID()}`, 'owner');
  makeConversation([ann, ben], { kind: 'direct' });
  await ben.page.goto('/app');

  const desktop = await startDesktop({ keyring: true });
  const page = await desktop.page('/app');
  // The calls run from the inside out: pressing the button in the app yields an address, the
  // browser turns it into a link for Ann, and a second start hands that link to the app that is
  // already running.
  await desktop.startAgain(await signInInBrowser(browser, await startSigningIn(desktop, page), ann));
  await page.getByLabel('Sidebar').getByRole('link', { name: 'Ben' }).first().click();
  await page.getByRole('button', { name: 'Start a call' }).click();
  await ben.page.getByRole('button', { name: 'Accept' }).click();
  await page.getByRole('button', { name: 'Share screen' }).click();
  const picker = page.getByRole('dialog', { name: 'Choose what to share' });
  // Nothing is chosen yet, so the button must refuse; choosing a window on the next line is what
  // frees it.
  await expect(picker.getByRole('button', { name: 'Share' })).toBeDisabled();
  await picker.getByRole('button', { name: 'Halvo Varno' }).click();
  await picker.getByRole('button', { name: 'Share' }).click();
  await expect(page.getByText("You're presenting")).toBeVisible();
  await expect(ben.page.getByText(`${ann.name} is presenting`)).toBeVisible();
  // An absence can be true too early. It is looked for after the presenting text has appeared, so
  // Ben's page has already heard of the share by then.
  await expect(ben.page.getByText('Ready to present')).toHaveCount(0);

  await page.getByText('Stop presenting').click();
  // The text was visible before, so a count of zero means that it was taken away.
  await expect(ben.page.getByText(`${ann.name} is presenting`)).toHaveCount(0);
});
