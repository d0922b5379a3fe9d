/** The list of messages: what is on its way, what comes, and what one reads meanwhile. */
import type { Locator, Page, Route } from '@playwright/test';
import { makeConversation, talk } from '#server/domains/chat/public/testing.ts';
import type { ChatSidebar } from '#shared/records/chat.ts';
import { expectAccessible } from './support/accessible.ts';
import { type Colleague, expect, test } from './support/test.ts';

const list = (page: Page) => page.getByRole('log', { name: 'Messages in #tea' });
/**
 * The text must match one element in full: "Message 12" would otherwise also find "Message 120".
 * Whatever else the row says, such as "Sending…", does not get in the way.
 */
const row = (page: Page, text: string) =>
  list(page)
    .getByRole('listitem')
    .filter({ has: page.getByText(text, { exact: true }) });
const button = (page: Page, name: string) => page.getByRole('button', { name, exact: true });
/** To the pixel: what stands still may be off by a part of one. */
const expectAt = async (element: Locator, top: number) =>
  expect(Math.abs((await topOf(element)) - top)).toBeLessThan(1);
/** Where people see it: what moves between two frames, and back, has not moved. */
const topOf = (element: Locator) =>
  element.evaluate(
    (row) =>
      new Promise<number>((resolve) => {
        // The first callback still runs before the next frame is drawn, the second one after it.
        // By then the page has had its chance to correct its scrolling. The result is the distance
        // from the top of the window.
        requestAnimationFrame(() => requestAnimationFrame(() => resolve(row.getBoundingClientRect().top)));
      }),
  );

async function send(page: Page, text: string): Promise<void> {
  const box = page.getByRole('form', { name: 'Message #tea' }).getByRole('textbox');
  await box.fill(text);
  await box.press('Enter');
}

test('a message that is held up counts as not sent after 20 seconds, and arrives once when it gets through', async ({
  team,
}) => {
  const [ann, ben] = [await team.join('Ann'), await team.join('Ben')];
  const id = makeConversation([ann, ben], { name: 'tea' });
  const { page } = ann;
  // Comes before the page is opened, so that the timers of the page run on this clock and 20
  // seconds can pass at once.
  await page.clock.install();
  for (const one of [page, ben.page]) await one.goto(`/app/chat/${id}`);
  // Keeps the first request in hand: the handler neither lets it go nor refuses it until the test
  // does. With "times" at 1, later attempts pass freely.
  const held = Promise.withResolvers<Route>();
  await page.route(`**/conversations/${id}/messages`, (route) => held.resolve(route), { times: 1 });
  await send(page, 'The kettle is on.');
  await expect(row(page, 'The kettle is on.')).toContainText('Sending…');
  await page.clock.fastForward(20_000);
  await expect(row(page, 'The kettle is on.')).toContainText('Not sent.');
  await expectAccessible(page);

  // The second attempt, which goes by itself, and the held one both get through.
  await (await held.promise).continue();
  await expect(row(ben.page, 'The kettle is on.')).toBeVisible();
  // A second message shows that sending goes on as usual after the one that was held up.
  await send(page, 'Two sugars?');
  await expect(row(ben.page, 'Two sugars?')).toBeVisible();
  await expect(page.getByText(/Sending…|Not sent\./)).toHaveCount(0);
  // The same words reached the server twice, and both the sender and the reader must still see one
  // row.
  for (const one of [page, ben.page]) await expect(row(one, 'The kettle is on.')).toHaveCount(1);
});

test('words that did not arrive are still there after leaving, and after a reload, until they do', async ({
  team,
}) => {
  const ann = await team.join('Ann');
  const id = makeConversation([ann], { name: 'tea' });
  const other = makeConversation([ann], { name: 'milk' });
  const { page } = ann;
  await page.goto(`/app/chat/${id}`);
  // The pattern has no question mark and so matches the sending, not the loading of the list,
  // which asks with "?limit=50". The conversation still opens while nothing can be sent.
  await page.route(`**/conversations/${id}/messages`, (route) => route.abort());
  await send(page, 'The kettle is on.');
  await expect(row(page, 'The kettle is on.')).toContainText('Not sent.');
  await page.getByRole('link', { name: 'milk' }).first().click();
  // Waits until the other conversation is there. Before that, the absence of the unsent message
  // would say nothing.
  await expect(page.getByRole('log', { name: 'Messages in #milk' })).toBeAttached();
  await expect(page.getByText(/Not sent\./)).toBeHidden();
  // This time the app starts in the other conversation, so the words have to come from what the
  // browser has stored and not from the memory of the page.
  await page.goto(`/app/chat/${other}`);
  await page.getByRole('link', { name: 'tea' }).first().click();
  await expect(row(page, 'The kettle is on.')).toContainText('Not sent.');
  await expect(button(page, 'Try again')).toBeVisible();
  await page.reload();
  await expect(row(page, 'The kettle is on.')).toContainText('Not sent.');
  await page.unrouteAll();
  // It goes by itself.
  await expect(page.getByText(/Not sent\./)).toBeHidden({ timeout: 15_000 });
  await page.reload();
  // After another reload the row is there once, as a message that has arrived: no stored copy may
  // appear beside it.
  await expect(row(page, 'The kettle is on.')).toHaveCount(1);
  await expect(page.getByText(/Not sent\./)).toBeHidden();
});

test('files wait with their words, whichever window comes next, and leave all of them with their message', async ({
  team,
}) => {
  const ann = await team.join('Ann');
  const { page } = ann;
  await page.goto(`/app/chat/${makeConversation([ann], { name: 'tea' })}`);
  // The wait begins before the click, or a chooser that opens at once would be missed.
  const chosen = page.waitForEvent('filechooser');
  await button(page, 'Attach files').click();
  const file = { mimeType: 'text/plain', buffer: Buffer.from('Plan') };
  await (await chosen).setFiles(['plan.txt', 'old plan.txt'].map((name) => ({ name, ...file })));
  const waiting = (one: Page) => one.getByRole('list', { name: 'Files to send' }).getByRole('listitem');
  // "Plan" is four bytes long, and both files carry it. Seeing the size twice shows that both are
  // in the list before the page is reloaded.
  await expect(waiting(page).filter({ hasText: '4 B' })).toHaveCount(2);
  await page.reload();
  await expect(waiting(page)).toHaveCount(2);

  // A page of the same context shares its storage, as a second window of one browser does. What is
  // removed in it has to disappear from the first one too.
  const second = await page.context().newPage();
  await second.goto(page.url());
  await second.getByRole('button', { name: 'Remove old plan.txt' }).click();
  await expect(waiting(page)).toHaveCount(1);
  // The first window shows something else while the message goes out, so it cannot count on having
  // watched it leave. Coming back, it must not offer the file again.
  await page.getByRole('link', { name: 'Inbox' }).first().click();
  await send(second, 'Here is the plan.');
  await expect(row(second, 'Here is the plan.')).toContainText('plan.txt');
  await page.goBack();
  await expect(row(page, 'Here is the plan.')).toContainText('plan.txt');
  await expect(waiting(page)).toHaveCount(0);
});

test('a second window leaves a message to the one that sends it, and takes over when that one is gone', async ({
  team,
}) => {
  const ann = await team.join('Ann');
  const id = makeConversation([ann], { name: 'tea' });
  const { page } = ann;
  await page.goto(`/app/chat/${id}`);
  // The file never gets anywhere, and the words of the other message neither.
  await page.route(/\/(files|file-arrivals|messages)(\?|$)/, (route) =>
    route.request().method() === 'POST' ? undefined : route.continue(),
  );
  const chosen = page.waitForEvent('filechooser');
  await button(page, 'Attach files').click();
  await (await chosen).setFiles({ name: 'plan.txt', mimeType: 'text/plain', buffer: Buffer.from('Plan') });
  await send(page, 'Here is the plan.');
  await expect(row(page, 'Here is the plan.')).toContainText('Sending…');

  const second = await page.context().newPage();
  await second.goto(`/app/chat/${id}`);
  // The route belongs to the first page alone, so this window can send. It must do so without
  // taking over the message that the first is still busy with.
  await send(second, 'Two sugars?');
  await expect(row(second, 'Two sugars?')).toBeVisible();
  await expect(row(second, 'Here is the plan.')).toHaveCount(0);
  // What the first window is sending may not turn up here as a draft either.
  await expect(second.getByRole('form', { name: 'Message #tea' }).getByRole('textbox')).toHaveValue('');

  await send(page, 'The kettle is on.');
  await expect(row(page, 'The kettle is on.')).toContainText('Sending…');
  // With the first window gone, nobody is sending its two messages any more, and the second has to
  // take them on. Words alone can be sent from there. The file was never handed over, so its
  // message is marked instead of going out without it.
  await page.close();
  await expect(row(second, 'The kettle is on.')).toBeVisible();
  await expect(row(second, 'Here is the plan.')).toContainText('These files did not go along.');
  // One message is left unsent and none is under way: the kettle has arrived, and the plan waits
  // for its writer to decide.
  await expect(second.getByText(/Not sent\./)).toHaveCount(1);
  await expect(second.getByText('Sending…')).toHaveCount(0);
});

/** Safari moves what one reads when something grows below it. */
function withoutAnchors() {
  // Both halves are needed. This line tells the page's own code that the browser lacks whatever it
  // asks about, and the style sheet below really switches off the browser's holding on. With one
  // of them missing, code and browser would disagree.
  CSS.supports = () => false;
  const style = new CSSStyleSheet();
  style.replaceSync('* { overflow-anchor: none !important }');
  document.adoptedStyleSheets = [style];
}

for (const browser of ['a browser that holds on to it', 'Safari']) {
  test(`earlier messages, new ones and pictures that grow move nothing that one reads in ${browser}`, async ({
    team,
  }) => {
    const [ann, ben] = [await team.join('Ann'), await team.join('Ben')];
    const id = makeConversation([ann, ben], { name: 'tea' });
    talk(id, ben.membershipId, 120);
    const { page } = ann;
    // An init script runs before the scripts of the page, so their first question to the browser
    // already gets the changed answer.
    if (browser === 'Safari') await page.addInitScript(withoutAnchors);
    // Caught from the very first request on, to show that a visit loads 50 messages and not the
    // whole conversation.
    const first = page.waitForRequest(`**/conversations/${id}/messages?*`);
    await page.goto(`/app/chat/${id}`);
    expect(new URL((await first).url()).search).toBe('?limit=50');
    await expect(row(page, 'Message 120')).toBeInViewport();

    await button(page, 'Show earlier messages').scrollIntoViewIfNeeded();
    // Of 120 messages the first load brings 71 to 120, so 73 is near the top. The next 50 are 21
    // to 70 and go in above it, which would push it down if nothing made up for their height.
    const before = await topOf(row(page, 'Message 73'));
    await button(page, 'Show earlier messages').click();
    await expect(row(page, 'Message 21')).toBeAttached();
    await expectAt(row(page, 'Message 73'), before);

    await ben.page.goto(`/app/chat/${id}`);
    await send(ben.page, 'The kettle is on.');
    await expect(row(page, 'The kettle is on.')).toBeAttached();
    // Stands for a picture that gets its height late. Message 110 is below the one being read, and
    // so is the new message before it, so neither may move Message 73.
    await row(page, 'Message 110').evaluate((element) => (element.style.paddingBlockEnd = '300px'));
    await expectAt(row(page, 'Message 73'), before);
    // As a picture arrives while somebody turns the wheel.
    await row(page, 'Message 110').evaluate((element) => {
      // The scrolling element is two levels above the list. Moving it and growing the row in one
      // go leaves no frame between them.
      element.closest('[role="log"]')?.parentElement?.parentElement?.scrollBy(0, 20);
      element.style.paddingBlockEnd = '600px';
    });
    // The 20 pixels the reader scrolled remain. The growth alone is made up for, so a correction
    // back to the old place would be wrong too.
    await expectAt(row(page, 'Message 73'), before - 20);

    await row(page, 'The kettle is on.').scrollIntoViewIfNeeded();
    await list(page).hover();
    // Far more than is left, so the list ends up at its very bottom. From there new messages are
    // followed, while above they left the reader alone.
    await page.mouse.wheel(0, 5000);
    await send(ben.page, 'Two sugars?');
    await expect(row(page, 'Two sugars?')).toBeInViewport();
    // The growth is now above the last message. Somebody at the bottom stays there, with the whole
    // of that message in sight.
    await row(page, 'The kettle is on.').evaluate((element) => (element.style.paddingBlockEnd = '300px'));
    await expect(row(page, 'Two sugars?')).toBeInViewport({ ratio: 1 });
  });
}

/**
 * Takes the first channel in the sidebar, so it suits tests in which the person has just one.
 * Without a channel the result is undefined, which equals no number.
 */
const unreadOf = async ({ api }: Colleague) =>
  ((await (await api.get('/api/v1/chat/sidebar')).json()) as ChatSidebar).channels[0]?.unread;

test('messages count as read once somebody looks', async ({ team }) => {
  const [ann, ben] = [await team.join('Ann'), await team.join('Ben')];
  // Read up to 10 of the 12 messages, so 2 are new.
  const id = makeConversation([ann, ben], { name: 'tea' }, { lastReadSeq: 10 });
  talk(id, ben.membershipId, 12);
  const { page } = ann;
  // In place before the page's own scripts run, so the page starts out hidden. It has to be
  // configurable, because the same property is defined a second time below.
  await page.addInitScript(() => {
    Object.defineProperty(document, 'visibilityState', { configurable: true, value: 'hidden' });
  });
  await page.goto(`/app/chat/${id}`);
  await expect(row(page, 'Message 12')).toBeInViewport();
  await expect(list(page).getByText('New messages')).toBeVisible();
  // The newest message is already on the screen, yet both still count as unread, since nobody is
  // looking at the page.
  expect(await unreadOf(ann)).toBe(2);
  await page.evaluate(() => {
    Object.defineProperty(document, 'visibilityState', { value: 'visible' });
    // Changing the property tells nobody. The page learns of it through this event, as it would
    // from the browser.
    document.dispatchEvent(new Event('visibilitychange'));
  });
  // Reading is reported to the server in its own time, so the count is asked for until it gets
  // there.
  await expect.poll(() => unreadOf(ann)).toBe(0);
});

test('whoever missed more than fits on the screen is at the first new message with one press', async ({
  team,
}) => {
  const [ann, ben] = [await team.join('Ann'), await team.join('Ben')];
  // With 120 of 320 read, 200 are new. The first load of 50 reaches back to Message 271, so 121 is
  // not on the page yet and the jump has to fetch it.
  const id = makeConversation([ann, ben], { name: 'tea' }, { lastReadSeq: 120 });
  const ids = talk(id, ben.membershipId, 320);
  const { page } = ann;
  await page.goto(`/app/chat/${id}`);
  await expect(row(page, 'Message 320')).toBeInViewport();
  await expectAccessible(page);
  await button(page, 'Jump to first new message').click();
  await expect(row(page, 'Message 121')).toBeFocused();
  await expect(list(page).getByText('New messages')).toBeInViewport();
  await expect(button(page, 'Jump to first new message')).toBeHidden();

  // The line stays for the visit, wherever one looks in between.
  await page.evaluate((hash) => (location.hash = hash), `msg-${ids[2]}`);
  await expect(row(page, 'Message 3')).toBeInViewport();
  await button(page, 'Jump to latest').click();
  await expect(row(page, 'Message 320')).toBeInViewport();
  // Everything has long been on the screen by now, the newest message included. The line still has
  // to stand before Message 121 and not move on with the reading.
  await button(page, 'Jump to first new message').click();
  await expect(list(page).getByText('New messages')).toBeInViewport();
});

test('a conversation stays where it is, however many others wait unread below the fold', async ({ team }) => {
  const [ann, ben] = [await team.join('Ann'), await team.join('Ben')];
  const { page } = ann;
  const names = Array.from({ length: 40 }, (_, place) => `van ${place}`);
  // Three messages each, of which one is read, leave two unread in 40 conversations: more links
  // than fit in the window.
  const ids = names.map((name) => makeConversation([ann, ben], { name }, { lastReadSeq: 1 }));
  for (const id of ids) talk(id, ben.membershipId, 3);
  await page.goto(`/app/chat/${ids[0]}`);
  // The last link shows that the whole list is there. A check before that might measure a page
  // that is still short.
  await expect(page.getByRole('link', { name: 'van 39' }).first()).toBeAttached();
  // The wheel turns over the box for writing, where a turn would move the page as a whole if that
  // were taller than the window.
  await page.getByRole('textbox', { name: 'Message #van 0' }).hover();
  await page.mouse.wheel(0, 600);
  // The height beyond the window must be exactly 0: the list of conversations scrolls within
  // itself and does not stretch the page.
  expect(await page.evaluate(() => document.documentElement.scrollHeight - innerHeight)).toBe(0);
});

test('with the keys alone, one changes and deletes a message and goes on from there', async ({ team }) => {
  const ann = await team.join('Ann');
  const id = makeConversation([ann], { name: 'tea' });
  talk(id, ann.membershipId, 2);
  const { page } = ann;
  await page.goto(`/app/chat/${id}`);
  await row(page, 'Message 2').focus();
  // Starts from a row that has focus, so whatever comes before must leave focus there.
  const choose = async (action: string) => {
    // The message's buttons come first, and the last of them opens its menu.
    for (let press = 0; press < 4; press += 1) await page.keyboard.press('Tab');
    // Both have to hold for the same element. If the number of buttons before the menu changes,
    // this fails here and not by pressing Enter on the wrong one.
    await expect(
      page.getByRole('button', { name: 'More actions' }).and(page.locator(':focus')),
    ).toBeVisible();
    await page.keyboard.press('Enter');
    await page.getByRole('menuitem', { name: action }).press('Enter');
  };
  await choose('Edit');
  await expect(page.getByRole('textbox', { name: 'Edit message' })).toBeFocused();
  // The words go on after the old text, so the cursor has to stand at its end: "Message 2", then
  // ", and", then " a half".
  await page.keyboard.type(', and');
  const changing = '**/api/v1/chat/messages/*';
  // Set for one time, so the first attempt to save fails and the next one, after more typing, gets
  // through.
  await page.route(changing, (route) => route.abort(), { times: 1 });
  await page.keyboard.press('Enter');
  await expect(page.getByRole('alert')).toContainText('Could not reach');
  // Whoever is told that it failed still writes there.
  await page.keyboard.type(' a half');
  await page.keyboard.press('Enter');
  // Saving closes the box and returns focus to the row, from which the next choice sets out.
  await expect(row(page, 'Message 2, and a half')).toBeFocused();
  await choose('Delete');
  await page.getByRole('dialog').getByRole('button', { name: 'Delete' }).press('Enter');
  // The row stays, with other words in it, and keeps the focus. From there the arrow key finds the
  // message before it.
  await expect(row(page, 'Message deleted')).toBeFocused();
  await page.keyboard.press('ArrowUp');
  await expect(row(page, 'Message 1')).toBeFocused();
});
