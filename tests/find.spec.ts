/*
 * Drives the quick search dialog and the search page with the keyboard, as a member and as a
 * guest. Conversations and tickets are made directly through the server's helpers before the page
 * opens, then found by typing. Choosing a row leads to a conversation, a person or the ticket
 * search, whose address keeps the query so that going back restores it.
 */
import { makeConversation } from '#server/domains/chat/public/testing.ts';
import { makeTicket } from '#server/domains/tickets/public/testing.ts';
import { expectAccessible } from './support/accessible.ts';
import { expect, test } from './support/test.ts';

test('a few letters lead to a conversation, a colleague or a ticket, and back through the searches', async ({
  team,
}) => {
  const [ann, ben] = [await team.join('Ann'), await team.join('Ben')];
  const general = makeConversation([ann, ben], { name: 'general' });
  makeTicket(ann.organizationId, { subject: 'No hot water' });
  // Both tickets must match #1: the first by its number, this one by its subject.
  makeTicket(ann.organizationId, { subject: 'As in #1' });
  const { page } = ann;
  // What is typed before the dialog is there is meant for it.
  await page.route('**/jump-dialog-*.js', async (route) => {
    // The delay leaves time to type gen before the dialog's script has arrived; these letters must
    // not get lost.
    await new Promise((resolve) => setTimeout(resolve, 1500));
    await route.continue();
  });
  await page.goto('/app/inbox');
  await expect(page.getByRole('link', { name: 'general' }).first()).toBeVisible();
  const rows = page.getByRole('option');

  await page.keyboard.press('Control+K');
  await page.keyboard.type('gen');
  await expect(rows.first()).toHaveText(/#general/);
  await expect(page.getByRole('combobox')).toHaveValue('gen');
  await expectAccessible(page);
  // Once more asks for the same.
  await page.keyboard.press('Control+K');
  await expect(page.getByRole('combobox')).toHaveValue('gen');
  // Rows that come to lie under a resting pointer stay as they are.
  await rows.last().hover();
  // The pointer now rests on a row. The new result must still select the first one, or Enter would
  // open whatever lies under the pointer.
  await page.getByRole('combobox').fill('ge');
  await expect(rows.first()).toHaveAttribute('aria-selected', 'true');
  await page.keyboard.press('Enter');
  await expect(page).toHaveURL(`/app/chat/${general}`);

  await page.keyboard.press('Control+K');
  await page.keyboard.type('ben');
  await expect(rows.first()).toContainText('Person');
  await page.keyboard.press('Enter');
  await expect(page.getByRole('heading', { name: 'Ben', level: 1 })).toBeVisible();

  await page.keyboard.press('Control+K');
  await page.keyboard.type('#1');
  await expect(rows.first()).toContainText('Ticket #1');
  await page.keyboard.press('Enter');
  const found = page.getByRole('list', { name: 'Tickets' }).getByRole('link');
  await expect(found).toHaveCount(2);
  await expect(found.first()).toContainText('No hot water');
  await expectAccessible(page);

  const box = page.getByRole('searchbox', { name: 'Search' });
  await expect(box).toBeFocused();
  await box.fill('  nowhere to be found ');
  // %23 is the coded # of the last search: typing alone leaves the address as it is, until Enter
  // is pressed.
  await expect(page).toHaveURL('/app/search?q=%231');
  await box.press('Enter');
  await expect(page.getByRole('heading', { name: 'Nothing found' })).toBeVisible();
  await expect(page).toHaveURL('/app/search?q=nowhere+to+be+found');
  await page.goBack();
  await expect(box).toHaveValue('#1');
  await expect(found).toHaveCount(2);
});

test('a guest is offered nothing that is closed to them', async ({ team }) => {
  const [ann, gus] = [await team.join('Ann'), await team.join('Gus', 'guest')];
  makeConversation([ann, gus], { name: 'general' });
  const { page } = gus;
  await page.goto('/app');
  await expect(page.getByRole('link', { name: 'general' }).first()).toBeVisible();
  await page.keyboard.press('Control+K');
  // A list of patterns must match the options one for one and in order, so an extra entry fails
  // the test.
  await expect(page.getByRole('option')).toHaveText([/#general/, /Notifications/, /Appearance/]);
});
