/*
 * Runs the reading of an inbox against a real mail server and looks at the outcome as a member
 * does, through the tickets and the mailbox status. One mailbox goes through a wrong password, a
 * file that cannot be stored, and a server that stops and numbers its e-mails anew. Each stage
 * builds on the tickets of the one before, so their order matters.
 */
import { afterAll, beforeAll, expect, test } from 'vitest';
import { moveClock } from '#server/core/clock.ts';
import { get, sql, write } from '#server/core/database.ts';
import { settings } from '#server/core/settings.ts';
import { openTestServer } from '#server/core/testing.ts';
import type { Mailbox } from '#shared/records/mailboxes.ts';
import type { TicketListItem } from '#shared/records/tickets.ts';
import { type MailServer, startMailServer, whyNoMailServer } from '../../../../tests/support/mail-server.ts';
import { saveMailServer } from '../connecting/mail-servers.ts';
import { makeMailbox, rawMail } from '../public/testing.ts';
import { startReadingMail } from './imap-connections.ts';

const server = openTestServer();
settings.secretKey = 'a key for tests';
const obstacle = whyNoMailServer();
let mailServer: MailServer;
/**
 * Does nothing until reading starts, so that the cleanup also works after a skipped test.
 */
let stopReading = () => {};

beforeAll(async () => {
  if (!obstacle) mailServer = await startMailServer();
});
afterAll(async () => {
  stopReading();
  await mailServer?.remove();
});

test('mail that arrives becomes tickets, through breaks and a new numbering', { timeout: 30_000 }, async ({
  skip,
}) => {
  skip(Boolean(obstacle), obstacle);
  const organizationId = server.organization();
  const ann = server.join(organizationId, 'Ann', 'owner');
  const address = 'service@test.example';
  const id = makeMailbox(organizationId, undefined, { address });
  const login = { host: '127.0.0.1', port: mailServer.port, secure: false, username: address };
  const connect = (password: string) => write(() => saveMailServer(id, 'imap', { ...login, password }));
  const deliver = (Subject: string) => mailServer.deliver(address, rawMail({ Subject }));
  const subjects = async () =>
    (await ann.ask<{ data: TicketListItem[] }>('GET', '/tickets')).body.data
      .map(({ subject }) => subject)
      .toSorted();
  const state = async () => {
    const [mailbox] = (await ann.ask<{ data: Mailbox[] }>('GET', '/mailboxes')).body.data;
    return [mailbox?.status, mailbox?.lastError];
  };
  const isConnected = () => get(sql`select 1 from mailPlaces where mailboxId = ${id}`) !== undefined;
  const soon = { timeout: 8000, interval: 50 };

  // Comes before any place is remembered, so it counts as older mail and must be missing from each
  // list of subjects below.
  deliver('From before');
  connect('wrong');
  stopReading = startReadingMail();
  await expect.poll(state, soon).toEqual(['failing', 'auth_failed']);
  stopReading();
  connect(mailServer.password);
  stopReading = startReadingMail();
  // Without this wait, "First" could arrive before the place is remembered and pass for older
  // mail.
  await expect.poll(isConnected, soon).toBe(true);
  await expect.poll(state, soon).toEqual(['working', null]);

  deliver('First');
  await expect.poll(subjects, soon).toEqual(['First']);

  const folder = settings.data;
  // Not a folder, so no file can be stored under it. The PDF fails, while the e-mail behind it has
  // no file and comes in.
  settings.data = '/dev/null';
  const page = { Subject: 'With a file', 'Content-Type': 'application/pdf' };
  mailServer.deliver(address, rawMail(page));
  deliver('Behind it');
  await expect.poll(subjects, soon).toEqual(['Behind it', 'First']);
  expect(await state()).toEqual(['failing', 'ingest_failed']);
  settings.data = folder;
  // The first failure waits 60 seconds, so 61 make the e-mail due again.
  moveClock(61_000);
  await expect.poll(subjects, soon).toEqual(['Behind it', 'First', 'With a file']);
  await expect.poll(state, soon).toEqual(['working', null]);

  await mailServer.stop();
  deliver('Second');
  // The remembered numbers no longer hold, so e-mails are compared by their marks. A second
  // "First" in the list would mean that this failed.
  mailServer.renumber(address);
  await mailServer.start();
  await expect.poll(subjects, soon).toEqual(['Behind it', 'First', 'Second', 'With a file']);
  expect(mailServer.marks(address).filter(Boolean)).toEqual([]);
});
