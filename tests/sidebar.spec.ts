/*
 * Tries the sidebar and the organization menu in a real browser: which links people see, and what
 * becomes of unfinished work when they change organization or sign out. Most of the longer tests
 * hold a request back with a promise, act while it is pending, and then let it go, so their order
 * of steps is what they test. Where two windows are used, they belong to one browser context and
 * so share the sign-in and the storage. What happens in one is therefore expected to show in the
 * other.
 */
import { randomUUID } from 'node:crypto';
import type { Page } from '@playwright/test';
import { makeOrganization, makePerson } from '#server/core/testing.ts';
import { makeConversation } from '#server/domains/chat/public/testing.ts';
import type { Me } from '#shared/records/me.ts';
import { expectAccessible } from './support/accessible.ts';
import { type Colleague, expect, type Team, test } from './support/test.ts';

const sidebar = (page: Page) => page.getByRole('complementary', { name: 'Sidebar' });
const linksIn = (page: Page, navigation: string) =>
  sidebar(page).getByRole('navigation', { name: navigation }).getByRole('link');
/**
 * Runs in the page and returns the names of the keys, not their values. Only keys with this prefix
 * count, so other things kept on the device do not disturb the checks.
 */
const keptOnDevice = (page: Page) =>
  page.evaluate(() => Object.keys(localStorage).filter((key) => key.startsWith('varno.home.')));

/** Ann, who also works at the florist's. */
async function joinTwice(team: Team): Promise<Colleague> {
  // The second membership is made with the same user id, which ties both organizations to one
  // sign-in. With a new user the menu would have no other organization to offer.
  const ann = await team.join('Ann');
  const { user } = (await (await ann.api.get('/api/v1/me')).json()) as Me;
  makePerson(makeOrganization('Florist'), 'Ann', 'admin', user.id);
  return ann;
}

/**
 * Returns right after the press, without waiting for the change, because a question may come up
 * instead. Callers wait for the menu button to bear the new name, or for the dialog.
 */
async function goTo(page: Page, organization: string): Promise<void> {
  await page.getByRole('button', { name: 'Switch organization' }).click();
  await page.getByRole('menuitem', { name: organization }).click();
}

/** Writes a message with a file that stays on its way until `letGo`. */
async function writeWithFile(page: Page, conversationId: string) {
  // The promise and the function that fulfils it are kept apart: the route waits for the one, the
  // test calls the other. Until then every upload from this page stays pending.
  const { promise: isLetGo, resolve: letGo } = Promise.withResolvers<void>();
  await page.route('**/api/v1/files', async (route) => {
    await isLetGo;
    // The page may have given it up by then.
    await route.continue().catch(() => {});
  });
  await page.goto(`/app/chat/${conversationId}`);
  const form = page.getByRole('form', { name: 'Message #tea' });
  await form.getByRole('textbox').fill('Here is the plan');
  // The listening starts before the click, because the event comes with it and would otherwise be
  // missed.
  const chooser = page.waitForEvent('filechooser');
  await form.getByRole('button', { name: 'Attach files' }).click();
  await (await chooser).setFiles({ name: 'plan.txt', mimeType: 'text/plain', buffer: Buffer.from('plan') });
  // Callers count on the file being under way when this returns; without the wait they could act
  // before the upload had begun.
  await expect(form.getByText('Uploading…')).toBeVisible();
  return { form, letGo };
}

/** The same in a window beside the one that a test works in. */
async function writeInOtherWindow(team: Team, ann: Colleague) {
  // `page` is the window where the test acts, while `form` belongs to `other`, where the file is
  // under way. Letting go ends the upload in that second window only.
  const { page } = ann;
  const tea = makeConversation([ann, await team.join('Ben')], { name: 'tea' });
  const other = await page.context().newPage();
  return { page, other, ...(await writeWithFile(other, tea)) };
}

test('a colleague’s message is counted without a reload', async ({ team }) => {
  const ann = await team.join('Ann');
  const ben = await team.join('Ben');
  const tea = makeConversation([ann, ben], { name: 'tea' });
  await ann.page.goto('/app/inbox');
  await expect(linksIn(ann.page, 'Team chat')).toHaveText(['tea', 'Browse channels']);
  const posted = await ben.api.post(`/api/v1/chat/conversations/${tea}/messages`, {
    data: { text: 'Tea is ready', clientKey: randomUUID() },
  });
  expect(posted.status()).toBe(200);
  // There is one link more than before. In the first, name and count stand side by side without a
  // space, "tea1", while the name that is read aloud is "tea 1 unread", as the next check shows.
  await expect(linksIn(ann.page, 'Team chat')).toHaveText(['tea1', 'tea, 1 unread', 'Browse channels']);
  await expect(sidebar(ann.page).getByRole('link', { name: 'tea 1 unread' })).toBeVisible();
});

test('the open one of many conversations is in sight, and Tab leads there', async ({ team }) => {
  const ann = await team.join('Ann');
  // Numbering from 10 keeps every number at two digits, so no name is part of another. Place 55 is
  // therefore "room-65"; with single digits, a search for "room-6" would find that one as well.
  const ids = Array.from({ length: 60 }, (_, place) =>
    makeConversation([ann], { name: `room-${place + 10}` }),
  );
  await ann.page.goto(`/app/chat/${ids[55]}`);
  const link = ann.page.getByRole('link', { name: 'room-65' });
  await expect(link).toBeInViewport();
  // With a tabIndex of 0 the link can be reached by Tab. Being in sight is not enough for those
  // who use the keyboard.
  await expect(link).toHaveJSProperty('tabIndex', 0);
});

test('a guest sees the conversations they are in, and few places', async ({ team }) => {
  const gus = await team.join('Gus', 'guest');
  // The guest is not in this one, so it must not appear in the list; only the private one made
  // next does.
  makeConversation([await team.join('Ann')], { name: 'tea' });
  makeConversation([gus], { name: 'parts', private: true });
  const { page } = gus;
  await page.goto('/app/search');
  await expect(linksIn(page, 'Team chat')).toHaveText(['parts']);
  await expect(linksIn(page, 'Main')).toHaveText(['Search']);
  await expect(linksIn(page, 'Settings')).toHaveText(['Notifications', 'Appearance', 'Language']);
  await expectAccessible(page);
});

test('the organization menu leads to the person’s other organizations', async ({ team }) => {
  const { page } = await joinTwice(team);
  await page.goto('/app/language');
  await page.getByRole('button', { name: 'Organization: Test company. Switch organization' }).click();
  await expectAccessible(page);
  await page.getByRole('menuitem', { name: 'Florist' }).click();
  await expect(page.getByRole('button', { name: 'Organization: Florist.' })).toContainText('Administrator');
  // The change leads to the start page and does not stay on the language page, where the person
  // was before.
  await expect(page).toHaveURL('/app');
});

test('whoever goes to another organization is asked about a file on its way, and finds it again with their words', async ({
  team,
}) => {
  const ann = await joinTwice(team);
  const { page } = ann;
  const tea = makeConversation([ann, await team.join('Ben')], { name: 'tea' });
  const { form, letGo } = await writeWithFile(page, tea);

  await goTo(page, 'Florist');
  const question = page.getByRole('dialog', { name: 'Leave and lose what is not finished?' });
  await expect(question).toBeVisible();
  await expectAccessible(page);
  // Cancel keeps the person in the organization and the upload alive, so the file can arrive once
  // it is let go.
  await question.getByRole('button', { name: 'Cancel' }).click();
  letGo();
  await expect(form.getByText('Uploading…')).toBeHidden();
  await expect(form.getByText('plan.txt')).toBeVisible();

  // Now it is nothing that one could lose.
  await goTo(page, 'Florist');
  await expect(page.getByRole('button', { name: 'Organization: Florist.' })).toBeVisible();
  await goTo(page, 'Test company');
  await expect(page.getByRole('button', { name: 'Organization: Test company.' })).toBeVisible();
  // The words were never sent, and the page was left twice. Both they and the file have to come
  // back from what was kept.
  await page.goto(`/app/chat/${tea}`);
  await expect(form.getByRole('textbox')).toHaveValue('Here is the plan');
  await expect(form.getByText('plan.txt')).toBeVisible();
});

test('a file on its way in another window waits there until its person is back in its organization', async ({
  team,
}) => {
  const { page, other, form, letGo } = await writeInOtherWindow(team, await joinTwice(team));

  await page.goto('/app');
  await goTo(page, 'Florist');
  await expect(page.getByRole('button', { name: 'Organization: Florist.' })).toBeVisible();
  // The file is let go only after the organization has changed, so it ends its way while its
  // person is elsewhere.
  letGo();
  await expect(other.getByText('Something you began in Test company is not finished')).toBeVisible();
  // The second window follows the change made in the first, without a press of its own.
  await expect(other.getByRole('button', { name: 'Organization: Florist.' })).toBeVisible();

  // In the window itself nobody is asked, and nothing is lost.
  await goTo(other, 'Test company');
  await other.getByRole('link', { name: 'tea', exact: true }).click();
  await expect(form.getByRole('textbox')).toHaveValue('Here is the plan');
  await expect(form.getByText('plan.txt')).toBeVisible();
  await expect(form.getByText('Uploading…')).toBeHidden();
  // Sending shows that the file is really there and can be used, not merely named in the form.
  await form.getByRole('button', { name: 'Send', exact: true }).click();
  await expect(other.getByRole('log').getByText('plan.txt')).toBeVisible();
});

test('a message whose file was on its way goes out once its writer is back in its organization', async ({
  team,
}) => {
  const { page, other, form, letGo } = await writeInOtherWindow(team, await joinTwice(team));
  // Sent while the file is still under way. The box empties at once, so from here on the message
  // no longer depends on the form.
  await form.getByRole('button', { name: 'Send', exact: true }).click();
  await expect(form.getByRole('textbox')).toHaveValue('');

  await page.goto('/app');
  await goTo(page, 'Florist');
  await expect(other.getByText('Something you began in Test company is not finished')).toBeVisible();
  letGo();
  // Passes at once if the words are not there, so it is a look at this moment and not a wait. The
  // checks at the end show that the message did go out.
  await expect(other.getByText('was not sent')).toBeHidden();
  await goTo(other, 'Test company');
  await other.getByRole('link', { name: 'tea', exact: true }).click();
  const sent = other.getByRole('log').getByRole('link', { name: /plan.txt/ });
  await expect(sent).toBeVisible();
  // Exactly one: coming back must not send the message a second time.
  await expect(other.getByRole('log').getByText('Here is the plan')).toHaveCount(1);
});

test('what a notice offers is done in the organization that it is about', async ({ team }) => {
  const ann = await joinTwice(team);
  const { page } = ann;
  const tea = makeConversation([ann, await team.join('Ben')], { name: 'tea' });
  const other = await page.context().newPage();
  const left = Promise.withResolvers<void>();
  // The sending hangs until `left` is fulfilled and then breaks off as if the line had failed.
  // This lets the failure come after the writer has gone to another page.
  await page.route('**/messages', async (route) => {
    await left.promise;
    await route.abort();
  });
  await page.goto(`/app/chat/${tea}`);
  const box = page.getByRole('textbox', { name: 'Message #tea' });
  await box.fill('Tea is ready');
  await box.press('Enter');
  await page.getByRole('link', { name: 'My work', exact: true }).click();
  await other.goto('/app');
  left.resolve();
  await expect(page.getByText('Your message in #tea was not sent.')).toBeVisible();

  await goTo(other, 'Florist');
  await expect(page.getByRole('button', { name: 'Organization: Florist.' })).toBeVisible();
  // The notice is about the other organization, so its button has to change back first and then
  // open the conversation. The two checks below follow that order.
  await page.getByRole('button', { name: 'Show', exact: true }).click();
  await expect(page.getByRole('button', { name: 'Organization: Test company.' })).toBeVisible();
  await expect(page.getByRole('log').getByText('Tea is ready')).toBeVisible();
});

test('whoever signs out is asked about a file on its way in another window', async ({ team }) => {
  const { page, form, letGo } = await writeInOtherWindow(team, await team.join('Ann'));
  // On a slow line the press comes before what asks.
  const pressed = Promise.withResolvers<void>();
  // Listens before the page opens, so the request for this script cannot be missed, whenever it
  // comes.
  const fetched = page.waitForRequest('**/sign-out-questions*.js');
  await page.route('**/sign-out-questions*.js', async (route) => {
    await pressed.promise;
    await route.continue();
  });
  await page.goto('/app');
  await page.getByRole('button', { name: 'Your account' }).click();
  // The script has been asked for but is held by the route, so the press on "Sign out" surely
  // comes before it is there.
  await fetched;
  await page.getByRole('menuitem', { name: 'Sign out' }).click();
  const account = page.getByRole('button', { name: 'Your account' });
  // The press is not lost while the script is missing: the button says that something is going on,
  // and the question follows once the script arrives.
  await expect(account).toContainText('Signing out…');
  pressed.resolve();
  const question = page.getByRole('dialog', { name: 'Leave and lose what is not finished?' });
  await expect(question).toContainText('in another window');
  await expectAccessible(page);
  await question.getByRole('button', { name: 'Cancel' }).click();
  // After Cancel the account button has to return to its usual state, and the upload in the other
  // window goes on to its end.
  await expect(account).not.toContainText('Signing out…');
  letGo();
  await expect(form.getByText('Uploading…')).toBeHidden();
});

test('signing out leaves no conversations on the device, even if its answer is lost', async ({ team }) => {
  const { page } = await team.join('Ann');
  await page.route('**/session/logout', async (route) => {
    // The request reaches the server and is carried out, but its answer is never handed to the
    // page. So the person is signed out there while the page hears nothing.
    await route.fetch();
  });
  await page.goto('/app/inbox');
  // The list is kept some time after the page opens, so this waits for it. Without something on
  // the device first, the empty list at the end would prove nothing.
  await expect.poll(() => keptOnDevice(page)).toHaveLength(1);
  await page.getByRole('button', { name: 'Your account' }).click();
  await expectAccessible(page);
  await page.getByRole('menuitem', { name: 'Sign out' }).click();
  await expect(page.getByRole('heading', { name: 'You are signed out' })).toBeVisible();
  expect(await keptOnDevice(page)).toEqual([]);
});
