/** Replies that wait: whoever may answer the customer sees them, and can stop them. */

import type { Page } from '@playwright/test';
import { write } from '#server/core/database.ts';
import { linkToFiles } from '#server/domains/mail/public/file-links.ts';
import { makeMailbox } from '#server/domains/mail/public/testing.ts';
import { makeTicket } from '#server/domains/tickets/public/testing.ts';
import type { FileInfo } from '#shared/records/files.ts';
import type { Ticket } from '#shared/records/tickets.ts';
import { HOUR_MS } from '#shared/vocabulary/durations.ts';
import { expectAccessible } from './support/accessible.ts';
import { type Colleague, expect, test } from './support/test.ts';

/**
 * Found by the region's accessible name. Two regions of that name on one page would make
 * Playwright's strict matching fail.
 */
const card = (page: Page) => page.getByRole('region', { name: 'Reply waiting to be sent' });
const box = (page: Page) => page.getByRole('textbox', { name: 'Your email' });
/**
 * Without `exact`, Playwright matches part of a name and ignores case, so 'Save' could also find a
 * button with a longer name.
 */
const button = (page: Page, name: string) => page.getByRole('button', { name, exact: true });

/**
 * The ticket gets a new mailbox of the same organization, so that it can be answered by email. The
 * returned id goes into page and API paths alike.
 */
function makeAnswerable({ organizationId }: Colleague): string {
  return makeTicket(organizationId, { mailboxId: makeMailbox(organizationId), subject: 'No hot water' });
}

test('a colleague sees a reply that waits, and can take it back, whatever their clocks say', async ({
  team,
}) => {
  const [ann, ben] = [await team.join('Ann'), await team.join('Ben')];
  // The two browsers end up two hours apart. The clocks are set before the first `goto`, so that
  // the page's scripts start on the wrong time. A countdown reckoned from Ann's own clock against
  // the server's time would be off by 3600 s.
  await ann.page.clock.install({ time: Date.now() - HOUR_MS });
  await ben.page.clock.install({ time: Date.now() + HOUR_MS });
  const path = `/app/tickets/${makeAnswerable(ann)}`;
  await ann.page.goto(path);
  await ben.page.goto(path);
  await button(ann.page, 'Reply to Helen Ashworth by email').click();
  await box(ann.page).fill('We come at ten.');
  await button(ann.page, 'Send email').click();
  // One or two digits: a wait reckoned an hour too long would show four and fail here.
  await expect(card(ann.page)).toContainText(/Sending to helen@mail.example in \d\d? s/);
  await expect(card(ben.page)).toContainText('Written by Ann');
  await card(ben.page).getByRole('button', { name: 'Undo' }).click();
  await expect(box(ben.page)).toHaveValue('We come at ten.');
  await expect(card(ann.page)).toBeHidden();
  await expectAccessible(ben.page);
});

test('a scheduled reply gets another time, or goes now', async ({ team }) => {
  const ann = await team.join('Ann');
  const { page, api } = ann;
  const id = makeAnswerable(ann);
  const sendAt = new Date(Date.now() + HOUR_MS).toISOString();
  await api.post(`/api/v1/tickets/${id}/messages`, { data: { kind: 'reply', text: 'At ten.', sendAt } });
  await page.goto(`/app/tickets/${id}`);
  await button(page, 'Change time').click();
  // The time is written in the 12-hour or the 24-hour manner, so either name will do.
  await button(page, 'Tomorrow 9:00 AM').or(button(page, 'Tomorrow 09:00')).click();
  await button(page, 'Save').click();
  await expect(card(page)).toContainText(/Scheduled for tomorrow 0?9:00/);
  await card(page).getByRole('button', { name: 'Send now' }).click();
  await expect(page.getByText('Reply saved (development: not sent)')).toBeVisible();
  await expect(page.getByRole('article').filter({ hasText: 'At ten.' })).toBeFocused();
  await expect(card(page)).toBeHidden();
});

test('a customer downloads files that were too large for their email', async ({ team, browser, baseURL }) => {
  const ann = await team.join('Ann');
  const id = makeAnswerable(ann);
  const upload = { headers: { 'x-file-name': 'plans.txt' }, data: Buffer.from('plans') };
  const { id: fileId } = (await (await ann.api.post('/api/v1/files', upload)).json()) as FileInfo;
  const path = `/api/v1/tickets/${id}`;
  const data = { kind: 'reply', text: 'The plans', fileIds: [fileId] };
  // The ticket is new, so its first hold is this reply. Sending it by its id spares the test the
  // wait.
  const { holds } = (await (await ann.api.post(`${path}/messages`, { data })).json()) as Ticket;
  const sent = await ann.api.post(`${path}/holds/${holds[0]?.id}/send`);
  const messageId = ((await sent.json()) as Ticket).messages.at(-1)?.id ?? '';
  const { url } = write(() => linkToFiles(messageId));

  // A context of its own shares no cookies with Ann's, so the page has to open without her
  // session.
  const customer = await browser.newContext({ baseURL });
  const page = await customer.newPage();
  await page.goto(url ?? '');
  await expect(page.getByRole('heading', { name: 'Files from Test company' })).toBeVisible();
  await expectAccessible(page);
  // Listening starts before the click; a quick download could otherwise pass unnoticed.
  const download = page.waitForEvent('download');
  await page.getByRole('link', { name: 'plans.txt' }).click();
  expect((await download).suggestedFilename()).toBe('plans.txt');
  await customer.close();
});
