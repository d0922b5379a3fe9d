/** Clearing many tickets at once, and taking it back. */

import type { Page } from '@playwright/test';
import { fromNow } from '#server/core/clock.ts';
import { makeMailbox } from '#server/domains/mail/public/testing.ts';
import { makeTicket } from '#server/domains/tickets/public/testing.ts';
import { HOUR_MS } from '#shared/vocabulary/durations.ts';
import { expectAccessible } from './support/accessible.ts';
import { expect, test } from './support/test.ts';

/**
 * The subject becomes a pattern without escaping, so it matches a checkbox whose name merely
 * contains it. Subjects used here must be free of pattern signs, and none may be part of another.
 */
const row = (page: Page, subject: string) => page.getByRole('checkbox', { name: new RegExp(subject) });
const bar = (page: Page) => page.getByRole('toolbar', { name: 'Picked tickets' });

test('three newsletters are done with, and come back as they were', async ({ team }) => {
  const { page, organizationId } = await team.join('Ann');
  makeMailbox(organizationId);
  const subjects = ['Spring sale', 'Summer sale', 'Autumn sale', 'Winter sale'];
  for (const subject of subjects) makeTicket(organizationId, { subject, automatic: true });
  await page.goto('/app/inbox?view=automatic&who=all');
  await page.getByRole('button', { name: 'Select', exact: true }).click();
  // Three of the four are picked. Winter sale stays behind, which is why one link is expected once
  // the others are done.
  for (const subject of subjects.slice(0, 3)) await row(page, subject).click();
  await expect(bar(page)).toContainText('3 selected');
  await expectAccessible(page);
  await bar(page).getByRole('button', { name: 'Mark done' }).click();
  const toast = page.getByRole('status').filter({ hasText: '3 tickets marked done' });
  await expect(toast).toBeVisible();
  // A locator is looked up anew at each expectation, so this one serves for the counts 1, 4 and 0.
  const list = page.getByRole('list', { name: 'Tickets' }).getByRole('link');
  await expect(list).toHaveCount(1);
  await toast.getByRole('button', { name: 'Undo' }).click();
  await expect(page.getByText('3 tickets put back')).toBeVisible();
  await expect(list).toHaveCount(4);

  await page.getByRole('button', { name: 'Select', exact: true }).click();
  await bar(page).getByRole('button', { name: 'Select all' }).click();
  await bar(page).getByRole('button', { name: 'Mark done' }).click();
  await expect(list).toHaveCount(0);
  // With the last row gone, nothing in the list can hold the focus, so it has to land on the tab
  // of this view.
  await expect(page.getByRole('tab', { name: 'Automatic' })).toBeFocused();
});

test('a long press begins, and Escape leaves the open question first', async ({ team }) => {
  const { page, organizationId } = await team.join('Ann');
  makeTicket(organizationId, { subject: 'Dripping tap', snoozedUntil: fromNow(HOUR_MS) });
  await page.goto('/app/inbox?view=snoozed&who=all');
  const link = page.getByRole('link', { name: /Dripping tap/ });
  // Measured while the row is still a link. The checkbox that takes its place must have the same
  // box, so that nothing jumps under the finger.
  const before = await link.boundingBox();
  await link.hover();
  // The button stays down until the bar appears. Letting go sooner would be a plain click on the
  // link.
  await page.mouse.down();
  await expect(bar(page)).toContainText('1 selected');
  await page.mouse.up();
  // Letting go must not count as a click that takes the tick away again.
  await expect(row(page, 'Dripping tap')).toBeChecked();
  expect(await row(page, 'Dripping tap').boundingBox()).toEqual(before);
  await bar(page).getByRole('button', { name: 'Delete' }).click();
  await page.keyboard.press('Escape');
  await expect(page.getByRole('dialog')).toBeHidden();
  await expect(bar(page)).toBeVisible();
  // The first Escape went to the dialog alone; only this second one ends the picking.
  await page.keyboard.press('Escape');
  await expect(bar(page)).toBeHidden();
});
