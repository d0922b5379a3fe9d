/** Talking with colleagues, as two browsers see it. */
import { randomUUID } from 'node:crypto';
import type { Page } from '@playwright/test';
import { makeConversation, talk } from '#server/domains/chat/public/testing.ts';
import { makeTicket } from '#server/domains/tickets/public/testing.ts';
import type { ChatSidebar } from '#shared/records/chat.ts';
import { expectAccessible } from './support/accessible.ts';
import { type Colleague, expect, test } from './support/test.ts';

const button = (page: Page, name: string) => page.getByRole('button', { name, exact: true });
const composer = (page: Page, name: string) => page.getByRole('form', { name }).getByRole('textbox');
const message = (page: Page, text: string) => page.getByRole('listitem').filter({ hasText: text }).last();
/**
 * Asks the server, not the page, for the unread counts of the channels in the sidebar. The tests
 * that use it make one channel, hence lists such as [0] or [170].
 */
const unreadOf = async ({ api }: Colleague) => {
  const { channels } = (await (await api.get('/api/v1/chat/sidebar')).json()) as ChatSidebar;
  return channels.map(({ unread }) => unread);
};

test('one sees that a colleague types, then what, and answers it in a thread', async ({ team }) => {
  const [ann, ben] = [await team.join('Ann'), await team.join('Ben')];
  const id = makeConversation([ann, ben], { name: 'tea' });
  // Nobody is told later who typed before they listened.
  const listening = ben.page.waitForResponse('**/api/v1/events*');
  for (const { page } of [ann, ben]) await page.goto(`/app/chat/${id}`);
  // Waits until Ben's page is connected for events. The wait was set up before the pages were
  // opened, or a quick answer could be missed.
  await listening;

  // Filled but not yet sent, so that the typing shows on its own before the message does.
  await composer(ann.page, 'Message #tea').fill('The kettle is on.');
  await expect(ben.page.getByText('Ann is typing…')).toBeVisible();
  await composer(ann.page, 'Message #tea').press('Enter');
  await message(ben.page, 'The kettle is on.').hover();
  await button(ben.page, 'Reply in thread').click();
  // The keyboard types into whatever has the focus, so the next line depends on this.
  await expect(composer(ben.page, 'Reply in the thread…')).toBeFocused();
  await ben.page.keyboard.type('Two sugars, please.');
  await expectAccessible(ben.page);
  await ben.page.keyboard.press('Enter');
  await ann.page.getByRole('button', { name: /^1 reply/ }).click();
  const thread = ann.page.getByRole('complementary', { name: 'Thread' });
  await expect(thread).toContainText('Two sugars, please.');
  await expectAccessible(ann.page);
  await button(ann.page, 'Close thread').click();
  await expect(thread).toBeHidden();
});

test('when the server answers no more, what was typed stays and the person is told', async ({ team }) => {
  const [ann, ben] = [await team.join('Ann'), await team.join('Ben')];
  const id = makeConversation([ann, ben], { name: 'tea' });
  talk(id, ben.membershipId, 1);
  await ann.page.goto(`/app/chat/${id}`);
  await expect(message(ann.page, 'Message 1')).toBeVisible();
  await composer(ann.page, 'Message #tea').fill('Half a sentence');
  await ann.page.route(`**/${id}/messages*`, (route) => route.fulfill({ status: 500, json: {} }));
  // Ben's leaving gives Ann's page a reason to fetch the messages again, which now fails. His own
  // request is not caught, as the route is set on her page alone.
  await ben.api.post(`/api/v1/chat/conversations/${id}/leave`);
  await expect(ann.page.getByRole('alert')).toBeVisible();
  await expect(composer(ann.page, 'Message #tea')).toHaveValue('Half a sentence');
  await expect(message(ann.page, 'Message 1')).toBeVisible();
});

test('on a phone a thread covers the conversation: what comes there meanwhile stays unread', async ({
  team,
}) => {
  const [ann, ben] = [await team.join('Ann'), await team.join('Ben')];
  const id = makeConversation([ann, ben], { name: 'tea' });
  const ids = talk(id, ben.membershipId, 60);
  const { page } = ann;
  // Set before the page opens, so that it is laid out for a phone from the start.
  await page.setViewportSize({ width: 390, height: 800 });
  await page.goto(`/app/chat/${id}`);
  // The sixty messages must be counted as read first, or the single unread one expected below
  // could not be told from them.
  await expect.poll(() => unreadOf(ann)).toEqual([0]);
  await page.getByText('Message 58', { exact: true }).click();
  await button(page, 'Reply in thread').click();

  const thread = page.getByRole('complementary', { name: 'Thread' });
  await expect(thread).toContainText('Message 58');
  // The same text goes first to the conversation and then to the thread. The ids count from zero,
  // so ids[57] is 'Message 58'. An undefined parent drops out of the JSON.
  for (const parentId of [undefined, ids[57]]) {
    const said = { text: 'The kettle is on.', clientKey: randomUUID(), parentId };
    await ben.api.post(`/api/v1/chat/conversations/${id}/messages`, { data: said });
  }
  await expect(thread).toContainText('The kettle is on.');
  // Two messages came and one is unread: the one in the conversation behind the thread. It was
  // stored before the reply that is already on the screen, so there is no need to poll.
  expect(await unreadOf(ann)).toEqual([1]);
  await expectAccessible(page);
  await button(page, 'Close thread').click();
  await expect(page.getByText('The kettle is on.')).toBeInViewport();
  // Closing the thread uncovers the message, and being seen is what makes it read.
  await expect.poll(() => unreadOf(ann)).toEqual([0]);
});

test('a new channel gets its people, who find it at once', async ({ team }) => {
  const [ann, ben] = [await team.join('Ann'), await team.join('Ben')];
  // Ben's page is open before the channel exists, so it has to learn of the channel without
  // loading again.
  await ben.page.goto('/app/chat');
  await ann.page.goto('/app/chat');
  await expectAccessible(ann.page);
  await button(ann.page, 'New channel').last().click();
  await ann.page.getByRole('textbox', { name: 'Name' }).fill('Tax Season 2025!');
  // The name is put in lower case, its spaces become hyphens and the exclamation mark falls away.
  await expect(ann.page.getByText('It will be #tax-season-2025.')).toBeVisible();
  // Makes the channel private, so Ben can find it below only because Ann adds him.
  await ann.page.getByText('Only people added to it can see it.').click();
  await expectAccessible(ann.page);
  await button(ann.page, 'Make channel').click();
  await expect(ann.page.getByRole('heading', { name: 'Welcome to #tax-season-2025' })).toBeVisible();
  await expectAccessible(ann.page);
  await button(ann.page, 'Add people').click();
  await ann.page.getByRole('checkbox', { name: 'Ben' }).check();
  await expectAccessible(ann.page);
  // The whole name is needed here, as 'Add' is also the beginning of 'Add people'.
  await button(ann.page, 'Add').click();
  await ben.page.getByRole('link', { name: 'tax-season-2025' }).first().click();
  await composer(ben.page, 'Message #tax-season-2025').fill('I am in.');
  await ben.page.keyboard.press('Enter');
  await expect(message(ann.page, 'I am in.')).toBeVisible();
});

test('a link leads to its message three pages back, and reads nothing on the way', async ({ team }) => {
  const [ann, ben] = [await team.join('Ann'), await team.join('Ben')];
  const id = makeConversation([ann, ben], { name: 'tea' });
  const ids = talk(id, ben.membershipId, 170);
  const { page } = ann;
  // The ids count from zero, so ids[9] belongs to 'Message 10', with 160 messages after it.
  await page.goto(`/app/chat/${id}#msg-${ids[9]}`);
  await expect(page.getByText('Message 10', { exact: true })).toBeInViewport();
  // The newest message is not shown: the page opened around the link's target and not at the end.
  await expect(page.getByText('Message 170', { exact: true })).toBeHidden();
  // All 170 are still unread, including those on the screen, because jumping to an old message
  // must not mark what lies around it.
  expect(await unreadOf(ann)).toEqual([170]);

  // Another link, while the conversation is open.
  await page.evaluate((hash) => location.assign(hash), `#msg-${ids[99]}`);
  // Only the part behind the # has changed, so the browser does not load the page again and the
  // app has to react by itself.
  await expect(page.getByText('Message 100', { exact: true })).toBeInViewport();
  // Sending from the middle of the history has to lead to the newest messages, and with that
  // everything counts as read.
  await composer(page, 'Message #tea').fill('Found it.');
  await page.keyboard.press('Enter');
  await expect(message(page, 'Found it.')).toBeInViewport();
  await expect.poll(() => unreadOf(ann)).toEqual([0]);
});

test('the team talks about a ticket on its page', async ({ team }) => {
  const [ann, ben] = [await team.join('Ann'), await team.join('Ben')];
  const id = makeTicket(ann.organizationId);
  // Both pages are open before anything is said, so Ben has to receive the message without
  // loading.
  for (const { page } of [ann, ben]) await page.goto(`/app/tickets/${id}`);
  await expect(
    ann.page.getByText('Team only · discussion of #1. The customer never sees this.'),
  ).toBeVisible();
  await composer(ann.page, 'Write to your team about this ticket…').fill('Who has the key?');
  await ann.page.keyboard.press('Enter');
  await expect(message(ben.page, 'Who has the key?')).toBeVisible();
});

test('a shared ticket shows how it stands, and comes in one piece', async ({ team }) => {
  const [ann, ben] = [await team.join('Ann'), await team.join('Ben')];
  const id = makeConversation([ann, ben], { name: 'tea' });
  const ticketId = makeTicket(ann.organizationId, { subject: 'Cold radiator' });
  const shared = { ticketId, text: 'This one first, please.', clientKey: randomUUID().replaceAll('-', '') };
  await ann.api.post(`/api/v1/chat/conversations/${id}/messages`, { data: shared });

  // Holds back the code that draws the ticket card until the test lets it through.
  const code = Promise.withResolvers<void>();
  await ben.page.route(/chat-ticket-card/, async (route) => {
    await code.promise;
    await route.continue();
  });
  const asked = ben.page.waitForRequest(/chat-ticket-card/);
  // The page has not loaded whole before the code comes.
  await ben.page.goto(`/app/chat/${id}`, { waitUntil: 'commit' });
  // Once the code has been asked for, the page knows that there is a card to draw. Checked
  // earlier, the text would be hidden simply because nothing had loaded.
  await asked;
  // The text waits for its card. Shown on its own, it would be moved when the card arrived.
  await expect(ben.page.getByText(shared.text)).toBeHidden();
  code.resolve();
  const card = ben.page.getByRole('article', { name: 'Ticket #1: Cold radiator' });
  await expect(card).toContainText('Not given to anyone');
  await expectAccessible(ben.page);

  // The ticket changes through the API while Ben looks at the card, which has to follow from 'Not
  // given to anyone' to 'With Ann' without loading.
  await ann.api.patch(`/api/v1/tickets/${ticketId}`, { data: { assigneeMembershipId: ann.membershipId } });
  await expect(card).toContainText('With Ann');
  await card.getByRole('button').click();
  await expect(ben.page.getByRole('complementary', { name: 'Ticket discussion' })).toBeVisible();
});
