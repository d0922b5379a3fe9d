/** The app inside the CRM's page. The stand-in's page is another website for the browser, as the real one is. */
import { randomUUID } from 'node:crypto';
import type { BrowserContext, FrameLocator, Page } from '@playwright/test';
import { makeConversation } from '#server/domains/chat/public/testing.ts';
import { makeMailbox } from '#server/domains/mail/public/testing.ts';
import { makeCrm } from '#server/outside/halvo-crm/testing.ts';
import type { Me } from '#shared/records/me.ts';
import { expectAccessible } from './support/accessible.ts';
import { loseAnswers } from './support/lose-answers.ts';
import { type Colleague, expect, test } from './support/test.ts';

/**
 * Only the one call that `connected` makes; the tests pass in their `team` fixture.
 */
type Team = { join: (name: string, role?: 'owner') => Promise<Colleague> };

/** An Owner whose organization works with a CRM that knows Helen. */
async function connected(team: Team) {
  // The name is also the label of the buttons that `openCrm` and `signIn` click, so the random
  // part keeps it from matching another Ann's button.
  const name = `Ann ${randomUUID()}`;
  const ann = await team.join(name, 'owner');
  // The CRM registers its staff under the app's user id, so that id is asked for before `employ`.
  const me = (await (await ann.api.get('/api/v1/me')).json()) as Me;
  const crm = makeCrm();
  crm.employ(me.user.id, 'owner');
  const helen = crm.addClient('Helen Ashworth', 'helen@mail.example');
  const mailboxId = makeMailbox(ann.organizationId);
  // A refused link fails here, not later as a button or a client that cannot be found.
  expect((await ann.api.put('/api/v1/crm-link', { data: crm.link() })).ok()).toBe(true);
  return { ann, name, crm, helen, mailboxId };
}

/** Opens the CRM's page with the app, in a browser in which nobody is signed in to the app. */
async function openCrm(page: Page, address: string, name: string): Promise<FrameLocator> {
  await page.goto(`http://crm.localhost:${new URL(address).port}/halvo-crm`);
  await page.getByRole('button', { name }).click();
  await page.getByRole('link', { name: 'Halvo Varno' }).click();
  // A frame locator is looked up anew at each use, so it stays good after the framed app navigates
  // or reloads.
  return page.frameLocator('iframe');
}

async function signIn(context: BrowserContext, app: FrameLocator, name: string): Promise<void> {
  // The wait starts before the click, since the popup may open before the click returns and a
  // later wait would miss it.
  const opening = context.waitForEvent('page');
  await app.getByRole('button', { name: 'Sign in' }).click();
  const popup = await opening;
  // Set up before the button for the same reason. The popup closing ends the sign-in, and only
  // then is the frame expected to show the app.
  const closing = popup.waitForEvent('close');
  await popup.getByRole('button', { name }).click();
  await closing;
  await expect(app.locator('#main')).toBeVisible();
}

const appFrame = (page: Page) => {
  // `evaluate` and a DevTools session need the real frame, which a FrameLocator does not give.
  // This looks once and does not wait, so the app has to be loaded already. The CRM's own address,
  // /halvo-crm, does not contain `/app`.
  const frame = page.frames().find((one) => one.url().includes('/app'));
  if (!frame) throw new Error('The app is not in the page.');
  return frame;
};

test('somebody signs in inside the CRM’s page, and a page that loads anew stays there', async ({
  page,
  context,
  server,
  team,
}) => {
  const { name } = await connected(team);
  const app = await openCrm(page, server.address, name);
  // `page` searches the outer document and `app` the iframe, so this text is the CRM page's own.
  await expect(page.getByText('Sign in to Halvo Varno.')).toBeVisible();
  await signIn(context, app, name);
  await expect(page.getByText('Halvo Varno is ready.')).toBeVisible();
  const root = app.locator('html');
  await expect(root).toHaveAttribute('data-theme', 'linen');
  await expectAccessible(page);

  await app.getByRole('link', { name: 'Inbox', exact: true }).click();
  // This title is in the CRM's page and carries the app's path, so the outer page has followed the
  // navigation before the frame reloads.
  await expect(page.getByTitle('Halvo Varno: /app/inbox')).toBeVisible();
  // Reloads the frame alone. The heading and the theme afterwards show that the session and the
  // look inside the CRM both outlast a fresh load.
  await appFrame(page).evaluate(() => location.reload());
  await expect(app.getByRole('heading', { name: 'Inbox' })).toBeVisible();
  await expect(root).toHaveAttribute('data-theme', 'linen');

  // Helen is chosen in the CRM's page, and the frame has to answer with her tickets.
  await page.getByText('Helen Ashworth').first().click();
  await page.getByRole('button', { name: 'Tickets' }).click();
  await expect(app.getByText('Tickets for a Halvo CRM client.')).toBeVisible();

  await app.getByRole('button', { name: 'Your account' }).click();
  await app.getByRole('menuitem', { name: 'Sign out' }).click();
  await expect(app.getByRole('button', { name: 'Sign in' })).toBeVisible();
});

test('records of the CRM come into a message, by a drag and by “Discuss”', async ({
  page,
  context,
  server,
  team,
}) => {
  const { ann, name, helen } = await connected(team);
  makeConversation([ann], { name: 'boilers' });
  const app = await openCrm(page, server.address, name);
  await signIn(context, app, name);
  await app.getByRole('link', { name: 'boilers' }).click();
  const box = app.getByRole('form', { name: 'Message #boilers' });
  const words = box.getByRole('textbox');
  await words.click();

  // The page's mouse does not reach into the frame.
  const session = await context.newCDPSession(appFrame(page));
  // The position is measured inside the frame, because the session is the frame's own and counts
  // from its corner. A box at 40, 300 gives 45, 305, which is inside it and not on its edge.
  const place = await words.evaluate((element) => {
    const { x, y } = element.getBoundingClientRect();
    return { x: x + 5, y: y + 5 };
  });
  // A dragged record is JSON text under the CRM's own MIME type. The id is that of the client
  // added in `connected`.
  const dragged = JSON.stringify({ v: 1, kind: 'client', id: helen, title: 'Helen Ashworth' });
  const items = [{ mimeType: 'application/x-halvo-crm-share', data: dragged }];
  // In the DevTools protocol a mask of 1 allows a copy. The same data and place go with all three
  // drag events.
  const data = { items, files: [], dragOperationsMask: 1 };
  const drag = (type: 'dragEnter' | 'dragOver' | 'drop') =>
    session.send('Input.dispatchDragEvent', { type, ...place, data });
  await drag('dragEnter');
  // The page has to say that it takes it, and is asked again until then.
  await expect(async () => {
    await drag('dragOver');
    // The class is matched by a part of its name. The short timeout makes a failed attempt end
    // soon, so that `toPass` sends the next `dragOver` instead of waiting here.
    await expect(box.locator('[class*="_over_"]')).toBeVisible({ timeout: 300 });
  }).toPass();
  // Browsers ignore a drop on a place that has not accepted the drag, so this has to follow the
  // highlight.
  await drag('drop');
  await expect(box).toContainText('Client in Halvo CRM');
  await words.fill('Have a look');
  await words.press('Enter');
  await expect(app.getByRole('log').getByRole('link', { name: /Helen Ashworth/ })).toBeVisible();

  await page.getByText('Helen Ashworth').first().click();
  await page.locator('li', { hasText: 'Helen Ashworth' }).getByRole('button', { name: 'Discuss' }).click();
  // The record arrives without a conversation, so the app asks for one. It then lands in the same
  // message box as the dropped one.
  await app.getByRole('button', { name: '#boilers', exact: true }).click();
  await expect(box).toContainText('Client in Halvo CRM');
});

test('a quote leaves from the CRM’s page, and its ticket is back once the client says yes', async ({
  page,
  context,
  server,
  team,
}) => {
  const { name, crm, helen } = await connected(team);
  // The id is kept because the client's link is looked up with it at the end.
  const quoteId = crm.addQuote(helen);
  crm.addInvoice(helen);
  const app = await openCrm(page, server.address, name);
  await signIn(context, app, name);
  await page.getByText('Helen Ashworth').first().click();
  // The button is in the CRM's page, in the list item with that number, while the form it opens is
  // in the frame.
  const emailIt = (number: string) =>
    page.locator('li', { hasText: number }).getByRole('button', { name: 'Email' }).click();
  await emailIt('Q-7');
  const subject = app.getByRole('textbox', { name: 'Subject' });
  await subject.fill('Your new boiler');
  // Another one comes over it, and takes nothing away.
  await emailIt('INV-7');
  // Two subjects mean two open dialogs, the quote's below and the invoice's on top, which is why
  // `last()` means the invoice below.
  await expect(subject).toHaveCount(2);
  await app.getByRole('dialog').last().getByRole('button', { name: 'Cancel' }).click();
  await expect(page.getByText('The email was not sent.')).toBeVisible();
  // `toHaveValue` fails on more than one match, so this also shows that the invoice's dialog is
  // gone and the quote's draft was kept.
  await expect(subject).toHaveValue('Your new boiler');

  // It was sent, and nobody heard of it: whoever gives up then, and the CRM, are told.
  await loseAnswers(page, '**/crm/outbox/*/send', { times: 1 });
  await emailIt('INV-7');
  await expect(subject).toHaveCount(2);
  const invoice = app.getByRole('dialog').last();
  await invoice.getByRole('button', { name: 'Send', exact: true }).click();
  await expect(invoice.getByRole('alert')).toBeVisible();
  await invoice.getByRole('button', { name: 'Cancel' }).click();
  // The first cancel reported that nothing was sent. This one reports the opposite, because the
  // server had the email although its answer never arrived.
  await expect(page.getByText('The email was sent.')).toBeVisible();

  // Only the quote's dialog is left, so its button needs no `last()`.
  await app.getByRole('dialog').getByRole('button', { name: 'Send', exact: true }).click();
  await expect(subject).toHaveCount(0);

  const client = await context.newPage();
  // The address of a quote is made with its key and not its id, so the key is read from the CRM's
  // record.
  const { key = '' } = crm.record('quote', quoteId) ?? {};
  await client.goto(`http://crm.localhost:${new URL(server.address).port}/halvo-crm/quotes/${key}`);
  await client.getByRole('button', { name: 'Accept' }).click();
  await expect(client.getByText('Thank you.')).toBeVisible();
  // The client accepted in another tab. The app is not reloaded here: going to the inbox has to be
  // enough to find Helen's ticket.
  await app.getByRole('navigation', { name: 'Main' }).getByRole('link', { name: 'Inbox' }).click();
  await expect(app.getByRole('link', { name: /Helen Ashworth/ })).toBeVisible();
});
