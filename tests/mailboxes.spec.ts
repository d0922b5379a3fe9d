/** Colleagues bring their own mailbox: somebody in charge lets it in, and nobody else reads it. */
import type { Page } from '@playwright/test';
import { openSmtpServer } from '#server/domains/mail/public/smtp-testing.ts';
import { rawMail } from '#server/domains/mail/public/testing.ts';
import { expectAccessible } from './support/accessible.ts';
import { startMailServer, whyNoMailServer } from './support/mail-server.ts';
import { type Colleague, expect, test } from './support/test.ts';

const ADDRESS = 'ben@office.example';

const tickets = (page: Page) => page.getByRole('list', { name: 'Tickets' }).getByRole('link');
const open = ({ page }: Colleague, path: string) => page.goto(`/app/${path}`);

test('a colleague brings a mailbox, an Owner approves it, and only the colleague reads it', async ({
  team,
}) => {
  const obstacle = whyNoMailServer();
  test.skip(Boolean(obstacle), obstacle);
  test.setTimeout(120_000);
  const [imap, smtp] = [await startMailServer(), await openSmtpServer()];
  const [ann, ben] = [await team.join('Ann', 'owner'), await team.join('Ben')];

  await open(ben, 'mailboxes');
  await expect(ben.page.getByText('Owners and Administrators add and change mailboxes.')).toBeVisible();
  await expect(ben.page.getByRole('button', { name: 'Add a mailbox' })).toHaveCount(0);
  await open(ann, 'mailboxes');
  await ann.page.getByRole('switch', { name: 'Let staff add their own mailboxes' }).check();
  await expect(ann.page.getByText('Managers and Staff can add their own mailboxes')).toBeVisible();

  const add = ben.page.getByRole('dialog', { name: 'Add a mailbox' });
  await ben.page.getByRole('button', { name: 'Add a mailbox' }).first().click();
  await expect(add.getByRole('radio', { name: /^Only me/ })).toBeChecked();
  await expectAccessible(ben.page);
  await add.getByLabel('What email address do customers write to?').fill(ADDRESS);
  await add.getByLabel('Name your team sees').fill('Ben');
  // A slip beside the sheet loses nothing.
  await ben.page.mouse.click(20, 400);
  await ben.page
    .getByRole('dialog', { name: 'Discard your changes?' })
    .getByRole('button', { name: 'Cancel' })
    .click();
  await add.getByRole('button', { name: 'Next' }).click();
  for (const [title, port] of [
    ['Incoming mail (IMAP)', imap.port],
    ['Outgoing mail (SMTP)', smtp.port],
  ] as const) {
    const server = add.getByRole('group', { name: title });
    await server.getByLabel('Server').fill('127.0.0.1');
    await server.getByLabel('Port', { exact: true }).fill(String(port));
    await server.getByRole('checkbox').uncheck();
  }
  await expectAccessible(ben.page);
  const password = add.getByLabel('Password');
  await password.fill('wrong');
  await add.getByRole('button', { name: 'Check and add' }).click();
  await expect(add.getByRole('alert')).toHaveText('The mail server refused the user name or password.');
  await password.fill(imap.password);
  await add.getByRole('button', { name: 'Check and add' }).click();
  await expect(
    ben.page.getByText('Sent for approval. An Owner or Administrator checks it before any email comes in.'),
  ).toBeVisible();
  imap.deliver(ADDRESS, rawMail({ Subject: 'No hot water' }));

  const waiting = ann.page.getByRole('region', { name: 'Waiting for approval' });
  await expect(waiting).toContainText('Only Ben');
  await expectAccessible(ann.page);
  await waiting.getByRole('button', { name: 'Approve', exact: true }).click();
  await expect(waiting).toBeHidden();
  await expect(ann.page.getByRole('article', { name: 'Ben' })).toContainText('you don’t see its tickets');
  await expectAccessible(ann.page);

  await open(ben, 'inbox?who=all');
  await expect(tickets(ben.page)).toContainText(['No hot water']);
  await open(ann, 'inbox?who=all');
  await expect(ann.page.getByRole('tab', { name: 'Needs reply' })).toHaveText('Needs reply0');
  await expect(tickets(ann.page)).toHaveCount(0);
  await Promise.all([imap.remove(), smtp.close()]);
});

test('a mailbox is connected on the provider’s own page, or not', async ({ team }) => {
  const { page } = await team.join('Ann', 'owner');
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
