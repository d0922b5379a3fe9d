/*
 * Drives the ticket inbox in a browser: changes that reach a colleague's page, filters and search
 * kept in the address, a list longer than one load, and the choice of whose tickets are shown.
 * Tickets, mailboxes and categories are made by calling server code from the test, before the
 * inbox is opened, and the page is then read through roles and accessible names. The expected
 * counts are exact, so a test relies on its team starting without tickets; an extra one made on
 * the way breaks the numbers after it.
 */
import type { Page } from '@playwright/test';
import { fromNow } from '#server/core/clock.ts';
import { write } from '#server/core/database.ts';
import { makeMailbox } from '#server/domains/mail/public/testing.ts';
import { addCategory } from '#server/domains/settings/public/categories.ts';
import { makeTicket } from '#server/domains/tickets/public/testing.ts';
import { expectAccessible } from './support/accessible.ts';
import { type Colleague, expect, test } from './support/test.ts';

const rows = (page: Page) => page.getByRole('list', { name: 'Tickets' }).getByRole('link');
const tab = (page: Page, name: string) => page.getByRole('tab', { name });
/**
 * The filter button's name ends in the current choice, as in 'Whose Mine', so the pattern fixes
 * the start and leaves the rest open. The choices exist once the menu is open, hence the two
 * steps.
 */
const pick = async (page: Page, filter: string, choice: string) => {
  await page.getByRole('button', { name: new RegExp(`^${filter} `) }).click();
  await page.getByRole('menuitemradio', { name: choice }).click();
};

test('what one person changes shows in everybody’s inbox without a reload', async ({ team }) => {
  const [ann, ben] = [await team.join('Ann'), await team.join('Ben')];
  const { organizationId } = ann;
  makeMailbox(organizationId);
  const bens = makeTicket(organizationId, { subject: 'Cold radiator', assigneeId: ben.membershipId });
  makeTicket(organizationId, { subject: 'Dripping tap' });
  const openInbox = async ({ page }: Colleague) => {
    // The wait is set up before `goto`, or the response could come first and be missed. Awaiting
    // it afterwards means the page is listening before anyone changes a ticket.
    const stream = page.waitForResponse('**/api/v1/events*');
    await page.goto('/app/inbox');
    await stream;
  };
  await openInbox(ann);
  await expect(ann.page.getByRole('heading', { name: 'Nothing of yours needs a reply' })).toBeVisible();
  await expectAccessible(ann.page);
  await pick(ann.page, 'Whose', 'Everyone’s');
  await openInbox(ben);
  await expect(rows(ben.page)).toHaveCount(1);
  await pick(ben.page, 'Whose', 'Everyone’s');
  for (const { page } of [ann, ben]) {
    await expect(rows(page)).toHaveCount(2);
    // The count follows the label without a space in the tab's text: 'Needs reply' and 2.
    await expect(tab(page, 'Needs reply')).toHaveText('Needs reply2');
  }
  await expectAccessible(ann.page);

  // Ann's change goes through the API, and Ben's page is left alone, so his list can go from two
  // to one by the event stream.
  await ann.api.patch(`/api/v1/tickets/${bens}`, { data: { status: 'done' } });
  await expect(rows(ben.page)).toHaveCount(1);
  await expect(rows(ben.page)).toContainText('Dripping tap');
  await expect(tab(ben.page, 'Needs reply')).toHaveText('Needs reply1');
  await ben.page.reload();
  await expect(ben.page.getByRole('button', { name: 'Whose Everyone’s' })).toBeVisible();
});

test('the address holds the view; a ticket leads back to it as it was left', async ({ team }) => {
  const { page, organizationId } = await team.join('Ann');
  const categoryId = write(() => addCategory(organizationId, { name: 'Boilers', color: 'red' }));
  // Numbers 0 to 19 become 20 boilers, 20 to 29 become 10 radiators, all in the category. With the
  // one made below, Waiting shows 31, the category 30 and the search 10.
  for (let number = 0; number < 30; number += 1) {
    makeTicket(organizationId, {
      subject: number < 20 ? 'Boiler' : 'Radiator',
      status: 'waiting',
      categoryId,
    });
  }
  makeTicket(organizationId, { subject: 'Boiler without a category', status: 'waiting' });
  await page.goto('/app/inbox?who=all');
  await tab(page, 'Waiting').click();
  await expect(rows(page)).toHaveCount(31);
  await pick(page, 'Category', 'Boilers');
  await expect(rows(page)).toHaveCount(30);
  // Spaces and a small letter on purpose: the search still finds 'Radiator', and the address holds
  // the trimmed word.
  await page.getByRole('searchbox', { name: 'Search tickets' }).fill(' radiator ');
  await tab(page, 'Waiting').focus();
  await expect(rows(page)).toHaveCount(10);
  await expect(page).toHaveURL(`/app/inbox?who=all&view=waiting&category=${categoryId}&q=radiator`);
  await page.reload();
  await expect(rows(page)).toHaveCount(10);

  await page.setViewportSize({ width: 1200, height: 400 });
  const row = rows(page).last();
  // Rounded, since a fraction of a pixel is no real move. The value is taken after scrolling and
  // compared on return.
  const place = async () => Math.round((await row.boundingBox())?.y ?? 0);
  await row.scrollIntoViewIfNeeded();
  const before = await place();
  await row.click();
  await expect(page.getByRole('article')).toBeFocused();
  await page.getByRole('main').getByRole('link', { name: 'Inbox' }).click();
  // `row` is looked up afresh at each use, so this is the last row of the list as drawn again.
  await expect(row).toBeFocused();
  await expect(row).toHaveAttribute('aria-current', 'true');
  expect(await place()).toBe(before);
});

test('a filter that leaves nothing does not hide that customers wait', async ({ team }) => {
  const { page, organizationId } = await team.join('Ann');
  const categoryId = write(() => addCategory(organizationId, { name: 'Boilers', color: 'red' }));
  makeTicket(organizationId);
  await page.goto(`/app/inbox?who=all&category=${categoryId}`);
  await expect(page.getByRole('heading', { name: 'Nothing here' })).toBeVisible();
  await page.getByRole('button', { name: 'Clear search and filters' }).click();
  await expect(rows(page)).toHaveCount(1);
});

test('a long view goes on to whoever has waited longest', async ({ team }) => {
  const { page, organizationId } = await team.join('Ann');
  // Each ticket is dated 60,000 ms before the previous one, so number 100 is the oldest, and it is
  // the one that the first 100 rows leave out.
  for (let number = 0; number < 101; number += 1) {
    const at = fromNow(-number * 60_000);
    makeTicket(organizationId, { subject: number === 100 ? 'The oldest' : 'Visit' }, { at });
  }
  await page.goto('/app/inbox?who=all');
  await expect(rows(page)).toHaveCount(100);
  await rows(page).last().scrollIntoViewIfNeeded();
  await expect(rows(page)).toHaveCount(101);
  await expect(rows(page).last()).toContainText('The oldest');
  await expect(page.getByRole('button', { name: 'Show more' })).toBeHidden();
});

test('a person chooses whose tickets they see, and finds them again', async ({ team }) => {
  const [ann, ben] = [await team.join('Ann'), await team.join('Ben')];
  const { page, organizationId } = ann;
  makeTicket(organizationId, { subject: 'Anns', assigneeId: ann.membershipId });
  makeTicket(organizationId, { subject: 'Bens', assigneeId: ben.membershipId });
  makeTicket(organizationId, { subject: 'Nobodys' });
  await page.goto('/app/inbox');
  await expect(rows(page)).toHaveCount(1);
  await page.getByRole('button', { name: 'Whose Mine' }).click();
  await page.getByRole('menuitem', { name: 'Choose people…' }).click();
  const dialog = page.getByRole('dialog', { name: 'Whose tickets to show' });
  // 'Mine' was the sole tick, so the dialog is now empty and must refuse to close.
  await dialog.getByLabel('Mine').uncheck();
  await dialog.getByRole('button', { name: 'Show these' }).click();
  await expect(dialog.getByRole('alert')).toHaveText('Tick at least one.');
  await expectAccessible(page);
  await dialog.getByLabel('Ben').check();
  await dialog.getByLabel('Not given to anyone').check();
  await expect(dialog.getByRole('alert')).toBeHidden();
  await dialog.getByRole('button', { name: 'Show these' }).click();
  await expect(rows(page)).toHaveCount(2);
  await expect(tab(page, 'Needs reply')).toHaveText('Needs reply2');

  // The first list that is asked for is already theirs.
  const lists: string[] = [];
  // Attached before the reload to catch the first request. The comparison below wants exactly one
  // address, so a list loaded first for the default view would fail it; `%2C` is the comma between
  // Ben's id and `none`.
  page.on('request', (request) => {
    if (request.url().includes('/tickets?')) lists.push(request.url());
  });
  await page.reload();
  await expect(page.getByRole('button', { name: 'Whose 2 chosen' })).toBeVisible();
  await expect(rows(page)).toHaveCount(2);
  expect(lists).toEqual([expect.stringContaining(`assignees=${ben.membershipId}%2Cnone`)]);
});
