/** Writing to colleagues: nothing typed is lost, wherever one goes on, and what goes later goes by itself. */
import type { Page } from '@playwright/test';
import { makeConversation } from '#server/domains/chat/public/testing.ts';
import type { MessagePage } from '#shared/records/chat.ts';
import { MINUTE_MS } from '#shared/vocabulary/durations.ts';
import { expectAccessible } from './support/accessible.ts';
import { type Colleague, expect, test } from './support/test.ts';

/**
 * The name of the box holds the name of the channel, so each conversation in these tests has to be
 * called "vans".
 */
const box = (page: Page) => page.getByRole('textbox', { name: 'Message #vans' });
const button = (page: Page, name: string) => page.getByRole('button', { name, exact: true });

/**
 * Asks the server as this person, without a page. That shows what has really arrived, even when no
 * window is open.
 */
const messagesOf = async ({ api }: Colleague, id: string) =>
  ((await (await api.get(`/api/v1/chat/conversations/${id}/messages`)).json()) as MessagePage).messages;

test('half a sentence returns in another browser, and is sent once and for all', async ({
  browser,
  server,
  team,
}) => {
  // Two people share the name Ben, so a mention has to keep hold of the person who was picked. A
  // part of the last name in small letters is enough to find her.
  const [ann, ben, anna] = [await team.join('Ann'), await team.join('Ben'), await team.join('Ben Marlow')];
  const id = makeConversation([ann, ben, anna], { name: 'vans' });
  const { page } = ann;
  await page.goto(`/app/chat/${id}`);
  await box(page).click();
  await page.keyboard.type('Two keys for @marl');
  await expect(page.getByRole('option', { name: 'Ben Marlow' })).toBeVisible();
  await expectAccessible(page);
  // While the list of names is open, Enter picks from it and does not send. The name goes in with
  // a space after it, ready for the next word.
  await page.keyboard.press('Enter');
  await expect(box(page)).toHaveValue('Two keys for @Ben Marlow ');
  // Right after the last letter.
  await page.keyboard.type('are');
  // No pause before closing: the last word must be kept even when the page goes away before it has
  // had a quiet moment.
  await page.close();

  // A new context shares no storage with the first. It gets the cookies, and with them the
  // session, so the half sentence can come from nowhere but the server.
  const elsewhere = await browser.newContext({ baseURL: server.address });
  await elsewhere.addCookies(await page.context().cookies());
  const other = await elsewhere.newPage();
  await other.goto(`/app/chat/${id}`);
  await expect(box(other)).toHaveValue('Two keys for @Ben Marlow are');
  await box(other).press('End');
  await other.keyboard.type(' gone.');
  await other.keyboard.press('Enter');
  await expect(box(other)).toHaveValue('');
  await expect(other.getByRole('log')).toContainText('Two keys for @Ben Marlow are gone.');
  // A list is compared in its full length here: one message, with one mention, as Ben gets it. A
  // second sending or a mention of the other Ben would fail.
  expect(await messagesOf(ben, id)).toMatchObject([
    { text: 'Two keys for @Ben Marlow are gone.', mentions: [{ name: 'Ben Marlow' }] },
  ]);

  // Back in the first browser, which may still remember the half sentence. The sent message is
  // awaited first, so that the box is judged once the conversation is there.
  const back = await page.context().newPage();
  await back.goto(`/app/chat/${id}`);
  await expect(back.getByRole('log')).toContainText('are gone.');
  await expect(box(back)).toHaveValue('');
  await elsewhere.close();
});

test('a message for later arrives with every page closed', async ({ server, team }) => {
  const [ann, ben] = [await team.join('Ann'), await team.join('Ben')];
  const id = makeConversation([ann, ben], { name: 'vans' });
  const { page } = ann;
  await page.goto(`/app/chat/${id}`);
  await box(page).click();
  await page.keyboard.type('Good morning');
  await button(page, 'Schedule message').click();
  await button(page, 'In 1 hour').click();
  // An exact name again, since "Schedule message" opened this dialog.
  await button(page, 'Schedule').click();
  await expect(box(page)).toHaveValue('');
  await expect(page.getByRole('region', { name: 'Scheduled messages' })).toContainText('Good morning');
  await page.getByRole('link', { name: 'Scheduled' }).click();
  await expect(page.getByRole('region', { name: '#vans' })).toContainText('Good morning');
  await expectAccessible(page);

  await button(page, 'Edit').click();
  await page.getByRole('textbox', { name: 'Message' }).fill('Good morning, all');
  await button(page, 'Save').click();
  await expect(page.getByRole('region', { name: '#vans' })).toContainText('Good morning, all');
  await page.close();
  // Shows that the message was not sent early. Without this, the check after the clock has moved
  // would prove little.
  expect(await messagesOf(ben, id)).toEqual([]);
  // One minute past the hour that was chosen. The sending then happens on the server by itself, so
  // the result is polled for.
  server.moveClock(61 * 60_000);
  await expect
    .poll(async () => (await messagesOf(ben, id)).map(({ text }) => text))
    .toEqual(['Good morning, all']);
});

test('words stay with their writer when the message, the time or the channel they are for has gone', async ({
  server,
  team,
}) => {
  const [ann, ben] = [await team.join('Ann', 'owner'), await team.join('Ben')];
  const id = makeConversation([ann, ben], { name: 'vans' });
  const { page, api } = ben;
  const post = async (path: string, data: object) =>
    (await (await api.post(`/api/v1/chat/conversations/${id}/${path}`, { data })).json()) as { id: string };
  const message = await post('messages', { text: 'Two vans', clientKey: crypto.randomUUID() });
  // Long enough to be a time that one can still choose, however busy the computer is.
  await post('scheduled', { text: 'Good morning', sendAt: new Date(Date.now() + 5 * MINUTE_MS) });
  await page.goto(`/app/chat/${id}`);
  // The same box takes in words whose message has been deleted and words whose channel has been
  // archived, so this locator serves at both ends of the test.
  const left = page.getByRole('textbox', { name: 'What you had written' });

  await page.getByRole('log').getByText('Two vans').hover();
  await button(page, 'More actions').click();
  await page.getByRole('menuitem', { name: 'Edit' }).click();
  await page.getByRole('textbox', { name: 'Edit message' }).fill('Two vans, with snow tyres');
  // Ann is an owner and may delete what Ben wrote, here while he is still changing it.
  await ann.api.delete(`/api/v1/chat/messages/${message.id}`);
  await expect(left).toHaveValue('Two vans, with snow tyres');
  await expectAccessible(page);
  await button(page, 'Discard').click();

  const waiting = page.getByRole('region', { name: 'Scheduled messages' });
  await waiting.getByRole('button', { name: 'Edit' }).click();
  const rewritten = page.getByRole('dialog').getByRole('textbox', { name: 'Message' });
  await rewritten.fill('Good morning, all of you');
  // The message was due after 5 minutes, so 6 take it past its time while the dialog stands open.
  server.moveClock(6 * MINUTE_MS);
  // Once the list has gone, the message has been sent, and saving is sure to come too late.
  await expect(waiting).toBeHidden();
  await button(page, 'Save').click();
  await expect(page.getByRole('dialog').getByRole('alert')).toContainText('sent or deleted');
  await expect(rewritten).toHaveValue('Good morning, all of you');
  await button(page, 'Cancel').click();
  // Cancelling does not throw the words away. They have to be discarded on purpose.
  await button(page, 'Discard').click();

  await box(page).fill('Who has the keys?');
  await ann.api.patch(`/api/v1/chat/conversations/${id}`, { data: { archived: true } });
  await expect(left).toHaveValue('Who has the keys?');
  await expectAccessible(page);
});
