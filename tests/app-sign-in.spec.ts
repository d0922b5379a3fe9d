/** Signing in to an app: its own page, and the way through a browser. The whole way is in `desktop/sign-in.spec.ts`. */
import { randomBytes, randomUUID } from 'node:crypto';
import type { Page } from '@playwright/test';
import { run, sql, write } from '#server/core/database.ts';
import { makeOrganization, makePerson } from '#server/core/testing.ts';
import { expectAccessible } from './support/accessible.ts';
import { expect, test } from './support/test.ts';

/** Where an app on a Mac sends the browser. */
const START = `/api/auth/native/start?${new URLSearchParams({
  redirect_uri: 'halvovarno://auth',
  state: 'its-own-state',
  code_challenge: randomBytes(32).toString('base64url'),
  code_challenge_method: 'S256',
  intent: 'login',
  device: 'your Mac',
})}`;

/**
 * `exact` asks for the whole name, so a longer heading that merely contains it does not pass.
 */
const heading = (page: Page, name: string) => page.getByRole('heading', { name, exact: true });

/** What the page would open the app with. */
async function linkToApp(page: Page): Promise<Record<string, string>> {
  // A link without an address fails the test here, because new URL('') throws.
  const link = await page.getByRole('link', { name: 'Open Halvo Varno' }).getAttribute('href');
  // All parameters are returned, so a toEqual on the result also fails when the link carries one
  // too many.
  return Object.fromEntries(new URL(link ?? '').searchParams);
}

test('who is signed in nowhere signs in, and the app opens', async ({ page }) => {
  // A random name, so that the button found by it belongs to this run's person and to nobody left
  // by another test.
  const name = `Olga ${randomUUID()}`;
  makePerson(makeOrganization(), name);
  await page.goto(START);
  await page.getByRole('button', { name }).click();
  await expect(heading(page, 'Opening Halvo Varno…')).toBeVisible();
  // The state has to come back just as START sent it. The code differs each time, so only its type
  // is compared.
  expect(await linkToApp(page)).toEqual({ code: expect.any(String), state: 'its-own-state' });
  await expectAccessible(page);
  // A code alone is not enough to open the app: without a state the page shows another heading.
  await page.goto('/app/desktop-mail-connect?code=without-a-state');
  await expect(heading(page, 'Finish in the Halvo Varno app')).toBeVisible();
  await expectAccessible(page);
});

test('who is signed in in the browser is asked first, and can refuse', async ({ team }) => {
  const { page } = await team.join('Ann');
  await page.goto(START);
  // getByText finds parts of a text, so the sentence may go on after these words.
  await expect(page.getByText("You're signed in as Ann. Continue only if you just started")).toBeVisible();
  await expectAccessible(page);
  await page.getByRole('button', { name: 'Continue to the app' }).click();
  await expect(heading(page, 'Opening Halvo Varno…')).toBeVisible();
  expect(await linkToApp(page)).toHaveProperty('code');

  // Over the first tab lies the browser's question whether to open the app.
  const tab = await page.context().newPage();
  // The new tab shares the browser context, and with it Ann's session, so she is asked again here.
  await tab.goto(START);
  await tab.getByRole('button', { name: 'Cancel' }).click();
  await expect(heading(tab, 'Back to Halvo Varno')).toBeVisible();
  // A refusal goes back to the app too: with the same state, but an error in place of the code.
  expect(await linkToApp(tab)).toEqual({ error: 'access_denied', state: 'its-own-state' });

  // Opened directly after the refusal, with no START before it, the page has no sign-in to go on
  // with.
  await tab.goto('/app-sign-in');
  await expect(tab.getByText('This sign-in expired or was started somewhere else.')).toBeVisible();
  await expectAccessible(tab);
});

test('the app itself waits for the browser, and tells what went wrong', async ({ page }) => {
  // Runs before the page's own scripts, so the app finds the bridge from its first moment, as it
  // would inside the desktop app.
  await page.addInitScript(() => {
    let answer: (result: object) => void;
    const bridge = {
      onOpen: () => {},
      // The promise stays open and its resolve function is kept, which holds the page in its
      // waiting state until cancelSignIn answers.
      signIn: () => new Promise((resolve) => (answer = resolve)),
      // Cancelling is used here only to end the wait. The answer says `canceled: false` and brings
      // a message, so the page has to treat it as a failure and show it.
      cancelSignIn: () =>
        answer({ ok: false, canceled: false, message: 'Your browser could not be opened.' }),
    };
    Object.assign(window, { varnoDesktop: bridge });
  });
  await page.goto('/app');
  await expect(heading(page, 'Welcome to Halvo Varno')).toBeVisible();
  await expectAccessible(page);
  await page.getByRole('button', { name: 'Sign in' }).click();
  // The focus has to move to this text, not only the text appear.
  await expect(page.getByText('Finish signing in in your browser.')).toBeFocused();
  await expectAccessible(page);
  await page.getByRole('button', { name: 'Cancel' }).click();
  await expect(page.getByRole('alert')).toHaveText('Your browser could not be opened.');
  await expectAccessible(page);
});

test('another account can be chosen, also after signing out', async ({ team }) => {
  const { page, api } = await team.join('Ann');
  // Ben only has to exist, so that there is another account to choose; his random name makes the
  // button unique.
  const { name } = await team.join(`Ben ${randomUUID()}`);
  await page.goto(START);
  // Breaks the first request only, and has to be in place before the first click. That click
  // fails, and the second shows that the button still works afterwards.
  await page.route('**/api/auth/native/switch', (route) => route.abort(), { times: 1 });
  const another = page.getByRole('button', { name: 'Use another account' });
  await another.click();
  await another.click();
  await expect(page.getByRole('button', { name })).toBeVisible();

  // Ends Ann's session through the API. The sign-in that START began must outlast this, as the
  // next page still offers to finish it.
  await api.post('/api/v1/session/logout');
  await page.goto('/signed-out');
  // "your Mac" is the `device` that START passed along.
  await expect(page.getByText('in the Halvo Varno app on your Mac.')).toBeVisible();
  await expectAccessible(page);
  await page.getByRole('button', { name: 'Sign in with another account' }).click();
  await page.getByRole('button', { name }).click();
  await expect(heading(page, 'Opening Halvo Varno…')).toBeVisible();
});

test('an organization that asks for an authenticator app asks for it before anything else', async ({
  team,
}) => {
  const { page, organizationId } = await team.join('Ann', 'owner');
  // Written straight to the database after Ann has joined, so the demand meets somebody who is
  // already signed in.
  write(() => run(sql`update organizations set authenticatorRequired = 1 where id = ${organizationId}`));
  await page.goto('/app/inbox');
  await expect(page.getByText('As Owner of Test company, you sign in with a code')).toBeVisible();
  await expectAccessible(page);
  await page.getByRole('button', { name: 'Continue with Halvo Account' }).click();
  await page.getByRole('button', { name: 'Yes, it is me' }).click();
  // Only now does the app itself appear; until the code step is done, the inbox address shows the
  // demand instead.
  await expect(page.locator('#main')).toBeVisible();
});

test('a page inside of another one signs in through a window, which closes by itself', async ({ page }) => {
  const name = `Olga ${randomUUID()}`;
  makePerson(makeOrganization(), name);
  // setContent keeps the address of the page it fills. Going to a plain page of the server first
  // lets the frame's relative `/app/inbox` resolve to that server.
  await page.goto('/api/health');
  await page.setContent(
    '<html lang="en"><title>Host</title><main aria-label="Host"><h1>Host</h1><iframe src="/app/inbox" title="Varno" width="900" height="700"></iframe></main>',
  );
  const frame = page.frameLocator('iframe');
  await expect(frame.getByRole('heading', { name: 'Sign in to Halvo Varno' })).toBeVisible();
  await expectAccessible(page);
  // Begins to listen before the click and is awaited after it; a popup that opens at once could
  // otherwise be missed.
  const opening = page.waitForEvent('popup');
  await frame.getByRole('button', { name: 'Sign in' }).click();
  const popup = await opening;
  await expect(frame.getByRole('button', { name: 'Open the sign-in window again' })).toBeVisible();
  await popup.getByRole('button', { name }).click();
  // The test does not reload the frame: it has to notice by itself that the popup signed in.
  await expect(frame.locator('#main')).toBeVisible();
  // The popup closes in its own time, so this asks repeatedly and not just once.
  await expect.poll(() => popup.isClosed()).toBe(true);
});
