/** The desktop app's pages are not the server's, from which the preview of the website's chat comes. */
import { randomUUID } from 'node:crypto';
import { makeOrganization, makePerson } from '#server/core/testing.ts';
import { expect, test } from './support/desktop.ts';
import { signInInBrowser, startSigningIn } from './support/signing-in.ts';

test('the preview of the website’s chat shows in the desktop app, too', async ({ startDesktop, context }) => {
  const ann = makePerson(makeOrganization(), `Ann ${randomUUID()}`, 'owner');
  const desktop = await startDesktop();
  const page = await desktop.page('/app');
  // The app starts the sign-in, the browser finishes it as Ann, and a second start brings the
  // result back to this page.
  await desktop.startAgain(await signInInBrowser(context, await startSigningIn(desktop, page), ann));
  await page.getByRole('link', { name: 'Live chat' }).click();
  await page.getByRole('textbox', { name: 'Greeting' }).fill('Good day!');
  // Nothing is saved before this check, so typing alone has to change the preview. Finding the
  // text inside the frame also shows that the frame was loaded.
  await expect(page.frameLocator('iframe[title="Preview"]').getByText('Good day!')).toBeVisible();
});
