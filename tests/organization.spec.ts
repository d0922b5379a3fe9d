/** An Owner takes everything along, and ends the organization the day after. */

import { spawnSync } from 'node:child_process';
import { readdirSync } from 'node:fs';
import { join } from 'node:path';
import { get, sql, write } from '#server/core/database.ts';
import { saveMailServer } from '#server/domains/mail/connecting/mail-servers.ts';
import { openSmtpServer } from '#server/domains/mail/public/smtp-testing.ts';
import { makeMailbox, rawMail } from '#server/domains/mail/public/testing.ts';
import { makeTicket } from '#server/domains/tickets/public/testing.ts';
import { DAY_MS } from '#shared/vocabulary/durations.ts';
import { expectAccessible } from './support/accessible.ts';
import { startMailServer, whyNoMailServer } from './support/mail-server.ts';
import { expect, test } from './support/test.ts';

const SERVICE = 'service@closing.example';

test('an Owner exports everything, and deletes the organization: everyone is out, and no mail goes or comes', async ({
  server,
  team,
}, testInfo) => {
  const obstacle = whyNoMailServer();
  test.skip(Boolean(obstacle), obstacle);
  // This triples the time limit: the test waits for two looks at a real mailbox, an export and a
  // fixed pause.
  test.slow();
  const mailServer = await startMailServer();
  const smtp = await openSmtpServer(() => {});
  const [ann, ben] = [await team.join('Ann', 'owner'), await team.join('Ben')];
  const { page, api } = ann;
  const mailboxId = makeMailbox(ann.organizationId, undefined, { address: SERVICE });
  // Mail that leaves this mailbox ends up in `smtp.mails`, which has to be empty at the end.
  smtp.connect(mailboxId);
  const login = { host: '127.0.0.1', port: mailServer.port, secure: false, username: SERVICE };
  write(() => saveMailServer(mailboxId, 'imap', { ...login, password: mailServer.password }));
  server.moveClock(1);
  const ticketId = makeTicket(ann.organizationId, { mailboxId });
  // The reply is due two days from now. The clock later moves on by one day and then by two, three
  // in all, so it would have gone out by then had the organization lived on.
  const later = {
    kind: 'reply',
    text: 'We come tomorrow.',
    sendAt: new Date(Date.now() + 2 * DAY_MS).toISOString(),
    clientKey: crypto.randomUUID(),
  };
  const scheduled = await api.post(`/api/v1/tickets/${ticketId}/messages`, { data: later });
  expect(scheduled.status()).toBe(200);

  const ticketCount = () =>
    get(sql`select count(*) as count from tickets where organizationId = ${ann.organizationId}`);
  // What lies there before the server has looked is not the team's.
  const isRead = () =>
    get(sql`select 1 from mailboxes where id = ${mailboxId} and lastCheckedAt is not null`);
  // `get` answers undefined as long as no row fits, so this waits for the first look at the
  // mailbox. Delivered earlier, "In time" would not become a ticket.
  await expect.poll(isRead, { timeout: 15_000 }).toBeDefined();
  mailServer.deliver(SERVICE, rawMail({ Subject: 'In time', To: SERVICE }));
  // One ticket was made directly and one comes from "In time". The same count is expected again
  // after the deletion.
  await expect.poll(ticketCount, { timeout: 15_000 }).toEqual({ count: 2 });

  await page.goto('/app/organization#export');
  const section = page.locator('#export');
  await expect(section).toBeInViewport();
  await section.getByRole('button', { name: 'Export my data' }).click();
  await expect(section.getByText('Being made…')).toBeVisible();
  await expect(section.getByText('Ready: made on')).toBeVisible({ timeout: 20_000 });
  await expectAccessible(page);
  // The wait for the download is set up before the click. The other way round, a quick download
  // could begin before anyone listens.
  const [download] = await Promise.all([
    page.waitForEvent('download'),
    section.getByRole('link', { name: 'Download the ZIP' }).click(),
  ]);
  const zip = testInfo.outputPath('data.zip');
  await download.saveAs(zip);
  // `unzip -t` unpacks each entry in memory and compares its checksum, so a ZIP that was cut short
  // fails here. Without the program there is no output, and the test fails as well.
  expect(spawnSync('unzip', ['-t', zip], { encoding: 'utf8' }).stdout).toContain('No errors detected');

  server.moveClock(DAY_MS);
  // Ben's page stays open on the inbox from here on. He does nothing more, so what he sees after
  // the deletion has reached him by itself.
  await ben.page.goto('/app/inbox?who=all');
  await expect(ben.page.getByRole('link', { name: /No hot water/ })).toBeVisible();
  const erase = async () => {
    await page.getByRole('button', { name: 'Delete organization…' }).click();
    const dialog = page.getByRole('dialog');
    // Capitals, a doubled space and a space at the end differ from "Test company" on purpose: the
    // name typed to confirm is still accepted.
    await dialog.getByRole('textbox').fill('test  COMPANY ');
    await dialog.getByRole('button', { name: 'Delete organization' }).click();
    return dialog;
  };
  // The first try ends in a request to confirm who one is, and deletes nothing. The helper hands
  // back the dialog, still open, to go on from there.
  const dialog = await erase();
  await expect(dialog.getByText('For safety, please confirm it is you first.')).toBeVisible();
  await expectAccessible(page);
  await dialog.getByRole('button', { name: 'Confirm with Halvo Account' }).click();
  await page.getByRole('button', { name: 'Yes, it is me' }).click();
  // Confirming leads away from the page and back to it, and the dialog is gone by then. That is
  // why the whole of `erase` runs a second time.
  await page.waitForURL('/app/organization');
  await erase();
  await expect(page.getByText('Test company was deleted')).toBeVisible();
  // Both are out: Ann, who deleted the organization, and Ben, whose page was merely open.
  for (const one of [page, ben.page]) {
    await expect(one.getByRole('heading', { name: 'Your team, in one place' })).toBeVisible();
  }

  // The mail server itself still takes mail for the address, so this one does arrive there. The
  // count below shows that it is no longer fetched.
  mailServer.deliver(SERVICE, rawMail({ Subject: 'Too late', To: SERVICE }));
  server.moveClock(2 * DAY_MS);
  // The server has looked at its mailboxes and at what is due once it answers another request after that.
  await page.waitForTimeout(1500);
  // Mail is looked for in two places, the SMTP server of the mailbox and the outbox folder in the
  // server's data, so that neither way out is missed.
  expect(smtp.mails).toEqual([]);
  const outbox = join(server.data, 'outbox');
  expect(readdirSync(outbox, { recursive: true }).filter((name) => String(name).includes('helen'))).toEqual(
    [],
  );
  // Still 2: "Too late" made no ticket, and the rows of the two earlier ones are still in the
  // database although nobody can reach them.
  expect(ticketCount()).toEqual({ count: 2 });
  expect((await api.get('/api/v1/tickets')).status()).toBe(403);
  // Both servers run until the last check, so that a mail sent or fetched late would have had
  // somewhere to go.
  await Promise.all([mailServer.remove(), smtp.close()]);
});

test('a colleague’s change and one’s own are both kept', async ({ team }) => {
  const [{ page }, ada] = [await team.join('Ann', 'owner'), await team.join('Ada', 'admin')];
  await page.goto('/app/organization');
  // Typed but not saved: this is the change of one's own that must survive what Ada does next.
  await page.getByLabel('Phone').fill('+44 20 7946 0018');
  const theirs = { data: { name: 'Marlow & Finch', website: 'marlow.example' } };
  expect((await ada.api.patch('/api/v1/company', theirs)).status()).toBe(200);
  await expect(page.getByLabel('Website')).toHaveValue('https://marlow.example');
  await expect(page.getByLabel('Phone')).toHaveValue('+44 20 7946 0018');
  await page.getByRole('button', { name: 'Save', exact: true }).click();
  await expect(page.getByText('Saved', { exact: true })).toBeVisible();
  // Read through Ada's access, from the server. If Ann's save sent back the name her page was
  // opened with, Ada's new one would be lost here.
  const company = await (await ada.api.get('/api/v1/company')).json();
  expect(company).toMatchObject({ name: 'Marlow & Finch', phone: '+44 20 7946 0018' });
  await page.getByRole('switch', { name: 'Games in chat' }).uncheck();
  await expect(page.getByLabel('Daily time for each person')).toBeHidden();
  await expectAccessible(page);
});
