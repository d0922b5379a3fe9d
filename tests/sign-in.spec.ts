/*
 * Takes a browser through the ways in and out of the application: signing in, choosing among
 * organizations, a first load that fails, signing out, and a session that runs out. The first two
 * tests write their people straight into the database and pick them by name on the sign-in page;
 * the others get theirs from the `team` fixture. Failures are staged by intercepting requests, and
 * expiry by changing the sessions table. Names that are looked up on the sign-in page carry a
 * random UUID, so that a button found by name belongs to one person.
 */
import { randomUUID } from 'node:crypto';
import type { Page } from '@playwright/test';
import { SESSION_LIFE_MS } from '#server/core/accounts.ts';
import { fromNow } from '#server/core/clock.ts';
import { run, sql, write } from '#server/core/database.ts';
import { makeOrganization, makePerson } from '#server/core/testing.ts';
import { makeConversation } from '#server/domains/chat/public/testing.ts';
import type { Me } from '#shared/records/me.ts';
import { expectAccessible } from './support/accessible.ts';
import { expect, test } from './support/test.ts';

/** Where the screens of an organization show. */
const frame = (page: Page) => page.locator('#main');

/** Opens the inbox signed out and chooses a person on the page that the browser is taken to. */
async function signInAs(page: Page, name: string): Promise<void> {
  // Waits for the commit and no longer, since a signed-out page moves on by itself and may be gone
  // before its load event.
  await page.goto('/app/inbox', { waitUntil: 'commit' });
  await page.getByRole('button', { name }).click();
}

test('signing in leads back to where one was going', async ({ page }) => {
  const name = `Olga ${randomUUID()}`;
  makePerson(makeOrganization(), name, 'owner');
  // The browser stays on the page for once, which is otherwise gone before one can read it.
  await page.route('**/api/auth/login?*', (route) => route.fulfill({ status: 204 }), { times: 1 });
  // Listening starts before the navigation, as the request can go out before `goto` returns. The
  // 204 holds for one request, so the real sign-in further down gets through.
  const leaving = page.waitForRequest('**/api/auth/login?*');
  await page.goto('/app/inbox', { waitUntil: 'commit' });
  await leaving;
  await expect(page.getByText('Taking you to Halvo Account…')).toBeVisible();
  await signInAs(page, name);
  await expect(frame(page)).toBeVisible();
  await expect(page).toHaveURL('/app/inbox');
});

test('who works in several organizations chooses one, also after a failure', async ({ page }) => {
  const name = `Mia ${randomUUID()}`;
  const { userId } = makePerson(makeOrganization('Bakery'), name, 'owner');
  // The same `userId` gives one person several memberships, which is what brings up the choice.
  makePerson(makeOrganization('Florist'), name, 'staff', userId);
  makePerson(makeOrganization('Harbour'), name, 'guest', userId);
  await signInAs(page, name);
  await expect(page.getByRole('heading', { name: 'Choose an organization' })).toBeVisible();
  await expect(page.getByRole('button', { name: 'Harbour Guest' })).toBeVisible();

  // Fails the first choice only: the same button has to work on the next press, without signing in
  // anew.
  await page.route('**/me/active-organization', (route) => route.abort(), { times: 1 });
  await page.getByRole('button', { name: 'Florist Staff' }).click();
  await expect(page.getByRole('alert')).toContainText('Check your connection and try again.');
  await expectAccessible(page);

  await page.getByRole('button', { name: 'Florist Staff' }).click();
  await expect(frame(page)).toBeVisible();
  // `page.request` shares the cookies of the page, so the server itself says which organization
  // this session ended up in.
  const me = (await (await page.request.get('/api/v1/me')).json()) as Me;
  expect(me.organization?.name).toBe('Florist');
});

test('a first load that fails is told, and tried again', async ({ team }) => {
  const { page } = await team.join('Ann');
  // The route reads this at each request, so setting it to false later brings the server back
  // without removing the route.
  let isDown = true;
  await page.route('**/api/v1/me', (route) => (isDown ? route.fulfill({ status: 503 }) : route.continue()));
  await page.goto('/app/inbox');
  const tryAgain = page.getByRole('button', { name: 'Try again' });
  // Pressed while the server is still down: the retry fails too, and the focus has to land on the
  // alert.
  await tryAgain.click();
  await expect(page.getByRole('alert')).toBeFocused();
  await expectAccessible(page);
  // With a press or by itself, whichever comes first.
  isDown = false;
  await expect(frame(page)).toBeVisible();
});

test('signing out ends the session, and says so only then', async ({ team }) => {
  const { page, api } = await team.join('Ann');
  // Opening the address does not sign anyone out. The session is still alive here, so the page
  // must not claim otherwise until the button is pressed.
  await page.goto('/signed-out');
  await expect(page.getByRole('heading', { name: 'Signing out did not finish' })).toBeVisible();
  await page.getByRole('button', { name: 'Sign out' }).click();
  await expect(page.getByRole('heading', { name: 'You are signed out' })).toBeVisible();
  await expectAccessible(page);
  expect((await api.get('/api/v1/me')).status()).toBe(401);
});

test('a session that runs out leads to the sign-in, and back to the words that were not sent', async ({
  team,
}) => {
  const ann = await team.join(`Ann ${randomUUID()}`);
  const { page } = ann;
  const id = makeConversation([ann], { name: 'tea' });
  await page.goto(`/app/chat/${id}`);
  const box = page.getByRole('textbox', { name: 'Message #tea' });
  await box.fill('Half a sentence');
  // The page learns of it when it saves the draft.
  const longAgo = fromNow(-SESSION_LIFE_MS);
  // Puts the creation exactly one session life back and clears the last visit, so that no recent
  // time is left in the row.
  write(() => run(sql`update sessions set createdAt = ${longAgo}, lastSeenAt = null`));
  await page.getByRole('button', { name: ann.name }).click();
  await expect(page).toHaveURL(`/app/chat/${id}`);
  await expect(box).toHaveValue('Half a sentence');
});
