/*
 * Follows people through their first steps: setting up an organization, confirming a sign-in from
 * another device, and giving themselves a picture. In the first two tests the name is random,
 * since the sign-in page has a button by that name and it must fit one person. The later two check
 * one page against another that stays open: tapping the number lets the waiting sign-in continue,
 * and a saved picture turns up beside a message without a reload.
 */
import { randomUUID } from 'node:crypto';
import sharp from 'sharp';
import { makeOrganization, makePerson, makeUser } from '#server/core/testing.ts';
import { makeConversation } from '#server/domains/chat/public/testing.ts';
import { expectAccessible } from './support/accessible.ts';
import { loseAnswers } from './support/lose-answers.ts';
import { expect, test } from './support/test.ts';

// The form is expected to propose this zone, which it can get from the browser.
test.use({ timezoneId: 'Europe/Paris' });

test('who is in no team sets up a vavado, also when the answer is lost, and is at work there', async ({
  page,
}) => {
  const name = `Lena ${randomUUID()}`;
  makeUser(name);
  await page.goto('/app');
  await page.getByRole('button', { name }).click();
  await expect(page.getByRole('heading', { name: 'Your team, in one place' })).toBeVisible();
  await expectAccessible(page);
  await page.getByRole('button', { name: 'Set up a new vavado' }).click();
  await expect(page.getByLabel('Time zone')).toHaveValue('Europe/Paris');
  // Nothing is clicked first: the field for the name has to have the focus already.
  await page.keyboard.type('Ledger Lane Accounting');
  await expectAccessible(page);
  await loseAnswers(page, '**/api/v1/organizations');
  await page.getByRole('button', { name: 'Start' }).click();
  await expect(page.getByRole('alert')).toContainText('Could not reach');
  // Answers must come through again before the second press, or that one would be lost as well.
  await page.unroute('**/api/v1/organizations');
  await page.getByRole('button', { name: 'Start' }).click();
  await expect(page.getByText('Nothing is waiting for you, Lena.')).toBeVisible();
  await page.getByRole('button', { name: 'Organization: Ledger Lane Accounting.' }).click();
  // One entry, though “Start” was pressed twice: the repeat must not leave a second organization
  // behind.
  await expect(page.getByRole('menuitem', { name: 'Ledger Lane Accounting' })).toHaveCount(1);
  await expect(page.getByRole('menuitem', { name: 'Ledger Lane Accounting' })).toContainText('Owner');
});

test('a sign-in elsewhere shows a number, and goes on once it is tapped where one is signed in', async ({
  page,
  browser,
  baseURL,
}) => {
  const name = `Ann ${randomUUID()}`;
  makePerson(makeOrganization(), name);
  await page.goto('/app/inbox');
  await page.getByRole('button', { name }).click();
  await expect(page.getByRole('heading', { name: 'Inbox', level: 1 })).toBeVisible();
  const box = page.getByRole('searchbox', { name: 'Search tickets' });
  // Puts the focus into the box, where it has to be again once the dialog is closed.
  await box.fill('boil');

  const elsewhere = await (await browser.newContext({ baseURL })).newPage();
  await elsewhere.goto('/app');
  await elsewhere.getByLabel('Confirm it on a device where I am signed in').first().check();
  await elsewhere.getByRole('button', { name }).click();
  await expect(elsewhere.getByRole('heading', { name: 'Confirm on your other device' })).toBeVisible();
  await expectAccessible(elsewhere);
  // Read off the waiting device, as a person would do it, and then tapped on the one that is
  // signed in.
  const number = (await elsewhere.locator('strong').textContent()) ?? '';

  const dialog = page.getByRole('dialog', { name: 'Is it you signing in?' });
  await expect(dialog).toBeVisible();
  // Whoever was typing presses nothing with it.
  await page.keyboard.press('Enter');
  await page.keyboard.press('Space');
  await expectAccessible(page);
  await dialog.getByRole('button', { name: number, exact: true }).click();
  await expect(dialog.getByText('Approved. The other sign-in continues.')).toBeVisible();
  await expect(elsewhere.getByRole('heading', { name: 'My work' })).toBeVisible();
  await dialog.getByRole('button', { name: 'Close' }).click();
  await expect(box).toBeFocused();
});

test('a photo becomes the picture that colleagues see beside one’s messages', async ({ team }) => {
  const [ann, ben] = [await team.join('Ann'), await team.join('Ben')];
  const tea = makeConversation([ann, ben], { name: 'tea' });
  await ann.api.post(`/api/v1/chat/conversations/${tea}/messages`, {
    data: { text: 'Tea is ready', clientKey: randomUUID() },
  });
  await ben.page.goto(`/app/chat/${tea}`);
  await expect(ben.page.getByText('Tea is ready').last()).toBeVisible();
  // A locator is looked up anew at each check, so the same one counts 0 pictures now and finds one
  // after Ann has saved hers. The message is awaited before, so that the 0 does not come from a
  // page still empty.
  const pictures = ben.page.locator(`img[src*="/pictures/${ann.membershipId}"]`);
  await expect(pictures).toHaveCount(0);

  const { page } = ann;
  await page.goto('/app/inbox');
  await page.getByRole('button', { name: 'Your account' }).click();
  await page.getByRole('menuitem', { name: 'Profile…' }).click();
  // Drawn in memory: 4000 × 3000 is 12 million pixels, so a photo as large as a camera makes has
  // to get through.
  const photo = sharp({ create: { width: 4000, height: 3000, channels: 3, background: 'teal' } });
  await page
    .locator('input[type="file"]')
    .setInputFiles({ name: 'me.jpg', mimeType: 'image/jpeg', buffer: await photo.jpeg().toBuffer() });
  await page.getByRole('button', { name: 'Save picture' }).click();
  await expect(page.getByText('Profile picture saved')).toBeVisible();
  await expectAccessible(page);
  await expect(pictures.first()).toBeVisible();
});
