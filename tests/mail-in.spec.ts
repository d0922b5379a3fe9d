/*
 * Tests how mail shows up in the app: a message that arrives while the inbox is open, and a
 * mailbox that has stopped working. Both make their mailbox directly on the server's side and then
 * look at the page as a member of the team sees it. The first sends its e-mail through the API,
 * the second writes the failure into the database.
 */
import { sql, update, write } from '#server/core/database.ts';
import { makeMailbox } from '#server/domains/mail/public/testing.ts';
import { expectAccessible } from './support/accessible.ts';
import { expect, test } from './support/test.ts';

test('an e-mail that comes in is there without a reload, and its sender learns nothing of it', async ({
  team,
}) => {
  const { page, api, organizationId } = await team.join('Ann', 'owner');
  const mailboxId = makeMailbox(organizationId);
  const elsewhere: string[] = [];
  await page.goto('/app/inbox');
  await expect(page.getByRole('heading', { level: 1 })).toBeVisible();
  // Collects whatever the page asks of the host that the picture in the e-mail points to. The
  // listener is there before the e-mail is, so no request of that kind can slip by.
  page.on('request', (request) => {
    if (new URL(request.url()).hostname === 'shop.example') elsewhere.push(request.url());
  });

  // The picture would tell its sender that the e-mail was opened, and the script would change the
  // page's title if it ran.
  const email = {
    fromEmail: 'helen@mail.example',
    fromName: 'Helen Ashworth',
    subject: 'No hot water',
    text: '',
    html: '<p>Could someone come today?</p><img src="https://shop.example/seen"><script>document.title = "x"</script>',
  };
  const answer = await api.post(`/api/v1/mailboxes/${mailboxId}/dev-email`, { data: email });
  expect(answer.status()).toBe(204);
  await page.getByRole('button', { name: 'Show the 1 not given to anyone' }).click();
  await page.getByRole('link', { name: /No hot water/ }).click();
  await expect(page.locator('#main').getByText('Could someone come today?')).toBeVisible();
  await expect(page.getByText(/^Pictures from the internet are hidden/)).toBeVisible();
  await expectAccessible(page);
  // Checked last, when the e-mail has been opened and shown; an empty list before that would prove
  // nothing.
  expect(elsewhere).toEqual([]);
});

test('the mailboxes page tells which mailbox does not work, and why', async ({ team }) => {
  const { page, organizationId } = await team.join('Ben', 'read_only');
  await page.goto('/app/mailboxes');
  await expect(page.getByText('No mailboxes yet')).toBeVisible();
  await expect(page.getByText('Owners and Administrators add and change mailboxes.')).toBeVisible();
  const id = makeMailbox(organizationId, undefined, { address: 'service@test.example' });
  // Sets the state that a refused sign-in leaves, without a mail server. The page is loaded again
  // to read it, and must turn the code auth_failed into a sentence people understand.
  write(() => update('mailboxes', { status: 'failing', lastError: 'auth_failed' }, sql`id = ${id}`));
  await page.reload();
  const mailbox = page.getByRole('article').filter({ hasText: 'service@test.example' });
  await expect(mailbox).toContainText('Not working');
  await expect(mailbox).toContainText('The mail server refused the user name or password.');
  await expectAccessible(page);
});
