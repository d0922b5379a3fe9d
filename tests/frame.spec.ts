/*
 * Drives the outer frame of the app in a real browser: what happens when a screen fails to load,
 * where addresses lead, how the sidebar and the phone layout behave, and what a late answer may do
 * to the page. Each test joins its own people through `team` and works on the `page` that `join`
 * gives back. Where the order of events matters, a test puts `page.route` in place first, then
 * acts, and lets the request go on at a moment it chooses. The checks on headings ask for focus as
 * well as text, since focus is what tells a keyboard user that the screen has changed.
 */
import { makeConversation } from '#server/domains/chat/public/testing.ts';
import { expectAccessible } from './support/accessible.ts';
import { expect, test } from './support/test.ts';

test('a screen that cannot open leaves the rest of the app working', async ({ team }) => {
  const { page } = await team.join('Ann');
  const notice = page.getByRole('alert').getByText('This screen could not open');
  // Has to stand before `goto`, because the script is asked for during the navigation. Only this
  // one script is aborted, so the frame around the screen still loads.
  await page.route('**/assets/language-page*.js', (route) => route.abort());
  await page.goto('/app/language');
  await expect(notice).toBeVisible();
  await expectAccessible(page);

  await page.getByLabel('Sidebar').getByRole('link', { name: 'Inbox' }).click();
  await expect(page.getByRole('heading', { name: 'Inbox', level: 1 })).toBeFocused();
  await expect(notice).toBeHidden();
  await expectAccessible(page);

  // With the abort lifted, going back has to fetch the script again. If the failure were
  // remembered, the notice would return in place of the Language heading.
  await page.unrouteAll();
  await page.goBack();
  await expect(page.getByRole('heading', { name: 'Language', level: 1 })).toBeFocused();
});

test('a guest is kept to the pages that are open to guests', async ({ team }) => {
  const { page } = await team.join('Gus', 'guest');
  await page.goto('/app/team');
  await expect(page).toHaveURL('/app');
  await expectAccessible(page);
  // The slash at the end is deliberate: the screen must open with it, and the address must keep
  // it.
  await page.goto('/app/language/');
  await expect(page.getByRole('heading', { name: 'Language', level: 1 })).toBeVisible();
  await expect(page).toHaveURL('/app/language/');
});

test('addresses that have moved lead on and leave no trace in the history', async ({ team }) => {
  const { page } = await team.join('Ann');
  await page.goto('/app/language');
  for (const [from, to] of [
    ['/app/crm', '/app/connections'],
    ['/connect/halvo-time?code=1', '/app/connect/halvo-time?code=1'],
    ['/app?q=invoice', '/app/inbox?q=invoice'],
    ['/app/no such page', '/app'],
    ['/nowhere', '/app'],
  ] as const) {
    await page.goto(from);
    await expect(page).toHaveURL(to);
  }
  // The last two addresses both end at `/app`, so one step back from where `/nowhere` led is
  // expected to show `/app` again.
  await page.goBack();
  await expect(page).toHaveURL('/app');
});

test('the sidebar is resized by keyboard and stays so', async ({ team }) => {
  const { page } = await team.join('Ann');
  const handle = page.getByRole('separator', { name: 'Sidebar width' });
  // `exact` is needed because "Sidebar" is also part of the handle's label, "Sidebar width". The
  // box is null while the sidebar is not shown, which counts as 0.
  const width = async () =>
    Math.round((await page.getByLabel('Sidebar', { exact: true }).boundingBox())?.width ?? 0);
  await page.goto('/app/inbox');
  const before = await width();
  await handle.press('ArrowRight');
  // One press is a step of 16: 268 becomes 284. This check waits for the change, and must come
  // first, because the measurement below it is taken once and not retried.
  await expect(handle).toHaveAttribute('aria-valuenow', '284');
  expect(await width()).toBe(before + 16);
  await page.reload();
  await expect(handle).toHaveAttribute('aria-valuenow', '284');
  // The double click undoes the stored width too: 284 goes back to the 268 it began with.
  await handle.dblclick();
  await expect(handle).toHaveAttribute('aria-valuenow', '268');
});

test('on a phone, Home says that nothing waits only once that is known', async ({ team }) => {
  const { page } = await team.join('Ann');
  await page.setViewportSize({ width: 390, height: 844 });
  // Keeps both requests waiting until `resolve`, so the time in which nothing is known yet lasts
  // as long as the checks need.
  const answer = Promise.withResolvers<void>();
  await page.route(/\/(tickets\/counts|chat\/sidebar)\b/, async (route) => {
    await answer.promise;
    await route.continue();
  });
  await page.goto('/app/home', { waitUntil: 'commit' });
  const places = page.getByRole('navigation', { name: 'Main', exact: true });
  await expect(places).toContainText('Tickets and chat');
  // A negated check passes as soon as the text is absent, so the one before it first makes sure
  // that the list is there. With 1 ms there is hardly any retrying, and a "Nothing" that shows for
  // a moment is not waited out.
  await expect(places).not.toContainText('Nothing', { timeout: 1 });
  answer.resolve();
  await expect(places).toContainText('Nothing new');
  await expect(places).toContainText('Nothing waiting on you');
});

test('on a narrow window Home, You and the bottom bar take over', async ({ team }) => {
  const ann = await team.join('Ann');
  const ben = await team.join('Ben');
  makeConversation([ann, ben], { name: 'tea' });
  const { page } = ann;
  const bar = page.getByRole('navigation', { name: 'Main (mobile)' });
  await page.goto('/app/home');
  // In a wide window `/app/home` leads to `/app`. Further down, at 390 pixels, the same address
  // stays as it is.
  await expect(page).toHaveURL('/app');
  await expect(bar).toBeHidden();
  await page.goto('/app/inbox');

  await page.setViewportSize({ width: 390, height: 844 });
  await expect(page.getByLabel('Sidebar', { exact: true })).toBeHidden();
  await bar.getByRole('link', { name: 'Home' }).click();
  await expect(page.getByRole('heading', { name: 'Home', level: 1 })).toBeFocused();
  await expect(page).toHaveTitle('Home · Halvo Varno');
  await expectAccessible(page);

  const organization = page.getByRole('link', { name: 'Test company. Organizations and settings' });
  await organization.click();
  await expect(page.getByRole('heading', { name: 'Ann', level: 1 })).toBeFocused();
  await expect(organization).toHaveAttribute('aria-expanded', 'true');
  await expectAccessible(page);
  // The same link opens and closes: the first press leads to Ann's page with `aria-expanded` set,
  // the second returns to Home.
  await organization.click();
  await expect(page).toHaveURL('/app/home');

  await page.getByRole('link', { name: 'tea' }).click();
  await expect(page).toHaveURL(/\/app\/chat\/./);
  await expect(bar).toBeHidden();

  await page.goto('/app/you');
  // Nothing is clicked here: the wider window alone must turn `/app/you` into `/app/organization`.
  await page.setViewportSize({ width: 1200, height: 800 });
  await expect(page).toHaveURL('/app/organization');
});

test('whoever goes elsewhere while something is made stays there', async ({ team }) => {
  const { page } = await team.join('Ann');
  await page.goto('/app');
  const sidebar = page.getByLabel('Sidebar', { exact: true });
  // `ended` is a function because its check may start only once the held request has been let go.
  // Called in the table, it would begin to wait before anything was made.
  const made: [makes: string, open: string, field: string, send: string, ended: () => Promise<void>][] = [
    [
      '**/chat/channels',
      'New channel',
      'Name',
      'Make channel',
      () => expect(sidebar.getByRole('link', { name: 'cakes' })).toBeVisible(),
    ],
    [
      '**/tickets',
      'New ticket',
      'Subject',
      'Create ticket',
      () => expect(page.getByText(/^Ticket #\d+ created$/)).toBeVisible(),
    ],
  ];
  for (const [makes, open, field, send, ended] of made) {
    // Puts the Inbox on top of `/app` in the history, so that `goBack` below leaves it for `/app`
    // while the request is still held.
    await sidebar.getByRole('link', { name: 'Inbox' }).click();
    const answer = Promise.withResolvers<void>();
    await page.route(makes, async (route) => {
      await answer.promise;
      await route.continue();
    });
    await page.getByRole('button', { name: open }).first().click();
    await page.getByLabel(field, { exact: true }).fill('cakes');
    await page.getByRole('button', { name: send }).click();
    await page.goBack();
    await expect(page).toHaveURL('/app');
    answer.resolve();
    // First proof that the thing was made, then the look at the address. The other way round, the
    // address would be right simply because the answer had not come yet.
    await ended();
    await expect(page.getByRole('dialog')).toBeHidden();
    await expect(page).toHaveURL('/app');
  }
});
