/** Colleagues bring their own mailbox: somebody in charge lets it in, and nobody else reads it. */
import type { Page } from '@playwright/test';
import { openSmtpServer } from '#server/domains/mail/public/smtp-testing.ts';
import { makeMailbox, rawMail } from '#server/domains/mail/public/testing.ts';
import { expectAccessible } from './support/accessible.ts';
import { type MailServer, startMailServer, whyNoMailServer } from './support/mail-server.ts';
import { ownServer } from './support/own-server.ts';
import { type Colleague, expect, test } from './support/test.ts';

const ADDRESS = 'ben@office.example';
const HELEN = 'helen@mail.example';

const tickets = (page: Page) => page.getByRole('list', { name: 'Tickets' }).getByRole('link');

/**
 * 24 emails are 12 conversations of two each, and the first 6 of them also have an answer. So the
 * import counts 24 + 6 = 30 emails, but only 12 tickets come of it. Keep RECEIVED even and SENT at
 * most half of it, or these sums no longer hold.
 */
const RECEIVED = 24;
const SENT = 6;

/** From before the mailbox is connected: everybody wrote twice, and some got an answer. */
function deliverOlderMails(imap: MailServer): void {
  const at = new Date('2024-05-01T10:00:00Z');
  for (let number = 0; number < RECEIVED / 2; number += 1) {
    const Subject = `Older question ${number}`;
    // The second email and the answer both name this ID in In-Reply-To, which keeps them in one
    // ticket with the first.
    const first = `<older-${number}@mail.example>`;
    imap.deliver(ADDRESS, rawMail({ 'Message-ID': first, Subject }), { at });
    const more = { Subject: `Re: ${Subject}`, 'In-Reply-To': first };
    imap.deliver(ADDRESS, rawMail(more, 'And one more thing'), { at });
    // Conversations 0 to 5 go on to get an answer; 6 to 11 end here.
    if (number >= SENT) continue;
    const answer = rawMail({ From: ADDRESS, To: HELEN, ...more });
    // An answer lies in the folder of sent emails, as if it had been written in another mail app,
    // so the import has to look beyond the inbox.
    imap.deliver(ADDRESS, answer, { at, folder: 'Sent' });
  }
}

async function fillServers(add: ReturnType<Page['getByRole']>, imap: number, smtp: number): Promise<void> {
  for (const [title, port] of [
    ['Incoming mail (IMAP)', imap],
    ['Outgoing mail (SMTP)', smtp],
  ] as const) {
    // Both groups have fields of the same names, so each field is looked up within its own group.
    const server = add.getByRole('group', { name: title });
    await server.getByLabel('Server').fill('127.0.0.1');
    await server.getByLabel('Port', { exact: true }).fill(String(port));
    await server.getByRole('checkbox').uncheck();
  }
}

test('a colleague brings a mailbox with all that is in it, an Owner approves it, and only the colleague reads it', async ({
  team,
  server,
  browser,
}) => {
  // Asked before any server is started, so a skipped test leaves nothing behind to close.
  const obstacle = whyNoMailServer();
  test.skip(Boolean(obstacle), obstacle);
  test.setTimeout(240_000);
  const [imap, smtp] = [await startMailServer(), await openSmtpServer()];
  deliverOlderMails(imap);
  // The test kills and restarts its server further down, so it needs one of its own. The pages
  // come in the order of the colleagues handed over.
  const own = await ownServer(server, browser, [await team.join('Ann', 'owner'), await team.join('Ben')]);
  const [ann, ben] = own.pages;

  await ben.goto('/app/mailboxes');
  await expect(ben.getByText('Owners and Administrators add and change mailboxes.')).toBeVisible();
  // Ben must not find the button until Ann allows it. His page is not reloaded afterwards, so the
  // change has to reach it while it is open.
  await expect(ben.getByRole('button', { name: 'Add a mailbox' })).toHaveCount(0);
  await ann.goto('/app/mailboxes');
  await ann.getByRole('switch', { name: 'Let staff add their own mailboxes' }).check();
  await expect(ann.getByText('Managers and Staff can add their own mailboxes')).toBeVisible();

  const add = ben.getByRole('dialog', { name: 'Add a mailbox' });
  await ben.getByRole('button', { name: 'Add a mailbox' }).first().click();
  await expect(add.getByRole('radio', { name: /^Only me/ })).toBeChecked();
  await expectAccessible(ben);
  await add.getByLabel('What email address do customers write to?').fill(ADDRESS);
  await add.getByLabel('Name your team sees').fill('Ben');
  // A slip beside the sheet loses nothing.
  await ben.mouse.click(20, 400);
  // Cancelling the question leads back to the sheet with the address and name still filled in, and
  // Next goes on from there.
  const question = ben.getByRole('dialog', { name: 'Discard your changes?' });
  await question.getByRole('button', { name: 'Cancel' }).click();
  await add.getByRole('button', { name: 'Next' }).click();
  await fillServers(add, imap.port, smtp.port);
  await expectAccessible(ben);
  const password = add.getByLabel('Password');
  // A refused login must leave the sheet open with its servers filled in, so that only the
  // password has to be typed again.
  await password.fill('wrong');
  await add.getByRole('button', { name: 'Check and add' }).click();
  await expect(add.getByRole('alert')).toHaveText('The mail server refused the user name or password.');
  await password.fill(imap.password);
  await add.getByRole('button', { name: 'Check and add' }).click();
  await expect(
    ben.getByText('Sent for approval. An Owner or Administrator checks it before any email comes in.'),
  ).toBeVisible();
  // This email arrives while the mailbox still waits for approval, yet it has to be in Ben's inbox
  // once Ann has approved. Its ID is kept so that the answer written elsewhere can refer to it.
  const question1 = '<question@mail.example>';
  imap.deliver(ADDRESS, rawMail({ Subject: 'No hot water', 'Message-ID': question1 }));

  const waiting = ann.getByRole('region', { name: 'Waiting for approval' });
  await expect(waiting).toContainText('Only Ben');
  await expectAccessible(ann);
  await waiting.getByRole('button', { name: 'Approve', exact: true }).click();
  await expect(waiting).toBeHidden();
  const card = ann.getByRole('article', { name: 'Ben' });
  // Ann may approve and manage the mailbox without reading it. The end of the test checks the same
  // in her inbox.
  await expect(card).toContainText('you don’t see its tickets');
  await expectAccessible(ann);

  await ben.goto('/app/inbox?who=all');
  await expect(tickets(ben)).toContainText(['No hot water']);
  // On the phone, in the mailbox's own app.
  const answer = { From: ADDRESS, To: HELEN, Subject: 'Re: No hot water', 'In-Reply-To': question1 };
  imap.deliver(ADDRESS, rawMail(answer, 'We come at ten.'), { folder: 'Sent' });
  await tickets(ben).first().click();
  const answered = ben.getByRole('article').filter({ hasText: 'We come at ten.' });
  // Each attempt moves the clock past the next look and gives the page three seconds. If one look
  // comes too early or takes longer, the next attempt moves the clock again, for 30 seconds at
  // most.
  await expect(async () => {
    // The folder of sent e-mails is looked into every minute.
    own.moveClock(61_000);
    await expect(answered).toContainText('Sent outside Halvo Varno', { timeout: 3000 });
  }).toPass({ timeout: 30_000 });
  await expect(ben.getByRole('main').getByText('Waiting on customer').first()).toBeVisible();

  await card.getByRole('button', { name: '“We got your email” reply' }).click();
  const sends = ann.getByRole('checkbox', { name: 'Send it to every new conversation' });
  await sends.check();
  // The box was ticked but not saved. The tick has to survive the reload, and only Save turns the
  // reply on.
  await ann.reload();
  await card.getByRole('button', { name: '“We got your email” reply' }).click();
  await expect(sends).toBeChecked();
  await ann.getByRole('dialog').getByRole('button', { name: 'Save' }).click();
  await expect(ann.getByText('The automatic reply is on')).toBeVisible();
  await card.getByRole('button', { name: 'Housekeeping' }).click();
  const sheet = ann.getByRole('dialog', { name: 'Housekeeping for Ben' });
  await sheet.getByRole('button', { name: 'Check the server' }).click();
  // The sheet and the question that follows have a button of the same name, so each is looked up
  // in its own dialog.
  await sheet.getByRole('button', { name: 'Bring them in' }).click();
  const start = ann.getByRole('dialog', { name: `Bring in ${RECEIVED + SENT} older emails?` });
  await start.getByRole('button', { name: 'Bring them in' }).click();
  await sheet.getByRole('button', { name: 'Pause' }).click();
  await sheet.getByRole('button', { name: 'Continue' }).click();
  await expect(sheet.getByRole('button', { name: 'Pause' })).toBeVisible();
  // The server stops in the middle of the import, which was just paused and continued. After the
  // restart the import has to go on by itself, as nobody presses a button again, and the total
  // must still be 30: nothing lost and nothing counted twice.
  await own.kill();
  await own.start();
  own.moveClock(60_000);
  await expect(async () => {
    // The import moves on with the server's clock, so each attempt pushes it 16 seconds further
    // before the card is read again.
    own.moveClock(16_000);
    await ann.reload();
    await expect(card).toContainText(`Brought in ${RECEIVED + SENT}`, { timeout: 3000 });
  }).toPass({ timeout: 60_000 });

  await ben.goto('/app/inbox?view=done&who=all');
  await expect(tickets(ben)).toHaveCount(RECEIVED / 2);
  await ann.goto('/app/inbox?view=done&who=all');
  // Waiting for the tab first makes sure that the page is there; an empty list on a page that is
  // still loading would prove nothing.
  await expect(ann.getByRole('tab', { name: 'Done' })).toBeVisible();
  await expect(tickets(ann)).toHaveCount(0);
  // The automatic reply was on during the import, so this shows that older emails set off no
  // reply.
  expect(smtp.mails).toEqual([]);
  // The app's server ends before the mail servers it talks to.
  await own.end();
  await Promise.all([imap.remove(), smtp.close()]);
});

test('a mailbox is connected on the provider’s own page, or not', async ({ team }) => {
  const { page } = await team.join('Ann', 'owner');
  // Goes as far as the sign-in page, where each of the two runs then takes its own way out, Cancel
  // or Allow.
  const connect = async () => {
    await page.goto('/app/mailboxes');
    await page.getByRole('button', { name: 'Add a mailbox' }).first().click();
    await page.getByRole('button', { name: 'Connect Google' }).click();
    await page.getByLabel('Email address').fill('info@office.example');
  };
  await connect();
  await expectAccessible(page);
  await page.getByRole('button', { name: 'Cancel' }).click();
  await expect(page.getByRole('alert')).toHaveText(
    'The connection was cancelled on the sign-in page. Nothing was added.',
  );
  // The whole address has to match, so nothing of the cancelled sign-in may be left behind in it.
  await expect(page).toHaveURL('/app/mailboxes');

  await connect();
  await page.getByRole('button', { name: 'Allow' }).click();
  await expect(
    page.getByText('Mailbox connected. Halvo Varno checks it for new email about every minute.'),
  ).toBeVisible();
  await expect(page.getByRole('article', { name: 'info' })).toContainText('Connected with Google');
  await page.reload();
  await expect(page.getByRole('alert')).toHaveCount(0);
});

test('whoever a colleague takes out of a mailbox stays out when somebody else adds people', async ({
  team,
}) => {
  const ann = await team.join('Ann', 'owner');
  const ben = await team.join('Ben');
  await team.join('Cleo');
  const { page, api } = ann;
  const mailbox = makeMailbox(ann.organizationId);
  // Stands for a change made elsewhere while the sheet is open. It sends the whole list, so
  // whoever is not named loses access.
  const letSee = async (...people: Colleague[]) => {
    const data = { access: 'chosen', membershipIds: people.map(({ membershipId }) => membershipId) };
    expect((await api.put(`/api/v1/mailboxes/${mailbox}/access`, { data })).ok()).toBe(true);
  };
  await letSee(ann, ben);
  await page.goto('/app/mailboxes');
  await page.getByRole('button', { name: 'Who sees it' }).click();
  const sheet = page.getByRole('dialog');
  await sheet.getByLabel('Cleo').check();
  // At this point Cleo is ticked but not saved, and Ben is taken out behind the open sheet. The
  // sheet has to take over that change and keep Cleo's tick; if it saved the list it was opened
  // with, Ben would be back in.
  await letSee(ann);
  await expect(sheet.getByLabel('Ben')).not.toBeChecked();
  await sheet.getByRole('button', { name: 'Save' }).click();
  const seers = page.getByRole('article', { name: 'Service' });
  await expect(seers).toContainText('Cleo');
  await expect(seers).not.toContainText('Ben');
});
