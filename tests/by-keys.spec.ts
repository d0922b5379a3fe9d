/*
 * Follows people who answer tickets from the keyboard: one test limits the number of keys from the
 * list to a waiting reply, the other checks where the focus goes as tickets leave the list.
 * Tickets and messages are put straight into the server's data before the inbox is opened. Only
 * keys that go through the counting helper are counted, so the text of a reply is free.
 */
import type { Page } from '@playwright/test';
import { write } from '#server/core/database.ts';
import { makeMailbox } from '#server/domains/mail/public/testing.ts';
import { addMessage } from '#server/domains/tickets/messages/messages.ts';
import { makeTicket } from '#server/domains/tickets/public/testing.ts';
import { expect, test } from './support/test.ts';

/** Presses keys and counts them. */
const pressing = (page: Page) => {
  let count = 0;
  const press = async (key: string) => {
    count += 1;
    await page.keyboard.press(key);
  };
  // The count is handed out as a function, because a plain number would be copied here and stay 0.
  return { press, count: () => count };
};

test('the newest e-mail of a long ticket is answered with a few keys', async ({ team }) => {
  const { page, organizationId } = await team.join('Ann');
  const id = makeTicket(organizationId, { mailboxId: makeMailbox(organizationId) });
  // Twenty lines in each of four messages make the ticket long, so finding the newest one in view
  // means something.
  const text = 'One more line.\n'.repeat(20);
  write(() => {
    for (const kind of ['out', 'in', 'out', 'in'] as const) addMessage(id, { kind, via: 'email', text });
  });
  await page.goto('/app/inbox?who=all');
  await expect(page.getByRole('list', { name: 'Tickets' })).toBeVisible();

  const { press, count } = pressing(page);
  await press('ArrowDown');
  await press('Enter');
  const newest = page.getByRole('article').last();
  await expect(newest).toBeFocused();
  await expect(newest.getByText('One more line.').first()).toBeInViewport();
  const reply = page.getByRole('button', { name: /^Reply/ }).first();
  await expect(reply).toBeInViewport({ ratio: 1 });
  // The limit keeps a button that Tab does not reach from making this endless. Two keys are spent
  // already, so at most eight Tabs follow.
  while (!(await reply.evaluate((button) => button === document.activeElement)) && count() < 10) {
    await press('Tab');
  }
  await press('Enter');
  await expect(page.getByLabel('Your email')).toBeFocused();
  await page.keyboard.type('We come at ten.');
  await press('Control+Enter');

  const card = page.getByRole('region', { name: 'Reply waiting to be sent' });
  await expect(card).toBeInViewport({ ratio: 1 });
  // Two keys open the ticket, one opens the reply and one sends it. That leaves room for five
  // Tabs: 2 + 5 + 2 is 9.
  expect(count()).toBeLessThan(10);
  await expect(page.getByRole('status').filter({ hasText: 'Sending to' })).toBeVisible();
  // Both countdowns are read in one go inside the page, so no second can pass between them. A text
  // with "in 9 s" gives "9".
  const [onCard, inToast] = await page.evaluate(() =>
    [
      ...document.querySelectorAll('section[id^="hold-"] header, [popover][role="status"] span[aria-hidden]'),
    ].map((place) => /in (\d+) s/.exec(place.textContent)?.[1]),
  );
  // Without this, two missing countdowns would count as equal, as both would be undefined.
  expect(onCard).toBeDefined();
  expect(inToast).toBe(onCard);
});

test('ticket after ticket is answered without a look for the next one', async ({ team }) => {
  const { page, organizationId } = await team.join('Ann');
  const mailboxId = makeMailbox(organizationId);
  for (let number = 1; number <= 30; number += 1) {
    const id = makeTicket(organizationId, { mailboxId, subject: `Leak ${number}` });
    write(() => addMessage(id, { kind: 'in', via: 'email', text: 'It drips.' }));
  }
  await page.goto('/app/inbox?who=all');
  const ticket = (number: number) => page.getByRole('link', { name: `Leak ${number} ` });
  await ticket(12).focus();
  // The height of ticket 12 is remembered, so that the next ticket can be checked to take over the
  // same place on the screen.
  const { y: top = 0 } = (await ticket(12).boundingBox()) ?? {};
  await page.keyboard.press('Enter');
  await expect(page.getByRole('article').last()).toBeFocused();

  // Nobody has to open the box first.
  await page.keyboard.type('We come at ten.');
  await expect(page.getByLabel('Your email')).toHaveValue('We come at ten.');
  await page.keyboard.press('Control+Enter');
  await page.getByRole('button', { name: 'Send now' }).click();
  await expect(page.getByRole('button', { name: 'Waiting', exact: true })).toHaveAttribute(
    'aria-pressed',
    'true',
  );
  await page.goBack();
  await expect(ticket(11)).toBeFocused();
  await expect(ticket(12)).toHaveCount(0);
  // Ticket 11 has moved up to where 12 was. Less than 2 points of difference means the list did
  // not jump under the reader.
  expect(Math.abs(((await ticket(11).boundingBox())?.y ?? 0) - top)).toBeLessThan(2);

  // A colleague takes it meanwhile.
  const id = (await ticket(11).getAttribute('href'))?.split('/').at(-1);
  const { api } = await team.join('Ben');
  await api.patch(`/api/v1/tickets/${id}`, { data: { status: 'done' } });
  // The change came from Ben and not from this page, yet the focus must go on to the next ticket
  // instead of getting lost with the row.
  await expect(ticket(10)).toBeFocused();
});
