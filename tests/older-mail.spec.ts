/** What people did in a mailbox's own e-mail app, before it was connected and since, over a real mail server. */

import { write } from '#server/core/database.ts';
import { saveMailServer } from '#server/domains/mail/connecting/mail-servers.ts';
import { makeMailbox, rawMail } from '#server/domains/mail/public/testing.ts';
import { MINUTE_MS } from '#shared/vocabulary/durations.ts';
import { expectAccessible } from './support/accessible.ts';
import { type MailServer, startMailServer, whyNoMailServer } from './support/mail-server.ts';
import { test as base, expect } from './support/test.ts';

/**
 * A test that asks for `mailboxes` gets a running mail server. What follows `use` is the teardown,
 * so the server goes once the body of the test has ended, also when it failed.
 */
const test = base.extend<{ mailboxes: MailServer }>({
  mailboxes: async ({}, use) => {
    const obstacle = whyNoMailServer();
    // The skip comes before the start: a truthy obstacle ends the setup here with that text as the
    // reason, and no server is started that nobody would remove.
    base.skip(Boolean(obstacle), obstacle);
    const mailboxes = await startMailServer();
    await use(mailboxes);
    await mailboxes.remove();
  },
});

const SERVICE = 'service@office.example';
const HELEN = 'helen@mail.example';

test('an answer from a phone is on its ticket, and older email comes in as history', async ({
  team,
  server,
  mailboxes,
}) => {
  test.setTimeout(90_000);
  const { page, organizationId } = await team.join('Ann', 'owner');
  const answerTo = (id: string) => ({ From: SERVICE, To: HELEN, 'In-Reply-To': `<${id}@mail.example>` });
  const before = { at: new Date('2024-05-06T10:00:00Z') };
  for (let n = 1; n <= 20; n += 1) {
    const [id, Subject] = [`q${n}`, `Question ${n}`];
    mailboxes.deliver(SERVICE, rawMail({ Subject, 'Message-ID': `<${id}@mail.example>` }), before);
    // Questions 1 to 5 also get an answer in Sent. That makes 20 emails in the inbox and 5 sent,
    // the 25 that the dialog asks about later.
    if (n > 5) continue;
    const answer = rawMail({ ...answerTo(id), Subject: `Re: ${Subject}` });
    mailboxes.deliver(SERVICE, answer, { ...before, folder: 'Sent' });
  }
  const mailboxId = makeMailbox(organizationId, undefined, { address: SERVICE });
  const login = { host: '127.0.0.1', port: mailboxes.port, secure: false, username: SERVICE };
  // The mailbox is connected after all 25 lie on the server, so that they count as older email.
  // Connected first, it could take them in as new.
  write(() => saveMailServer(mailboxId, 'imap', { ...login, password: mailboxes.password }));
  server.moveClock(1);

  await page.goto('/app/mailboxes');
  const card = page.getByRole('article', { name: 'Service' });
  await expect(card).toContainText('Read just now');
  await card.getByRole('button', { name: 'Housekeeping' }).click();
  const sheet = page.getByRole('dialog', { name: 'Housekeeping for Service' });
  await sheet.getByRole('button', { name: 'Check the server' }).click();
  await expect(sheet).toContainText('20 older emails and 5 sent');
  await expectAccessible(page);
  await sheet.getByRole('button', { name: 'Bring them in' }).click();
  const question = page.getByRole('dialog', { name: 'Bring in 25 older emails?' });
  await question.getByRole('button', { name: 'Bring them in' }).click();
  await expect(sheet).toContainText('Bringing in:');
  await sheet.getByRole('button', { name: 'Pause' }).click();
  await expect(sheet).toContainText('Paused:');
  await sheet.getByRole('button', { name: 'Continue' }).click();
  await expect(sheet.getByRole('button', { name: 'Pause' })).toBeVisible();
  // How many minutes of the server's clock the work takes is left open. Each try moves it one
  // minute on, gives the text a second to appear, and otherwise starts again.
  await expect(async () => {
    server.moveClock(MINUTE_MS);
    await expect(sheet).toContainText('Brought in 25', { timeout: 1000 });
  }).toPass();
  await expect(sheet.getByRole('button', { name: 'Bring them in' })).toBeHidden();
  await page.keyboard.press('Escape');
  await expect(sheet).toBeHidden();

  await page.goto('/app/inbox?who=all&view=done');
  const tickets = page.getByRole('list', { name: 'Tickets' });
  // 25 emails make 20 tickets, because each of the five answers joins the ticket of its question.
  await expect(tickets.getByRole('link')).toHaveCount(20);
  // The word boundary ends the number. Without it the same pattern for Question 1 would also fit
  // 10 to 19.
  await tickets.getByRole('link', { name: /Question 3\b/ }).click();
  await expect(page.getByRole('article').filter({ hasText: 'Sent before Halvo Varno' })).toHaveCount(1);

  mailboxes.deliver(SERVICE, rawMail({ Subject: 'No hot water', 'Message-ID': '<new@mail.example>' }));
  await page.goto('/app/inbox?who=all');
  await tickets.getByRole('link', { name: /No hot water/ }).click();
  const waiting = page.getByRole('button', { name: 'Waiting', exact: true, pressed: true });
  // Seen to be absent first, so that its appearance further down can be put down to the answer
  // from Sent.
  await expect(waiting).toBeHidden();
  mailboxes.deliver(SERVICE, rawMail(answerTo('new'), 'We come at ten.'), { folder: 'Sent' });
  server.moveClock(1);
  const answer = page.getByRole('article').filter({ hasText: 'We come at ten.' });
  await expect(answer).toContainText('Sent outside Halvo Varno');
  await expect(waiting).toBeVisible();

  await page.getByRole('button', { name: 'Delete', exact: true }).click();
  await page.getByRole('dialog').getByRole('button', { name: 'Delete', exact: true }).click();
  const asking = page.getByRole('dialog', { name: "Delete Service's email on the server too?" });
  await asking.getByRole('combobox', { name: 'When' }).selectOption('Right away');
  await asking.getByRole('button', { name: 'Delete ticket' }).click();
  await expect(page.getByText('It will be erased for good')).toBeVisible();
  // Even "Right away" leaves the mail where it is until the clock has moved on; a minute later one
  // mail lies in Trash.
  expect(mailboxes.mails(SERVICE, 'Trash')).toEqual([]);
  server.moveClock(MINUTE_MS);
  await expect.poll(() => mailboxes.mails(SERVICE, 'Trash').length).toBe(1);
  // The settings are taken away while the mail server still runs, because the fixture removes it
  // as soon as this body ends.
  write(() => saveMailServer(mailboxId, 'imap', null));
  server.moveClock(1);
});
