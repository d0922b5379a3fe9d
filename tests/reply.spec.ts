/** Answering a customer: nothing typed is lost, and nothing goes twice. */
import type { Page } from '@playwright/test';
import { makeMailbox } from '#server/domains/mail/public/testing.ts';
import { makeTicket } from '#server/domains/tickets/public/testing.ts';
import type { Ticket } from '#shared/records/tickets.ts';
import { expectAccessible } from './support/accessible.ts';
import { loseAnswers } from './support/lose-answers.ts';
import { type Colleague, expect, test } from './support/test.ts';

/**
 * Locators look the element up afresh at each use, so these helpers keep working across navigation
 * and reloads, and the tests with two windows can pass either page.
 */
const email = (page: Page) => page.getByRole('textbox', { name: 'Your email' });
/**
 * The whole name must match: without exact, Playwright takes part of a name in any letter case,
 * and strict mode then fails on two hits.
 */
const button = (page: Page, name: string) => page.getByRole('button', { name, exact: true });
/**
 * The address in the name comes from the ticket's customer, so a ticket made with another customer
 * would not be found here.
 */
const composer = (page: Page) => page.getByRole('form', { name: 'Email to helen@mail.example' });
const draft = (page: Page) => page.getByRole('form', { name: 'Reply draft' });

/**
 * The wait for the file chooser starts before the click, because the event could otherwise pass
 * unheard. The file's content is its own name, and the Rename button shows that the composer has
 * taken it, so callers may go straight on to sending or leaving.
 */
async function attach(page: Page, name: string): Promise<void> {
  const chooser = page.waitForEvent('filechooser');
  await composer(page).getByRole('button', { name: 'Attach files' }).click();
  await (await chooser).setFiles({ name, mimeType: 'text/plain', buffer: Buffer.from(name) });
  await expect(button(page, `Rename ${name}`)).toBeVisible();
}

/**
 * Asks the server directly with the colleague's own session, so the result does not depend on what
 * the page shows or has blocked. The cast checks nothing at run time.
 */
const ticketOf = async ({ api }: Colleague, id: string) =>
  (await (await api.get(`/api/v1/tickets/${id}`)).json()) as Ticket;

test('the box opens in view with its buttons, and stays where it is while a colleague answers', async ({
  team,
}) => {
  const [ann, ben] = [await team.join('Ann'), await team.join('Ben')];
  const { page } = ann;
  const mailboxId = makeMailbox(ann.organizationId);
  // Sixty lines make the customer's message tall, so the box has to be brought into view for the
  // next checks to pass.
  const id = makeTicket(ann.organizationId, { mailboxId }, { text: 'It drips.\n'.repeat(60) });
  await page.goto(`/app/tickets/${id}`);
  await button(page, 'Reply to Helen Ashworth by email').click();
  await expect(button(page, 'Send email')).toBeInViewport({ ratio: 1 });
  // Nothing clicks into the box first: the keys go to whatever has focus, so this also demands
  // that opening the box focuses it.
  await page.keyboard.type('We come at ten.');
  // The position is measured from the viewport, so both a scroll and a shift in layout would show
  // in it.
  const top = async () => (await email(page).boundingBox())?.y ?? 0;
  const before = await top();
  await ben.api.post(`/api/v1/tickets/${id}/messages`, { data: { kind: 'reply', text: 'Hello Helen' } });
  // Ben's answer has to be on the page before the second measurement; otherwise it would compare
  // the box with itself before anything had changed.
  await expect(page.getByText('Written by Ben')).toBeAttached();
  // Less than two pixels either way is let through: a move from 400 to 401.5 passes, one to 402
  // fails.
  expect(Math.abs((await top()) - before)).toBeLessThan(2);
  // Twelve new lines make the text longer, and the send button must still be in view in full.
  for (let line = 0; line < 12; line += 1) await page.keyboard.press('Enter');
  await expect(button(page, 'Send email')).toBeInViewport({ ratio: 1 });

  await button(page, 'Send email').click();
  // Ben has answered in the meantime, so the first press does not send yet; this second one
  // confirms it.
  await button(page, 'Send mine too').click();
  // Ben's reply can wait in a region of the same name, so Ann's is picked out by its words.
  const own = page
    .getByRole('region', { name: 'Reply waiting to be sent' })
    .filter({ hasText: 'We come at ten.' });
  await own.getByRole('button', { name: 'Undo' }).click();
  await expect(page.getByRole('status').getByText('Your email is back in the reply box.')).toBeVisible();
  // The reply was taken back in its region, so the notice must not go on offering the same Undo.
  await expect(page.getByRole('status').getByRole('button', { name: 'Undo' })).toBeHidden();
  await button(page, 'Save draft').click();
  await expect(button(page, 'Change')).toBeFocused();
  await expect(button(page, 'Change')).toBeInViewport({ ratio: 1 });
  // From here on it goes by keyboard: Change must put focus back into the box for the typed words
  // to land there, and saving must hand focus back to Change.
  await button(page, 'Change').press('Enter');
  await page.keyboard.type(' Or at nine.');
  await button(page, 'Save draft').press('Enter');
  await expect(button(page, 'Change')).toBeFocused();
});

test('a reply outlives its page and a colleague’s draft, and goes once though its answer was lost', async ({
  team,
}) => {
  const [ann, ben] = [await team.join('Ann'), await team.join('Ben')];
  const { page } = ann;
  const mailboxId = makeMailbox(ann.organizationId);
  const id = makeTicket(ann.organizationId, { mailboxId });
  await page.goto(`/app/tickets/${id}`);
  await button(page, 'Reply to Helen Ashworth by email').click();
  await expect(email(page)).toBeFocused();
  await page.keyboard.type('We come at ten.');
  // The comma closes the address, which turns it into an entry of its own; the Remove button
  // looked for after the return is that entry's.
  await page.getByRole('textbox', { name: 'Cc' }).fill('mia@mail.example,');
  await attach(page, 'prices.txt');
  await expectAccessible(page);

  // Leaves by a link inside the app, then loads the ticket as a new page. Text, Cc and file must
  // therefore outlast the page's memory.
  await page.getByRole('link', { name: 'Inbox' }).first().click();
  await expect(composer(page)).toBeHidden();
  await page.goto(`/app/tickets/${id}`);
  await expect(email(page)).toHaveValue('We come at ten.');
  await expect(button(page, 'Remove mia@mail.example')).toBeVisible();
  await expect(button(page, 'Rename prices.txt')).toBeVisible();

  // Ben's draft arrives while Ann's box is open. Both must show side by side, with her words
  // untouched and saving barred, while sending stays possible.
  await ben.api.put(`/api/v1/tickets/${id}/draft`, { data: { text: 'Dear Helen' } });
  await expect(draft(page)).toContainText('Dear Helen');
  await expect(email(page)).toHaveValue('We come at ten.');
  await expect(composer(page).getByRole('button', { name: 'Save draft' })).toBeDisabled();
  await expectAccessible(page);

  // The server took it; only its answer never arrived, nor anything else that would tell.
  await loseAnswers(page, '**/messages', { times: 1 });
  // The pattern ends at the id, so it blocks reading the ticket but lets requests to paths below
  // it through, such as the one that sends the message.
  await page.route(`**/api/v1/tickets/${id}`, (route) => route.abort());
  const send = composer(page).getByRole('button', { name: 'Send email' });
  await send.click();
  await expect(composer(page).getByRole('alert')).toContainText('Check your connection');
  // The same reply goes out a second time, although the server already holds it from the first
  // press.
  await send.click();
  await expect(composer(page)).toBeHidden();
  await expect(page.getByRole('region', { name: 'Reply waiting to be sent' })).toHaveCount(1);
  // An array in toMatchObject must also match in length, so a second hold from the repeated press
  // would fail here.
  expect((await ticketOf(ann, id)).holds).toMatchObject([
    { text: 'We come at ten.', cc: ['mia@mail.example'], files: [{ name: 'prices.txt' }] },
  ]);
  // The reload needs to read the ticket again. After it Ben's draft is there and Ann's composer
  // stays closed, so her sent words were not kept as unsent ones.
  await page.unroute(`**/api/v1/tickets/${id}`);
  await page.reload();
  await expect(draft(page)).toBeVisible();
  await expect(composer(page)).toBeHidden();
});

test('Undo gives a reply back before what was typed since, also to who has left the ticket', async ({
  team,
}) => {
  const { page, organizationId } = await team.join('Ann');
  const mailboxId = makeMailbox(organizationId);
  const id = makeTicket(organizationId, { mailboxId });
  await page.goto(`/app/tickets/${id}`);
  await button(page, 'Reply to Helen Ashworth by email').click();
  await page.keyboard.type('We come at ten.');
  await button(page, 'Send and mark done').click();
  // The sent reply can still be undone while a second one is begun in a new box.
  await button(page, 'Reply to Helen Ashworth by email').press('Enter');
  await page.keyboard.type('PS: bring the key.');
  await page.getByRole('link', { name: 'My work', exact: true }).click();
  // Undo is pressed from another page, so it has to lead back to the ticket as well as restore the
  // words.
  await page.getByRole('status').getByRole('button', { name: 'Undo' }).click();
  // The words given back come first, then a blank line, then what was typed since: "We come at
  // ten.", two line breaks, "PS: bring the key."
  await expect(email(page)).toHaveValue('We come at ten.\n\nPS: bring the key.');
  await expect(page).toHaveURL(new RegExp(`/app/tickets/${id}$`));
  // The joined text must also be kept, not just shown.
  await page.reload();
  await expect(email(page)).toHaveValue('We come at ten.\n\nPS: bring the key.');
  await expectAccessible(page);
});

test('an answer to Undo that comes late doubles no words, and leads nobody away', async ({ team }) => {
  const { page, organizationId } = await team.join('Ann');
  const mailboxId = makeMailbox(organizationId);
  const path = `/app/tickets/${makeTicket(organizationId, { mailboxId })}`;
  // A page of the same browser context shares Ann's session and storage, like a second window of
  // hers.
  const other = await page.context().newPage();
  await other.goto(path);
  await page.bringToFront();
  await page.goto(path);
  await button(page, 'Reply to Helen Ashworth by email').click();
  await page.keyboard.type('We come at ten.');
  await button(page, 'Send email').click();
  await page.getByRole('link', { name: 'My work', exact: true }).click();
  const hasLeft = Promise.withResolvers<void>();
  // The undo happens on the server at once; just its answer is held back until the test has moved
  // the page to the inbox.
  await page.route('**/undo', async (route) => {
    const response = await route.fetch();
    await hasLeft.promise;
    await route.fulfill({ response });
  });
  await page.getByRole('status').getByRole('button', { name: 'Undo' }).click();
  // The ticket's news make the other window ask, too.
  await expect(email(other)).toHaveValue('We come at ten.');
  // The other window has the words already and changes them, so the late answer carries an older
  // text than the one now kept.
  await email(other).fill('We come at ten. Or at nine.');
  await page.getByRole('link', { name: 'Inbox' }).first().click();
  await expect(page).toHaveURL(/inbox/);
  hasLeft.resolve();
  const told = page.getByRole('status').filter({ hasText: 'Your email is back in the reply box.' });
  await expect(told).toBeVisible();
  // Checked again after the notice has appeared, since that is when the late answer could have
  // pulled the page back to the ticket.
  await expect(page).toHaveURL(/inbox/);
  await told.getByRole('button', { name: 'Open' }).click();
  // The edited sentence stands alone: the late answer neither replaced it nor put the first text
  // in front of it.
  await expect(email(page)).toHaveValue('We come at ten. Or at nine.');
});

test('whoever goes on to the next ticket hears of a reply that did not go', async ({ team }) => {
  const { page, organizationId } = await team.join('Ann');
  const id = makeTicket(organizationId, { mailboxId: makeMailbox(organizationId) });
  await page.goto(`/app/tickets/${id}`);
  await button(page, 'Reply to Helen Ashworth by email').click();
  await page.keyboard.type('We come at ten.');
  const hasLeft = Promise.withResolvers<void>();
  // Here the request is dropped without a fetch, so the server does not get this reply at all, and
  // the failure comes after the writer has left.
  await page.route('**/messages', async (route) => {
    await hasLeft.promise;
    await route.abort();
  });
  await button(page, 'Send email').click();
  await page.getByRole('link', { name: 'My work', exact: true }).click();
  // Waits until the box is gone before letting the request fail; otherwise the error could still
  // appear in the composer itself.
  await expect(email(page)).toBeHidden();
  hasLeft.resolve();
  const told = page.getByRole('status').filter({ hasText: 'Check your connection' });
  await told.getByRole('button', { name: 'Open' }).click();
  await expect(email(page)).toHaveValue('We come at ten.');
  await page.unroute('**/messages');
  await button(page, 'Send email').click();
  await expect(page.getByRole('region', { name: 'Reply waiting to be sent' })).toHaveCount(1);
});

test('a reply to a ticket that a colleague takes away is still its writer’s', async ({ team }) => {
  const [ann, ben] = [await team.join('Ann'), await team.join('Ben')];
  const { page, organizationId } = ann;
  // The path has no prefix because it serves twice: under /app for the page and under /api/v1 for
  // Ben's requests.
  const path = `/tickets/${makeTicket(organizationId, { mailboxId: makeMailbox(organizationId) })}`;
  await page.goto(`/app${path}`);
  await button(page, 'Reply to Helen Ashworth by email').click();
  await page.keyboard.type('We come at ten.');
  // Once the ticket is spam or deleted the words move to a box with this other name, so the usual
  // email locator would not find them.
  const left = page.getByRole('textbox', { name: 'What you had written' });
  await ben.api.patch(`/api/v1${path}`, { data: { status: 'spam' } });
  await expect(left).toHaveValue('We come at ten.');
  await ben.api.delete(`/api/v1${path}`);
  await expect(page.getByText('Deleted by Ben')).toBeVisible();
  await expect(left).toHaveValue('We come at ten.');
  await expectAccessible(page);
  // Ben takes his steps back in reverse, first the deletion and then the spam status. Ann's page
  // was not reloaded in between, and her words return to the ordinary reply box.
  await ben.api.post(`/api/v1${path}/restore`);
  await ben.api.patch(`/api/v1${path}`, { data: { status: 'needs_reply' } });
  await expect(email(page)).toHaveValue('We come at ten.');
});
