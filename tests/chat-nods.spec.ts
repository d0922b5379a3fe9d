/** What colleagues answer with one press, and what they do by a word: reactions, tags, commands. */
import type { Page } from '@playwright/test';
import { makeConversation, talk } from '#server/domains/chat/public/testing.ts';
import { makeMailbox } from '#server/domains/mail/public/testing.ts';
import { makeTicket } from '#server/domains/tickets/public/testing.ts';
import { expectAccessible } from './support/accessible.ts';
import { expect, test } from './support/test.ts';

/**
 * Without exact, Playwright matches any part of a name, so 'Thumbs up: You' would also find
 * 'Thumbs up: You and Ben' and the checks below could not tell one state from the other.
 */
const button = (page: Page, name: string) => page.getByRole('button', { name, exact: true });
const composer = (page: Page, name: string) => page.getByRole('form', { name }).getByRole('textbox');
/**
 * The text may be any part of a row, so several rows can match. The last in document order is
 * taken, which is the newest message where messages run downward.
 */
const message = (page: Page, text: string) => page.getByRole('listitem').filter({ hasText: text }).last();

test('a reaction shows everywhere at once, and goes again when the server says no', async ({ team }) => {
  const [ann, ben] = [await team.join('Ann'), await team.join('Ben')];
  const id = makeConversation([ann, ben], { name: 'tea' });
  talk(id, ben.membershipId, 3);
  for (const { page } of [ann, ben]) await page.goto(`/app/chat/${id}`);
  // The hover comes first because the button for adding a reaction belongs to the message under
  // the pointer.
  await message(ann.page, 'Message 3').hover();
  await button(ann.page, 'Add a reaction').click();
  await expectAccessible(ann.page);
  await ann.page.getByRole('dialog', { name: 'React' }).getByRole('button', { name: 'thumbs up' }).click();
  await expect(button(ann.page, 'Thumbs up: You')).toHaveAttribute('aria-pressed', 'true');
  // The same reaction is named for whoever looks at it: 'Thumbs up: You' for Ann is 'Thumbs up:
  // Ann' for Ben. Finding it on his page, which was not loaded again, shows that it travelled
  // there.
  await button(ben.page, 'Thumbs up: Ann').click();
  await expect(button(ann.page, 'Thumbs up: You and Ben')).toHaveText('👍2');

  // The server says no: the message is as it was.
  await ann.page.route('**/reactions/**', (route) => route.fulfill({ status: 500, json: {} }));
  // Ann's reaction is already pressed, so this press takes it back. The route answers with 500 in
  // the server's place, and the request goes no further.
  await button(ann.page, 'Thumbs up: You and Ben').click();
  // Waiting for the notice first puts the next check after the failure has been handled.
  await expect(ann.page.getByRole('status').getByText('Something went wrong.')).toBeVisible();
  await expect(button(ann.page, 'Thumbs up: You and Ben')).toBeVisible();
});

test('a finger held on a message offers reactions and its text, and picks nothing', async ({
  browser,
  team,
}) => {
  const ann = await team.join('Ann');
  const id = makeConversation([ann], { name: 'tea' });
  talk(id, ann.membershipId, 3);
  // A context of its own is needed for touch, which is fixed when a context is made. The copied
  // storage state keeps Ann signed in there.
  const context = await browser.newContext({
    baseURL: test.info().project.use.baseURL,
    storageState: await ann.page.context().storageState(),
    viewport: { width: 390, height: 800 },
    hasTouch: true,
  });
  const page = await context.newPage();
  // The path is resolved against the address from which Ann's API answered, so the page opens on
  // the same host that her cookies belong to.
  await page.goto(new URL(`/app/chat/${id}`, (await ann.api.get('/api/v1/me')).url()).href);
  const box = await message(page, 'Message 2').boundingBox();
  // The point lies 120 pixels right of the row's left edge and 10 below its top. A row without a
  // box would give the point 120, 10 of the window.
  const at = { x: (box?.x ?? 0) + 120, y: (box?.y ?? 0) + 10 };
  // Playwright's own touchscreen can tap but not hold, so the touch is sent in two halves over the
  // DevTools protocol, which ties this test to Chromium.
  const finger = await context.newCDPSession(page);
  await finger.send('Input.dispatchTouchEvent', { type: 'touchStart', touchPoints: [at] });
  const bar = page.getByRole('dialog', { name: 'React' });
  // This is checked between the two halves: the bar has to open while the finger is still down,
  // not when it lifts.
  await expect(bar.getByRole('button', { name: 'Copy text' })).toBeVisible();
  // A touch that ends lists no points that remain. The bar has to outlast it, since the next step
  // taps in it.
  await finger.send('Input.dispatchTouchEvent', { type: 'touchEnd', touchPoints: [] });
  await bar.getByRole('button', { name: 'fire' }).tap();
  await expect(button(page, 'On fire: You')).toBeVisible();
  await expect(bar).toBeHidden();
  // The test opened this context itself, so it closes it too.
  await context.close();
});

test('who is tagged under a ticket that they do not see is let in to just that one', async ({ team }) => {
  const [ann, cleo] = [await team.join('Ann'), await team.join('Cleo')];
  // Ann alone is put in the mailbox. That is why Cleo, though in the same organization, cannot see
  // its tickets.
  const mailboxId = makeMailbox(ann.organizationId, [ann]);
  // Both tickets lie in the same mailbox. The second is there to show at the end that access to
  // the first did not open the mailbox.
  const [ticketId, otherId] = ['Cold radiator', 'Rent'].map((subject) =>
    makeTicket(ann.organizationId, { mailboxId, subject }),
  );
  const { page } = ann;
  await page.goto(`/app/tickets/${ticketId}`);
  const box = page.getByPlaceholder('Write to your team about this ticket…');
  await box.fill('Can you look, @Cl');
  await expect(page.getByRole('option', { name: /Cleo.*Can’t see this ticket/ })).toBeVisible();
  await box.press('Enter');
  const dialog = page.getByRole('dialog', { name: 'Cleo can’t see this ticket' });
  await expect(dialog).toBeVisible();
  await expectAccessible(page);
  await dialog.getByRole('button', { name: 'Let them see only this ticket' }).click();
  await expect(box).toBeFocused();
  // The choice lasts as long as the text.
  await page.reload();
  await expect(box).toHaveValue('Can you look, @Cleo ');
  await box.press('Enter');
  await expect(page.getByText('Cleo can now see this ticket and was told.')).toBeVisible();
  await cleo.page.goto(`/app/tickets/${ticketId}`);
  await expect(cleo.page.getByText('Can you look, @Cleo')).toBeVisible();
  // A ticket that may not be seen answers 404, as if it did not exist.
  expect((await cleo.api.get(`/api/v1/tickets/${otherId}`)).status()).toBe(404);
  // The panel goes with its last row.
  await button(page, 'Remove').press('Enter');
  // The pressed button disappears together with its panel, so the focus has to be handed to
  // something that remains, or keyboard users would lose their place.
  await expect(page.getByRole('region', { name: 'Status, person and priority' })).toBeFocused();
});

test('commands run by their name, and give the words back when they do not work', async ({ team }) => {
  const ann = await team.join('Ann');
  // The description is there for the last command, which removes it and then has it put back by
  // Undo.
  const made = { name: 'tea', description: 'Who makes it', createdById: ann.membershipId };
  const id = makeConversation([ann], made);
  const { page } = ann;
  await page.goto(`/app/chat/${id}`);
  const box = composer(page, 'Message #tea');
  // The keys are pressed one by one, as a person would, so that the list of commands opens and
  // narrows. With '/mu' typed, one Enter runs the command that mutes.
  await box.pressSequentially('/mu');
  await expect(page.getByRole('listbox', { name: 'Commands' })).toBeVisible();
  await expectAccessible(page);
  await box.press('Enter');
  await expect(page.getByText('Muted. You still hear about mentions.')).toBeVisible();
  await expect(box).toHaveValue('');

  await box.fill('/dance Tea or coffee?');
  await box.press('Enter');
  await expect(page.getByText('There is no /dance command.')).toBeVisible();
  await expect(box).toHaveValue('/dance Tea or coffee?');
  // The space in front makes the difference: the same word that was refused as a command a moment
  // ago is now sent as a plain message.
  await box.fill(' /dance is not there');
  await box.press('Enter');
  await expect(message(page, '/dance is not there')).toBeVisible();
  await box.fill('/shrug Who knows');
  await box.press('Enter');
  // The doubled backslash is a single one in the text. The words come first and the shrug follows
  // them.
  await expect(message(page, 'Who knows ¯\\_(ツ)_/¯')).toBeVisible();
  // Without words behind it, the command empties the description instead of setting one.
  await box.fill('/topic');
  await box.press('Enter');
  await expect(page.getByText('Channel description removed')).toBeVisible();
  await page.getByRole('button', { name: 'Undo' }).click();
  await expect(page.getByText('Who makes it').first()).toBeVisible();
  // Nothing of a command waits on the next device.
  await expect.poll(async () => (await (await ann.api.get('/api/v1/chat/drafts')).json()).data).toEqual([]);
});
