/** What people do with what was said: pass it on, find it again, make a ticket of it. And how they order their sidebar. */
import type { Page } from '@playwright/test';
import { get, sql, write } from '#server/core/database.ts';
import { addMessage } from '#server/domains/chat/public/add-message.ts';
import { makeConversation, talk } from '#server/domains/chat/public/testing.ts';
import { expectAccessible } from './support/accessible.ts';
import { loseAnswers } from './support/lose-answers.ts';
import { expect, test } from './support/test.ts';

/**
 * A regular expression is allowed too, for names that are not fixed. Playwright ignores exact for
 * those.
 */
const button = (page: Page, name: string | RegExp) => page.getByRole('button', { name, exact: true });
const message = (page: Page, text: string) => page.getByRole('listitem').filter({ hasText: text }).last();

/**
 * Opens the menu of one message and picks an entry. The menu button is looked for inside the
 * message, as other rows have one of the same name, while the entries are looked for on the whole
 * page.
 */
async function choose(page: Page, text: string, action: string) {
  await message(page, text).hover();
  await message(page, text).getByRole('button', { name: 'More actions' }).click();
  await page.getByRole('menuitem', { name: action }).click();
}

/**
 * Counts the rows in the database rather than on a page, so a message stored twice shows up even
 * if a page would draw it once.
 */
const countIn = (conversationId: string) =>
  get<{ count: number }>(sql`select count(*) as count from messages where conversationId = ${conversationId}`)
    ?.count;

test('a message goes to several places, once each, and stops where it cannot', async ({ team }) => {
  const [ann, ben] = [await team.join('Ann', 'admin'), await team.join('Ben')];
  // The names and the variables must stay in the same order. The cast turns the mapped array into
  // four definite strings.
  const [tea, plans, old, vans] = ['tea', 'plans', 'old', 'vans'].map((name) =>
    makeConversation([ann, ben], { name }),
  ) as [string, string, string, string];
  // The asterisks are markup: the page shows 'The van is back', and that is the text by which the
  // message is found below.
  write(() => addMessage(tea, { authorId: ben.membershipId, text: 'The *van* is back' }));
  await ben.page.goto(`/app/chat/${plans}`);
  const { page } = ann;
  await page.goto(`/app/chat/${tea}`);
  await choose(page, 'The van is back', 'Forward');
  const dialog = page.getByRole('dialog', { name: 'Forward message' });
  // The order decides the outcome. With #old in the middle, one place succeeds, one refuses and
  // one is not reached.
  for (const name of ['#plans', '#old', '#vans']) {
    await dialog.getByRole('checkbox', { name }).first().click();
  }
  await expectAccessible(page);
  await dialog.getByRole('textbox', { name: 'Add a note' }).fill('Look');
  // A click beside the sheet.
  await page.mouse.click(200, 300);
  // Cancel keeps the sheet as it was, with the three places and the note, on which the following
  // steps depend.
  await page
    .getByRole('dialog', { name: 'Discard your changes?' })
    .getByRole('button', { name: 'Cancel' })
    .click();
  // Archived only after it was chosen, so that the sheet still holds it and the refusal has to
  // come from the server.
  await ann.api.patch(`/api/v1/chat/conversations/${old}`, { data: { archived: true } });

  // The message arrives, but not the answer that says so.
  await loseAnswers(page, '**/forward');
  await button(page, 'Forward to 3').click();
  await expect(dialog.getByRole('alert')).toBeVisible();
  await page.unroute('**/forward');
  // The same three are sent again. #plans already got the message the first time, which the page
  // could not know, so the server must recognize the repetition.
  await button(page, 'Forward to 3').click();
  await expect(page.getByText('Forwarded to #plans. Not to #old or after it yet.')).toBeVisible();
  await expect(dialog.getByRole('alert')).toHaveText('This channel is archived.');
  // #plans has left the list because it is done. The refused place and the one behind it stay,
  // ready for another try.
  await expect(dialog.getByRole('list', { name: 'Chosen' }).getByRole('listitem')).toHaveText([
    '#old',
    '#vans',
  ]);
  await button(page, 'Remove #old').click();
  await button(page, 'Forward to #vans').click();
  await expect(dialog).toBeHidden();
  // #plans was asked for twice and holds one message, #old holds none, and #vans got its one after
  // #old was removed.
  expect([countIn(plans), countIn(old), countIn(vans)]).toEqual([1, 0, 1]);

  // Ben has had #plans open since before the forwarding, so the message has to arrive there
  // without loading. The note is what it is found by.
  const forwarded = message(ben.page, 'Look');
  await expect(forwarded.getByRole('blockquote')).toContainText('Forwarded from Ben in #tea');
  await forwarded.getByRole('link', { name: '#tea' }).click();
  // The pattern is open at its end, so the address may go on to name the message within the
  // conversation.
  await expect(ben.page).toHaveURL(new RegExp(`/app/chat/${tea}`));
});

test('words are found among messages, files and links, and lead to where they were said', async ({
  team,
}) => {
  const [ann, ben] = [await team.join('Ann'), await team.join('Ben')];
  const id = makeConversation([ann, ben], { name: 'tea' });
  write(() => {
    // Without a parent the message stands in the conversation itself; with one it is a reply in
    // that message's thread.
    const say = (text: string, parentId?: string) =>
      addMessage(id, { authorId: ben.membershipId, text, parentId });
    const first = say('Who has the cabinet key?');
    say('Abel has it', first);
    say('See https://cabs.example/prices');
  });
  // Sixty later messages push the first ones far up, so that finding them takes more than what the
  // page shows on opening.
  talk(id, ben.membershipId, 60);
  const { page } = ann;
  await page.goto(`/app/chat/${id}`);
  await button(page, 'Search in this conversation').click();
  const box = page.getByRole('searchbox', { name: 'Words or a name' });
  await expect(box).toBeFocused();
  await box.fill('ab');
  // The letters count inside words as well: 'cabinet', 'Abel' and 'cabs' make three messages, and
  // the address with 'cabs' makes one link. Each tab's text runs straight into its number.
  await expect(page.getByRole('tab')).toHaveText(['Conversation3', 'Files0', 'Links1']);
  await expectAccessible(page);

  await button(page, /The|Who has the cabinet key/).click();
  await expect(message(page, 'Who has the cabinet key?')).toBeInViewport();
  // This hit is a reply, so it has to open the thread, whereas the one before it scrolled the
  // conversation.
  await page.getByRole('tabpanel').getByRole('button', { name: 'Abel has it' }).click();
  await expect(page.getByRole('complementary', { name: 'Thread' }).getByText('Abel has it')).toBeVisible();
});

test('a message becomes a ticket, and a GIF says the rest', async ({ team }) => {
  const [ann, ben] = [await team.join('Ann'), await team.join('Ben')];
  const id = makeConversation([ann, ben], { name: 'tea' });
  // The line break matters: the first line alone is proposed as the subject.
  write(() => addMessage(id, { authorId: ben.membershipId, text: 'The van needs tyres\nbefore Friday' }));
  await ben.page.goto(`/app/chat/${id}`);
  const { page } = ann;
  await page.goto(`/app/chat/${id}`);
  await choose(page, 'The van needs tyres', 'Create a ticket from this');
  await expect(page.getByRole('textbox', { name: 'Subject' })).toHaveValue('The van needs tyres');
  // Ben is proposed because he wrote the message, not Ann, who makes the ticket.
  await expect(page.getByRole('combobox', { name: 'Give it to' })).toHaveValue(ben.membershipId);
  await expectAccessible(page);
  // Typed without clicking into a field. It replaces the proposed subject, so the field must have
  // the focus with its text selected.
  await page.keyboard.type('Tyres for the van');
  await page.keyboard.press('Escape');
  await choose(page, 'The van needs tyres', 'Create a ticket from this');
  // After reopening, the typed subject is still there and is no longer selected: the mark is added
  // to its end instead of replacing it.
  await page.keyboard.type('!');
  await expect(page.getByRole('textbox', { name: 'Subject' })).toHaveValue('Tyres for the van!');
  // A gate that keeps the request for the ticket waiting while Ann closes the dialog, opens it
  // again and types on.
  const line = Promise.withResolvers<void>();
  await page.route('**/ticket', (route) => line.promise.then(() => route.continue()));
  await button(page, 'Create ticket').click();
  await page.keyboard.press('Escape');
  await choose(page, 'The van needs tyres', 'Create a ticket from this');
  await page.keyboard.type('!');
  line.resolve();
  await expect(page.getByText(/^Ticket #\d+ made/)).toBeVisible();
  // The answer belongs to the dialog that was closed. Arriving late, it must neither close the new
  // one nor empty it, so both marks are still there.
  await expect(page.getByRole('textbox', { name: 'Subject' })).toHaveValue('Tyres for the van!!');
  await page.keyboard.press('Escape');
  await ben.page.getByText('was made from this message').getByRole('link').click();
  await expect(ben.page.getByText('Made from')).toBeVisible();
  // Back to the conversation, where the GIF has to appear for Ben.
  await ben.page.goBack();

  await button(page, 'Emoji and GIFs').click();
  await page.getByRole('tab', { name: 'GIFs' }).click();
  await page.getByRole('searchbox', { name: 'Search GIFs on KLIPY' }).fill('done');
  await expect(page.getByRole('heading', { name: 'GIFs for “done”' })).toBeVisible();
  await expectAccessible(page);
  await button(page, 'Send GIF: Done').click();
  await expect(ben.page.getByRole('img', { name: 'GIF: Done' })).toBeVisible();
});

test('channels are sorted into groups, and people pinned', async ({ team }) => {
  // Ben joins so that there is somebody to pin; nothing is done from his side.
  const [ann] = [await team.join('Ann'), await team.join('Ben')];
  // Two channels, so that one is left over when the other goes into the group.
  for (const name of ['tea', 'vans']) makeConversation([ann], { name });
  const { page } = ann;
  await page.goto('/app/chat');
  const sidebar = page.getByRole('navigation', { name: 'Team chat' });
  await sidebar.getByRole('link', { name: 'tea' }).click({ button: 'right' });
  await button(page, 'New group…').click();
  await page.getByRole('textbox', { name: 'Group name' }).fill('Daily');
  await expect(page.getByRole('checkbox', { name: 'tea' })).toBeChecked();
  await expectAccessible(page);
  await button(page, 'Make group with 1 channel').click();
  // The heading for the rest is 'Other channels' as long as there is a group, and becomes
  // 'Channels' again once the last one is deleted.
  await expect(sidebar.getByRole('heading')).toHaveText(['Daily', 'Other channels', 'Direct messages']);
  await button(page, 'Daily: group options').click();
  await page.getByRole('menuitem', { name: 'Delete group' }).click();
  await expect(sidebar.getByRole('heading')).toHaveText(['Channels', 'Direct messages']);

  await button(page, 'Message Ben').click({ button: 'right' });
  await page.getByRole('menuitem', { name: 'Pin Ben' }).click();
  // The name now says that he is pinned, and as names are matched whole, 'Message Ben' would no
  // longer find him. No conversation with him was made beforehand.
  await button(page, 'Message Ben, pinned').click();
  await expect(page.getByRole('form', { name: 'Message Ben' })).toBeVisible();
});
