/** Nobody hunts for where to write, to read on or to press. */
import type { Page } from '@playwright/test';
import { makeConversation, talk } from '#server/domains/chat/public/testing.ts';
import { expectAccessible } from './support/accessible.ts';
import { expect, test } from './support/test.ts';

const composer = (page: Page, name: string) => page.getByRole('form', { name }).getByRole('textbox');
/**
 * `hasText` matches part of a text, so 'Message 3' would also fit 'Message 30'; of several matches
 * the lowest in the page is taken.
 */
const row = (page: Page, text: string) => page.getByRole('listitem').filter({ hasText: text }).last();
/**
 * The distance of the link's top edge from the top of the window, in whole pixels, to tell whether
 * a channel has moved in the list.
 */
const placeOf = async (page: Page, name: string) =>
  Math.round((await page.getByRole('link', { name }).first().boundingBox())?.y ?? 0);

test('one presses an unread channel and types; the next one waits where it was', async ({ team }) => {
  const [ann, ben] = [await team.join('Ann'), await team.join('Ben')];
  for (const name of ['tea', 'milk']) {
    // Three messages with the first one read leave the '2 unread' that the link names below rely
    // on.
    talk(makeConversation([ann, ben], { name }, { lastReadSeq: 1 }), ben.membershipId, 3);
  }
  const { page } = ann;
  await page.goto('/app/inbox');
  const milk = page.getByRole('link', { name: 'milk 2 unread' });
  await expect(milk).toBeVisible();
  // Measured before the click, because opening the channel takes 'unread' out of its name and
  // could also move it.
  const [first, second] = [await placeOf(page, 'milk 2 unread'), await placeOf(page, 'tea 2 unread')];
  await milk.click();
  await expect(row(page, 'Message 3')).toBeVisible();
  // Typed without pressing the text box first: opening the channel must have put the focus there.
  await page.keyboard.type('Two sugars');
  await expect(composer(page, 'Message #milk')).toHaveValue('Two sugars');
  await expect(milk).toBeHidden();
  expect([await placeOf(page, 'milk'), await placeOf(page, 'tea 2 unread')]).toEqual([first, second]);
  // With the pointer away from the list, the channel must still be there, and once, not in two
  // places.
  await page.mouse.move(700, 300);
  await expect(page.getByRole('link', { name: 'milk' })).toHaveCount(1);
  await expectAccessible(page);
});

test('whoever looks something up in between writes on where they were', async ({ team }) => {
  const ann = await team.join('Ann');
  const id = makeConversation([ann], { name: 'tea' });
  const { page } = ann;
  await page.goto(`/app/chat/${id}`);
  const box = composer(page, 'Message #tea');
  await box.click();
  await page.keyboard.type('one sugar');
  // Puts the caret before 'one'. 'Not ' landing in front shows that the caret came back along with
  // the focus; at the end it would read 'one sugarNot '.
  await page.keyboard.press('Home');
  await page.keyboard.press('Control+k');
  await expect(page.getByRole('dialog')).toBeVisible();
  await page.keyboard.press('Escape');
  await expect(box).toBeFocused();
  await page.keyboard.type('Not ');
  await expect(box).toHaveValue('Not one sugar');
});

test('later messages come below what one reads, and a pinned reply opens its thread', async ({ team }) => {
  const [ann, ben] = [await team.join('Ann'), await team.join('Ben')];
  const id = makeConversation([ann, ben], { name: 'tea' });
  const ids = talk(id, ben.membershipId, 140);
  const { page, api } = ann;
  // The ids count from 0 and the texts from 1, so `ids[20]` is 'Message 21'. Opening there, far
  // from the end of 140, leaves later messages to be asked for.
  await page.goto(`/app/chat/${id}#msg-${ids[20]}`);
  await expect(row(page, 'Message 21')).toBeInViewport();
  const later = page.getByRole('button', { name: 'Show later messages' });
  await later.scrollIntoViewIfNeeded();
  await page.getByRole('log').hover();
  await page.mouse.wheel(0, 5000);
  // After loading, message 60 is in the page while 46 is still in view: the new ones were added
  // below without carrying the reader along.
  await later.click();
  await expect(row(page, 'Message 60')).toBeAttached();
  await expect(row(page, 'Message 46')).toBeInViewport();

  // `parentId` makes this a reply in the first message's thread, so pressing it among the pinned
  // ones has to open that thread.
  const said = await api.post(`/api/v1/chat/conversations/${id}/messages`, {
    data: { text: 'Agreed: oolong.', parentId: ids[0], clientKey: crypto.randomUUID() },
  });
  const { id: reply } = (await said.json()) as { id: string };
  expect((await api.post(`/api/v1/chat/messages/${reply}/pin`)).ok()).toBe(true);
  await page.getByRole('button', { name: 'About and pinned' }).click();
  await page.getByRole('button', { name: /Agreed: oolong/ }).click();
  await expect(page.getByRole('complementary', { name: 'Thread' })).toContainText('Agreed: oolong.');
});

test('who has not joined a channel is offered to where they would answer', async ({ team }) => {
  const [ann, ben] = [await team.join('Ann'), await team.join('Ben')];
  const id = makeConversation([ann], { name: 'tea' });
  const [first] = talk(id, ann.membershipId, 2);
  const { page } = ben;
  // Ben is not a member, and the address opens the thread directly, so the offer to join must
  // stand in the thread too.
  await page.goto(`/app/chat/${id}?thread=${first}`);
  const thread = page.getByRole('complementary', { name: 'Thread' });
  await thread.getByRole('button', { name: 'Join #tea' }).click();
  await expect(composer(page, 'Reply in the thread…')).toBeVisible();
  await composer(page, 'Reply in the thread…').fill('Me too');
  // Whoever is out again, by another window or a colleague, is told.
  expect((await ben.api.post(`/api/v1/chat/conversations/${id}/leave`)).ok()).toBe(true);
  // Thread and channel may both offer to join, and a strict lookup fails on two matches; hence
  // `first`.
  await expect(page.getByRole('button', { name: 'Join #tea' }).first()).toBeVisible();
  await page.goto(`/app/chat/${id}`);
  // Joined by key this time. The focus goes to the heading, and what is typed from there still has
  // to reach the text box.
  await page.getByRole('button', { name: 'Join #tea' }).press('Enter');
  await expect(page.getByRole('heading', { name: '#tea', exact: true })).toBeFocused();
  await page.keyboard.type('And me');
  await expect(composer(page, 'Message #tea')).toHaveValue('And me');
});

test('whoever reads further up learns what came, and comes back with one press', async ({ team }) => {
  const [ann, ben] = [await team.join('Ann'), await team.join('Ben')];
  const id = makeConversation([ann, ben], { name: 'tea' });
  talk(id, ben.membershipId, 40);
  const { page } = ann;
  await page.goto(`/app/chat/${id}`);
  // Waits until the view has settled at the end; scrolling up sooner would not start from the
  // latest message.
  await expect(row(page, 'Message 40')).toBeInViewport();
  const back = page.getByRole('button', { name: 'Jump to latest' });
  await expect(back).toBeHidden();
  await page.getByRole('log').hover();
  // If only a little.
  await page.mouse.wheel(0, -50);
  // Sent after the small scroll up, so it arrives below the visible part: the button counts it,
  // and the view stays where it is.
  const said = ben.api.post(`/api/v1/chat/conversations/${id}/messages`, {
    data: { text: 'Is there any left?', clientKey: crypto.randomUUID() },
  });
  expect((await said).ok()).toBe(true);
  await expect(back).toContainText('1');
  await expect(row(page, 'Is there any left?')).not.toBeInViewport();
  await expectAccessible(page);
  await back.click();
  await expect(row(page, 'Is there any left?')).toBeInViewport();
  // The arrow keys below start from this focused message, so the focus matters as much as the
  // scrolling.
  await expect(row(page, 'Is there any left?')).toBeFocused();
  await expect(back).toBeHidden();
  // By the keys, messages and text box lie one above the other.
  await page.keyboard.press('ArrowDown');
  await expect(composer(page, 'Message #tea')).toBeFocused();
  await page.keyboard.press('ArrowUp');
  await expect(row(page, 'Is there any left?')).toBeFocused();
  await page.keyboard.press('Enter');
  await expect(page.getByRole('menuitem', { name: 'Reply in thread' })).toBeVisible();
});
