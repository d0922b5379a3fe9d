/** Writing to a customer first: what leaves, what comes back, and what nobody loses on the way. */
import type { Page } from '@playwright/test';
import { createTransport } from 'nodemailer';
import { write } from '#server/core/database.ts';
import { saveMailServer } from '#server/domains/mail/connecting/mail-servers.ts';
import { openSmtpServer } from '#server/domains/mail/public/smtp-testing.ts';
import { makeMailbox } from '#server/domains/mail/public/testing.ts';
import { expectAccessible } from './support/accessible.ts';
import { loseAnswers } from './support/lose-answers.ts';
import { startMailServer, whyNoMailServer } from './support/mail-server.ts';
import { type Colleague, expect, test } from './support/test.ts';

const SERVICE = 'service@office.example';
const HELEN = 'helen@mail.example';
const PASSWORD = 'blue kettle';
/**
 * One length, used twice: as a setting of 30 seconds, and as the 30,000 milliseconds by which the
 * server's clock is moved on.
 */
const UNDO_WAIT_MS = 30_000;

const button = (page: Page, name: string | RegExp) => page.getByRole('button', { name, exact: true });
const composer = (page: Page) => page.getByRole('dialog', { name: 'New email' });
const field = (page: Page, name: string) => composer(page).getByRole('textbox', { name, exact: true });

/**
 * Needs the composer to be open. Enter turns the typed address into an entry of its own, with a
 * button to remove it.
 */
async function writeEmail({ page }: Colleague, subject: string): Promise<void> {
  await field(page, 'To').fill(HELEN);
  await field(page, 'To').press('Enter');
  await field(page, 'Subject').fill(subject);
  await field(page, 'Message').fill('We come *at ten*.');
}

test('a confidential e-mail is taken back, goes, is opened and answered', async ({
  team,
  server,
  browser,
  baseURL,
}) => {
  const obstacle = whyNoMailServer();
  // Skips with the obstacle as its reason, before any server is started that would then have to be
  // stopped.
  test.skip(Boolean(obstacle), obstacle);
  test.setTimeout(180_000);
  const mailboxes = await startMailServer();
  // What is sent by SMTP is handed to the mailboxes. Both directions use this: Ann's e-mail
  // reaches Helen's inbox, and Helen's answer reaches the service address.
  const smtp = await openSmtpServer(mailboxes.deliver);
  const ann = await team.join('Ann', 'owner');
  const { organizationId, page } = ann;
  const mailboxId = makeMailbox(organizationId, undefined, { address: SERVICE });
  smtp.connect(mailboxId);
  const login = { host: '127.0.0.1', port: mailboxes.port, secure: false, username: SERVICE };
  // The SMTP side is connected just above; this gives the same mailbox its way to read what comes
  // in.
  write(() => saveMailServer(mailboxId, 'imap', { ...login, password: mailboxes.password }));
  server.moveClock(1);
  await ann.api.patch('/api/v1/varno-settings', { data: { replyHoldSeconds: UNDO_WAIT_MS / 1000 } });

  await page.goto('/app/inbox');
  await button(page, 'New email').click();
  await writeEmail(ann, 'Your test results');
  await field(page, 'Bcc (optional)').fill('boss@office.example');
  await field(page, 'Bcc (optional)').press('Enter');
  await page.getByRole('checkbox', { name: 'Password-protect this email (confidential)' }).check();
  await field(page, 'Password').fill(PASSWORD);
  await expectAccessible(page);
  await button(page, 'Send').click();
  await expect(composer(page)).toBeHidden();

  // Wherever she goes meanwhile.
  await page.getByRole('link', { name: 'My work' }).first().click();
  const toast = page.getByRole('status').filter({ hasText: `Sending to ${HELEN} in` });
  // Undo is pressed on another page than the one she wrote on, and has to bring back the whole
  // e-mail, with its password.
  await toast.getByRole('button', { name: 'Undo' }).click();
  await expect(field(page, 'Message')).toHaveValue('We come *at ten*.');
  await expect(field(page, 'Password')).toHaveValue(PASSWORD);
  await button(page, 'Send').click();
  // Waited for before the clock moves. Otherwise the 30 seconds might pass before the e-mail had
  // begun to be held.
  await expect(composer(page)).toBeHidden();
  server.moveClock(UNDO_WAIT_MS);
  // The first sending was taken back, so the one e-mail that leaves is the second.
  await expect.poll(() => smtp.mails.length).toBe(1);
  const [mail] = smtp.mails;
  // What leaves must give nothing away: “results” is from the subject, “at ten” from the message
  // and “boss” from the hidden copy.
  expect(`${mail?.subject} ${mail?.text} ${mail?.html}`).not.toMatch(/results|at ten|boss/i);
  expect(mailboxes.inbox(HELEN)).toHaveLength(1);

  // A fresh context has none of Ann's cookies, so the customer comes without being signed in.
  const customer = await browser.newContext({ baseURL });
  const helens = await customer.newPage();
  // The path is taken out of the text of the e-mail, as she would follow the link, and is opened
  // against the address of this test run.
  await helens.goto(/\/locked-emails\/[\w-]+/.exec(mail?.text ?? '')?.[0] ?? '');
  // She knows the person and their address, and has never heard of the app.
  await expect(helens.getByRole('main')).toHaveText(/^Confidential email from Ann.*@/);
  // Two letters changed places. The wrong try is told to her, and the right password still works
  // after it.
  await helens.getByRole('textbox', { name: 'Password' }).fill('blue kettel');
  await button(helens, 'Open the email').click();
  await expect(helens.getByRole('alert')).toContainText('That is not the password');
  await helens.getByRole('textbox', { name: 'Password' }).fill(PASSWORD);
  await button(helens, 'Open the email').click();
  await expect(helens.getByRole('heading', { name: 'Your test results' })).toBeVisible();
  await expect(helens.getByText('at ten')).toBeVisible();
  await expectAccessible(helens);
  await customer.close();

  const answer = { from: HELEN, to: SERVICE, subject: `Re: ${mail?.subject}`, text: 'Thank you!' };
  const post = createTransport({ host: '127.0.0.1', port: smtp.port });
  // Helen answers the covering e-mail and so repeats its subject, not the real one. `inReplyTo`
  // names the e-mail it belongs to.
  await post.sendMail({ ...answer, inReplyTo: mail?.messageId });
  await page.goto('/app/inbox');
  // The inbox shows the real subject, and under it both that the e-mail was opened and what was
  // answered.
  await page.getByRole('link', { name: /Your test results/ }).click();
  await expect(page.getByText(/Opened .+\./)).toBeVisible();
  await expect(page.getByRole('article').filter({ hasText: 'Thank you!' })).toBeVisible();
  // The mailbox lets go of its server first, so that nothing is still set to read from it when it
  // is removed.
  write(() => saveMailServer(mailboxId, 'imap', null));
  await Promise.all([mailboxes.remove(), smtp.close()]);
});

test('a scheduled e-mail that is cancelled is a draft, which a colleague goes on with', async ({ team }) => {
  const [ann, ben] = [await team.join('Ann'), await team.join('Ben')];
  makeMailbox(ann.organizationId);
  const { page } = ann;
  await page.goto('/app/inbox');
  await button(page, 'New email').click();
  await writeEmail(ann, 'Your boiler');
  // The dialog that follows has a button of the same name, which is why that one is looked for
  // inside the dialog.
  await button(page, 'Schedule email').first().click();
  const dialog = page.getByRole('dialog', { name: 'Send later' });
  await dialog.getByRole('button', { name: /^Tomorrow/ }).click();
  await dialog.getByRole('button', { name: 'Schedule email' }).click();
  await expect(composer(page)).toBeHidden();
  const tab = page.getByRole('tab', { name: 'Scheduled' });
  // The name of the tab and its count of one, with no space between them in the text.
  await expect(tab).toHaveText('Scheduled1');
  await tab.click();
  await expect(page.getByText('New email from Service')).toBeVisible();
  await expectAccessible(page);
  await button(page, 'Cancel').click();
  await button(page, "Don't send it").click();
  await expect(page.getByText('Not sent. It is in Inbox, Drafts.')).toBeVisible();
  // Cancelling offers no undo. The wait is kept to a second, so that a message which merely goes
  // away after a while does not pass for one that was not there.
  await expect(button(page, 'Undo')).toBeHidden({ timeout: 1000 });

  await ben.page.goto('/app/inbox?view=drafts');
  await expect(ben.page.getByText(/by Ann/)).toBeVisible();
  // The draft is open to others of the team, and complete enough to be sent without another word.
  await button(ben.page, 'Continue').click();
  await expect(field(ben.page, 'Subject')).toHaveValue('Your boiler');
  await expect(button(ben.page, 'Send')).toBeEnabled();
});

test('an e-mail whose answer was lost looks unsent in no window', async ({ team }) => {
  const ann = await team.join('Ann');
  const { page } = ann;
  makeMailbox(ann.organizationId);
  await page.goto('/app/inbox');
  await button(page, 'New email').click();
  await writeEmail(ann, 'Your boiler');
  // A second window of the same browser; it finds the same unsent e-mail in its composer.
  const other = await page.context().newPage();
  await other.goto('/app/inbox');
  await button(other, 'New email').click();
  await expect(field(other, 'Subject')).toHaveValue('Your boiler');
  // One answer is lost and the next gets through, so the composer can close once the sending is
  // tried again.
  await loseAnswers(page, '**/api/v1/emails', { times: 1 });
  await button(page, 'Send').click();
  await expect(composer(page)).toBeHidden();
  // The other window closes its composer by itself, or the e-mail could be sent from there a
  // second time.
  await expect(composer(other)).toBeHidden();
  await page.getByRole('status').getByRole('button', { name: 'Undo' }).click();
  await expect(field(page, 'Subject')).toHaveValue('Your boiler');

  // Whoever writes on while it is sent reads that it has gone.
  await button(other, 'New email').click();
  // `route.fetch` lets the server take the e-mail first. The other window then writes on, and the
  // answer is handed to the first window after that, so the change falls between sending and
  // knowing.
  await page.route('**/api/v1/emails', async (route) => {
    const response = await route.fetch();
    await field(other, 'Message').fill('We come at nine.');
    await route.fulfill({ response });
  });
  await button(page, 'Send').click();
  await expect(other.getByRole('status').getByText('This email was sent already')).toBeVisible();
  // The new words came too late for the e-mail, but they are not taken away.
  await expect(field(other, 'Message')).toHaveValue('We come at nine.');
});

test('a click beside the composer loses nothing, and another address begins beside it', async ({ team }) => {
  const ann = await team.join('Ann');
  makeMailbox(ann.organizationId);
  const { page } = ann;
  await page.goto('/app/inbox');
  await button(page, 'New email').click();
  await writeEmail(ann, 'Half a thought');
  // The point has to lie outside the dialog, near the left edge of the window.
  await page.mouse.click(20, 300);
  await expect(composer(page)).toBeHidden();
  // After a reload nothing is left in the page's memory, so what the composer shows next was
  // stored.
  await page.reload();
  await button(page, 'New email').click();
  await expect(field(page, 'Message')).toHaveValue('We come *at ten*.');
  // The address is there as a finished entry, not as loose letters in the field.
  await expect(button(page, `Remove ${HELEN}`)).toBeVisible();
});
