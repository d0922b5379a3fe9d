/** People hear of what is theirs, and answer on the spot. */
import type { Page } from '@playwright/test';
import { makeConversation } from '#server/domains/chat/public/testing.ts';
import { makeMailbox } from '#server/domains/mail/public/testing.ts';
import type { NotificationItem } from '#shared/records/notifications.ts';
import { expectAccessible } from './support/accessible.ts';
import { loseAnswers } from './support/lose-answers.ts';
import { type Colleague, expect, test } from './support/test.ts';

/**
 * The key is new at each call. `more` is spread last and adds to the message, as `parentId` does
 * for a reply in a thread.
 */
const post = ({ api }: Colleague, conversationId: string, text: string, more = {}) =>
  api.post(`/api/v1/chat/conversations/${conversationId}/messages`, {
    data: { text, clientKey: crypto.randomUUID(), ...more },
  });

const cards = (page: Page) => page.getByRole('region', { name: 'Notifications', exact: true });

/** The page is ready to show cards. */
async function open({ page }: Colleague, path = '/app/inbox') {
  // Waited for from before the visit, so that a quick answer is not missed.
  const settings = page.waitForResponse('**/notifications/settings');
  await page.goto(path);
  await settings;
  // Attached and not visible, because a region without cards may take up no room, and Playwright
  // then calls it hidden.
  await expect(cards(page)).toBeAttached();
}

test('a card takes the answer while others come, and an answer that got lost goes once', async ({ team }) => {
  const [ann, ben] = [await team.join('Ann'), await team.join('Ben')];
  const direct = makeConversation([ann, ben], { kind: 'direct' });
  // Set before the page opens, since the page fetches these settings as it loads. With 0 the card
  // is still there after all the steps that follow.
  await ann.api.put('/api/v1/notifications/settings', { data: { popupStaySec: 0 } });
  await open(ann);
  await post(ben, direct, 'Is the boiler there?');
  // Found by its words, so it stays the same card when others come in beside it.
  const card = cards(ann.page).getByRole('group').filter({ hasText: 'Is the boiler there?' });
  await expect(card).toContainText('Direct message');
  await expectAccessible(ann.page);
  await card.getByRole('button', { name: 'Reply' }).click();
  const box = card.getByRole('textbox', { name: 'Write a reply' });
  await expect(box).toBeFocused();
  await box.fill('Since this morning');
  for (const text of ['One', 'Two', 'Three']) await post(ben, direct, text);
  // Four messages have come: three have a card and the fourth is counted.
  await expect(cards(ann.page).getByText('+1 more')).toBeVisible();
  await cards(ann.page).getByRole('button', { name: 'Clear all' }).click();
  // “Clear all” spares the card in which an answer is being written.
  await expect(cards(ann.page).getByRole('group')).toHaveCount(1);

  // The server gets it, and its answer gets lost.
  const sending = `**/conversations/${direct}/messages`;
  await loseAnswers(ann.page, sending);
  await box.press('Enter');
  await expect(ann.page.getByText('That did not work. Try again.')).toBeVisible();
  await expect(box).toHaveValue('Since this morning');
  await expect(box).toBeFocused();
  await ann.page.unroute(sending);
  // The box kept both its words and the focus, so pressing Enter again is all it takes.
  await box.press('Enter');
  await expect(card.getByText('Sent')).toBeVisible();
  await expect(card).toBeHidden();
  const page = await ben.api.get(`/api/v1/chat/conversations/${direct}/messages`);
  const { messages } = (await page.json()) as { messages: { text: string }[] };
  // The server had the reply from the first try. The second has to be known as the same message,
  // or it would stand here twice.
  expect(messages.filter(({ text }) => text === 'Since this morning')).toHaveLength(1);
});

test('of two who reach for a new ticket one gets it, and the other reads who', async ({ team }) => {
  const [ann, cat] = [await team.join('Ann'), await team.join('Cat')];
  const mailboxId = makeMailbox(ann.organizationId);
  for (const { api } of [ann, cat]) {
    await api.put('/api/v1/notifications/settings', { data: { popupStaySec: 0 } });
  }
  // Both pages are ready before the ticket comes, so that both get a card for it.
  await Promise.all([open(ann), open(cat)]);
  const data = {
    fromEmail: 'helen@mail.example',
    fromName: 'Helen',
    subject: 'No hot water',
    text: 'Today?',
  };
  await ann.api.post(`/api/v1/mailboxes/${mailboxId}/dev-email`, { data });
  const assign = ({ page }: Colleague) => cards(page).getByRole('button', { name: 'Assign to me' });
  // Cat must have her card before Ann takes the ticket, or there might be nothing left for her to
  // press.
  await expect(cards(cat.page).getByRole('group', { name: 'Helen. New ticket · Service' })).toBeVisible();
  await assign(ann).click();
  // Ann's card going away shows that her claim is through. Waiting for it settles who is first, so
  // Cat's click is the late one.
  await expect(cards(ann.page).getByRole('group')).toHaveCount(0);
  await assign(cat).click();
  await expect(cat.page.getByText('Ann has this ticket already.')).toBeVisible();
});

test('what somebody chose holds, also when they choose quickly', async ({ team }) => {
  const ann = await team.join('Ann', 'owner');
  const { page } = ann;
  makeConversation([ann], { name: 'sales' });
  await open(ann, '/app/notifications');
  await expect(page.getByRole('heading', { name: 'Popups' })).toBeVisible();
  await expectAccessible(page);
  // Matched from its beginning, because the name of a checkbox may go on after these words.
  const tick = (name: string) => page.getByRole('checkbox', { name: new RegExp(`^${name}`) });
  // Read through the API, so it shows what the server has kept and is not slowed by the route set
  // on the page.
  const saved = async () =>
    (await (await ann.api.get('/api/v1/notifications/settings')).json()) as Record<string, unknown>;

  // Each request is held for 300 milliseconds, so the three choices below are made while earlier
  // ones are still being saved.
  await page.route('**/notifications/settings', async (route) => {
    await new Promise((resolve) => setTimeout(resolve, 300));
    await route.continue();
  });
  await tick('Mentions').uncheck();
  await tick('Ticket reminders').uncheck();
  await tick('No notifications').check();
  await expect(tick('Mentions')).not.toBeChecked();
  await expect(
    page.getByText('From 22:00 until 07:00 the next morning. In Europe/London time.'),
  ).toBeVisible();
  // All three choices have to be kept together; a later one that was sent without the earlier ones
  // would undo them.
  await expect.poll(saved).toMatchObject({
    pushOff: ['mention', 'reminder'],
    quiet: true,
    timeZone: 'Europe/London',
  });
  // Looked at again after the saving: an answer from before must not put the tick back.
  await expect(tick('Mentions')).not.toBeChecked();

  // The arrow goes round from the last corner to the first, and the focus goes with the choice.
  await page.getByRole('radio', { name: 'Bottom right' }).press('ArrowRight');
  await expect(page.getByRole('radio', { name: 'Top left' })).toBeFocused();
  await page.getByRole('button', { name: 'Show me a test popup' }).click();
  await expect(cards(page).getByText('This is a test popup.')).toBeVisible();
  // Sixteen pixels from the left edge of the window: the cards really moved over, as they would
  // stand much further in at a right corner.
  expect((await cards(page).boundingBox())?.x).toBe(16);
  await cards(page).getByRole('button', { name: 'Mark as read' }).click();
  await expect(cards(page).getByRole('group')).toHaveCount(0);

  await page.getByRole('button', { name: '1 hour' }).click();
  await expect(page.getByText(/^Notifications paused until /)).toBeVisible();
  await page.getByRole('button', { name: 'Resume now' }).click();
  // Polled, as this change too goes through the slowed route.
  await expect.poll(saved).toMatchObject({ pausedUntil: null });
});

test('replies in the thread that somebody reads are no news to them, nor is the answer to the request before them', async ({
  team,
}) => {
  const [ann, ben] = [await team.join('Ann'), await team.join('Ben')];
  const vans = makeConversation([ann, ben], { name: 'vans' });
  // Each notification as its kind and whether it was read, in the server's order, which puts the
  // newest first.
  const news = async () => {
    const answer = await ann.api.get('/api/v1/notifications');
    const { data } = (await answer.json()) as { data: NotificationItem[] };
    return data.map(({ kind, read }) => [kind, read]);
  };
  // Takes the request before it is awaited, so a call can be passed in as it is.
  const idOf = async (answer: ReturnType<typeof post>) =>
    ((await (await answer).json()) as { id: string }).id;
  const root = await idOf(post(ann, vans, 'Who has the keys?'));
  await ann.page.goto(`/app/chat/${vans}?thread=${root}`);
  // The thread has to be open in front of Ann before Ben replies; otherwise his reply would be
  // news to her.
  await expect(ann.page.getByRole('textbox', { name: /repl/i })).toBeVisible();
  await post(ben, vans, 'I have them', { parentId: root });
  // The reply is still listed, but as read already.
  await expect.poll(news).toEqual([['thread_reply', true]]);

  const values = { dates: { from: '2026-11-03', to: '2026-11-05' } };
  const approval = { type: 'leave', title: 'Time off', values, approverIds: [ben.membershipId] };
  const data = { approval, clientKey: crypto.randomUUID() };
  // Sent straight through the API, because `post` is made for messages with a text. Ann asks in
  // the channel she has open, and Ben is the one who may decide.
  const asked = await idOf(ann.api.post(`/api/v1/chat/conversations/${vans}/messages`, { data }));
  const body = { data: { version: 1, action: 'approve' } };
  expect((await ben.api.post(`/api/v1/chat/messages/${asked}/approval/decide`, body)).ok()).toBe(true);
  // The decision joins the list at the top and is read at once too, since the request it answers
  // is on Ann's screen.
  await expect.poll(news).toEqual([
    ['approval_update', true],
    ['thread_reply', true],
  ]);
});
