/** From a customer's mail app to the team and back, over real mail servers. */
import type { Page } from '@playwright/test';
import { createTransport } from 'nodemailer';
import { write } from '#server/core/database.ts';
import { saveMailServer } from '#server/domains/mail/connecting/mail-servers.ts';
import { openSmtpServer } from '#server/domains/mail/public/smtp-testing.ts';
import { makeMailbox } from '#server/domains/mail/public/testing.ts';
import { makeTicket } from '#server/domains/tickets/public/testing.ts';
import { startMailServer, whyNoMailServer } from './support/mail-server.ts';
import { test as base, type Colleague, expect } from './support/test.ts';

/** A mailbox of the company and one of its customer, with a server between them. */
const test = base.extend<{ post: Awaited<ReturnType<typeof openPost>> }>({
  // Only a test that asks for post starts these servers. What stands after use runs once the test
  // is over, also when it failed, so the servers do not outlive it.
  post: async ({}, use) => {
    const obstacle = whyNoMailServer();
    // A skip ends the fixture here, before openPost has started anything that would need closing.
    base.skip(Boolean(obstacle), obstacle);
    const post = await openPost();
    await use(post);
    await post.close();
  },
});

/**
 * The mailboxes come first because their deliver function is handed to the SMTP server. What the
 * app or the customer sends by SMTP thus lands in a mailbox that can be read again by IMAP, which
 * closes the circle.
 */
async function openPost() {
  const mailboxes = await startMailServer();
  const smtp = await openSmtpServer(mailboxes.deliver);
  return { mailboxes, smtp, close: () => Promise.all([mailboxes.remove(), smtp.close()]) };
}

const SERVICE = 'service@office.example';
const HELEN = 'helen@mail.example';
/**
 * How long a reply can be undone. The test allows 6000 ms on top of it, so a reply has 16,000 ms
 * to go out.
 */
const UNDO_WAIT_MS = 10_000;

const row = (page: Page) =>
  page.getByRole('list', { name: 'Tickets' }).getByRole('link', { name: /No hot water/ });
const needsReply = (page: Page) => page.getByRole('tab', { name: 'Needs reply' });
const box = (page: Page) => page.getByRole('textbox', { name: 'Your email' });
const holdCard = (page: Page) => page.getByRole('region', { name: 'Reply waiting to be sent' });

async function openInbox({ page }: Colleague): Promise<void> {
  // The wait starts before the navigation, because a response that came while the page loads would
  // otherwise be missed. When openInbox returns, the event stream has answered, and the counts can
  // change without a reload.
  const stream = page.waitForResponse('**/api/v1/events*');
  await page.goto('/app/inbox?who=all');
  await stream;
}

const helensMail = {
  from: `Helen Ashworth <${HELEN}>`,
  to: SERVICE,
  subject: 'No hot water',
  html: `<p>Could someone come <b>today</b>?</p><img src="https://pictures.example/seen.png" width="40" height="40">
    <div class="gmail_quote">On 3 June 2026, Marlow wrote:<blockquote>Your boiler was serviced.</blockquote></div>`,
};

test('a customer writes, one person answers, everyone knows, and one email comes back', async ({
  team,
  server,
  post: { mailboxes, smtp },
}) => {
  test.setTimeout(90_000);
  const [ann, ben] = [await team.join('Ann'), await team.join('Ben')];
  const { organizationId, page } = ann;
  const mailboxId = makeMailbox(organizationId, undefined, { address: SERVICE });
  smtp.connect(mailboxId);
  const login = { host: '127.0.0.1', port: mailboxes.port, secure: false, username: SERVICE };
  // With a password the login is saved for the mailbox; null is saved in its place to disconnect
  // it, which the test does last, before the fixture closes the servers.
  const connect = (password: string | null) => {
    write(() => saveMailServer(mailboxId, 'imap', password === null ? null : { ...login, password }));
    // The server looks at its mailboxes.
    server.moveClock(1);
  };
  connect(mailboxes.password);
  // This ticket gives the count a start of 1. Helen's email raises it to 2, and the answer marked
  // as done brings it back to 1. The label and its count have no space between them, hence "Needs
  // reply1".
  makeTicket(organizationId, { subject: 'Dripping tap', mailboxId });

  await openInbox(ann);
  await openInbox(ben);
  await expect(needsReply(ben.page)).toHaveText('Needs reply1');
  const pictures: string[] = [];
  // Listening starts before the email is sent, so no request for its picture can slip by. The list
  // has to be still empty at the end.
  page.on('request', (request) => {
    if (request.url().includes('pictures.example')) pictures.push(request.url());
  });

  const { messageId } = await createTransport({ host: '127.0.0.1', port: smtp.port }).sendMail(helensMail);
  await expect(needsReply(ben.page)).toHaveText('Needs reply2');
  await row(page).click();
  const note = 'Pictures from the internet are hidden, so the sender cannot tell you opened this email.';
  await expect(page.getByText(note)).toBeVisible();

  await page.getByRole('button', { name: 'Reply to Helen Ashworth by email' }).click();
  await box(page).fill('We come at ten.');
  const sendAndMarkDone = page.getByRole('button', { name: 'Send and mark done' });
  await sendAndMarkDone.click();
  const toast = page.getByRole('status').filter({ hasText: `Sending to ${HELEN} in` });
  // Undo has to bring the text back into the box and take the waiting reply away, so the same
  // words can be sent again below.
  await toast.getByRole('button', { name: 'Undo' }).click();
  await expect(box(page)).toHaveValue('We come at ten.');
  await expect(holdCard(page)).toBeHidden();

  await sendAndMarkDone.click();
  const sent = Date.now();
  await expect(holdCard(page)).toContainText(`Sending to ${HELEN} in`);
  const message = page.getByRole('article').filter({ hasText: 'We come at ten.' });
  await expect(message).toBeVisible({ timeout: UNDO_WAIT_MS + 6000 });
  await expect(message).not.toContainText('Sending…');
  await expect(holdCard(page)).toBeHidden();
  await expect(page.getByRole('main').getByText('Done', { exact: true }).first()).toBeVisible();
  await expect(needsReply(ben.page)).toHaveText('Needs reply1');
  // The waits above have their own limits; this one holds for all steps since the second click
  // together.
  expect(Date.now() - sent).toBeLessThan(UNDO_WAIT_MS + 6000);

  const received = smtp.mails.filter(({ recipients }) => recipients.includes(HELEN));
  // A list matches only at the same length, so this also proves that the undone reply never went
  // out. Both headers must name the message that Helen's own sending returned, which ties the
  // answer to her email.
  expect(received).toMatchObject([{ inReplyTo: messageId, references: messageId }]);
  expect(mailboxes.inbox(HELEN)).toHaveLength(1);
  expect(pictures).toEqual([]);
  connect(null);
});
