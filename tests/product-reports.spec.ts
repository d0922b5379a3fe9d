/** A problem that somebody reports in another of the maker's apps, and the answer that they read there. */
import { insert, write } from '#server/core/database.ts';
import { SESSION_COOKIE } from '#server/core/routes.ts';
import { makePerson } from '#server/core/testing.ts';
import { expectAccessible } from './support/accessible.ts';
import { expect, test } from './support/test.ts';

/**
 * The same id goes into the server's settings and into the organization made in the test. They
 * have to agree for the report to reach Ben's inbox.
 */
const SUPPORT = '5a110000-0000-4000-8000-0000000000fe';
test.use({ serverSettings: { VARNO_SUPPORT_ORGANIZATION: SUPPORT } });

// Two browsers' worth of state: the ready-made page plays the customer in the other app, and a
// second context holds the signed-in member of staff.
test('a problem reported in Quillmoor is a ticket, and its answer arrives there', async ({
  page: quillmoor,
  browser,
  server: { address },
}) => {
  // The organization has to be there before a person is made in it.
  write(() =>
    insert('organizations', { id: SUPPORT, name: 'Halvo Support', createdAt: new Date().toISOString() }),
  );
  const { token } = makePerson(SUPPORT, 'Ben Marsh', 'staff');
  // A context of its own keeps Ben's session cookie away from the customer's page. It needs the
  // base address given by hand for the short paths below to work.
  const context = await browser.newContext({ baseURL: address });
  // The cookie takes the place of signing in through a form, and must be set before the first page
  // is opened.
  await context.addCookies([{ name: SESSION_COOKIE, value: token, url: address }]);
  const page = await context.newPage();

  await quillmoor.goto('/halvo-apps/quillmoor');
  await quillmoor.getByLabel('What went wrong?').fill('My trips are gone');
  await quillmoor.getByRole('button', { name: 'Send' }).click();
  await expect(quillmoor.getByText('Robin Vale: My trips are gone')).toBeVisible();

  await page.goto('/app/inbox?view=all&who=all');
  await page.getByRole('link', { name: /My trips are gone/ }).click();
  await expect(page.getByText('From the Quillmoor app', { exact: true })).toBeVisible();
  await expectAccessible(page);
  await expect(page.getByText('Reply to Robin Vale in the Quillmoor app')).toBeVisible();
  await page.getByPlaceholder('Write a message.').fill('They are back now.');
  await page.getByRole('button', { name: 'Send', exact: true }).click();
  await expect(page.getByText('They are back now.')).toBeVisible();
  // The customer's page is loaded again on each try until the answer is there. The short timeout
  // inside makes a try that came too early give way quickly to the next reload.
  await expect(async () => {
    await quillmoor.reload();
    await expect(quillmoor.getByText('Ben: They are back now.')).toBeVisible({ timeout: 500 });
  }).toPass();
  await quillmoor.getByLabel('Write back').fill('Thank you!');
  await quillmoor.getByRole('button', { name: 'Write back' }).click();
  // Ben's page is not reloaded, so the customer's words have to come to the open ticket by
  // themselves.
  await expect(page.getByText('Thank you!')).toBeVisible();
  // A context made by hand from the browser is also closed by hand.
  await context.close();
});
