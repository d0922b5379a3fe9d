/*
 * Reads mailboxes through a sparse mail server that stands in front of a real one. The mailboxes
 * sign in to the sparse one, while the tests deliver and look up mail on the real one directly, so
 * they see what truly lies there. The servers, the background work and the clock are shared by all
 * tests, and the clock only moves forward; each test makes its own organization and address.
 */
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { moveClock } from '#server/core/clock.ts';
import { get, sql, write } from '#server/core/database.ts';
import { settings } from '#server/core/settings.ts';
import { openTestServer } from '#server/core/testing.ts';
import type { Mailbox } from '#shared/records/mailboxes.ts';
import type { TicketListItem } from '#shared/records/tickets.ts';
import { HOUR_MS } from '#shared/vocabulary/durations.ts';
import { type MailServer, startMailServer, whyNoMailServer } from '../../../../tests/support/mail-server.ts';
import { startSparseMailServer } from '../../../../tests/support/sparse-mail-server.ts';
import { saveMailServer } from '../connecting/mail-servers.ts';
import { openImap } from '../connecting/sign-in.ts';
import { startServerWork } from '../housekeeping/connections.ts';
import { newMessageId, sendEmail } from '../public/send-email.ts';
import { openSmtpServer } from '../public/smtp-testing.ts';
import { makeMailbox, rawMail } from '../public/testing.ts';
import { checkNow, startReadingMail } from './imap-connections.ts';

const server = openTestServer();
settings.secretKey = 'a key for tests';
/**
 * Where this gives a reason, beforeAll starts nothing and each test skips with that reason; the
 * servers then stay undefined, hence the optional calls in afterAll.
 */
const obstacle = whyNoMailServer();
let real: MailServer;
let sparse: Awaited<ReturnType<typeof startSparseMailServer>>;
const ends: (() => void)[] = [];

beforeAll(async () => {
  if (obstacle) return;
  real = await startMailServer();
  sparse = await startSparseMailServer(real.port);
  ends.push(startReadingMail(), startServerWork());
});
afterAll(async () => {
  // The background work ends before the servers go, so that it does not run into closed
  // connections.
  for (const end of ends) end();
  sparse?.close();
  await real?.remove();
});

const soon = { timeout: 10_000, interval: 50 };

function company(name: string) {
  const organizationId = server.organization();
  const ann = server.join(organizationId, 'Ann', 'owner');
  const address = `${name}@test.example`;
  const id = makeMailbox(organizationId, undefined, { address });
  const login = { host: '127.0.0.1', port: sparse.port, secure: false, username: address };
  return {
    id,
    ann,
    address,
    connect: (password: string) => write(() => saveMailServer(id, 'imap', { ...login, password })),
    deliver: (Subject: string) => real.deliver(address, rawMail({ Subject })),
    // Sorted by subject, not by arrival: 'Fourth' comes before 'Second' in what is expected below.
    tickets: async () =>
      (await ann.ask<{ data: TicketListItem[] }>('GET', '/tickets')).body.data.toSorted((one, other) =>
        one.subject.localeCompare(other.subject),
      ),
    subjectsIn: (folder?: string) =>
      real
        .mails(address, folder)
        .flatMap((mail) => /^Subject: (.*)$/m.exec(mail)?.[1]?.trim() ?? [])
        .toSorted(),
  };
}

test('a server that leaves out what it may gives all mail once, takes copies, and erases nothing else', {
  timeout: 60_000,
}, async ({ skip }) => {
  skip(Boolean(obstacle), obstacle);
  const { id, ann, address, connect, deliver, tickets, subjectsIn } = company('sparse');
  const subjects = async () => (await tickets()).map(({ subject }) => subject);
  // Lies there before the mailbox is connected, so it must never become a ticket, and must still
  // be in the inbox at the end.
  deliver('From before');
  connect(real.password);
  await checkNow(id);
  deliver('First');
  await checkNow(id);
  expect(await subjects()).toEqual(['First']);

  const smtp = await openSmtpServer();
  smtp.connect(id);
  const words = { subject: 'Answer', text: 'At ten', html: '<p>At ten</p>', files: [], references: [] };
  const people = { from: { name: 'Ann', address }, to: ['helen@mail.example'], cc: [] };
  await sendEmail(id, { messageId: newMessageId(address), ...people, ...words });
  await smtp.close();
  moveClock(31_000);
  await expect.poll(() => subjectsIn('Sent'), soon).toEqual(['Answer']);
  // The copy is put into the folder in the background. Once serverWork has no row left, that work
  // is done, and the next check must not make a ticket of 'Answer'.
  await expect.poll(() => get(sql`select 1 from serverWork`), soon).toBeUndefined();
  deliver('Second');
  await checkNow(id);
  expect(await subjects()).toEqual(['First', 'Second']);

  vi.spyOn(console, 'error').mockImplementation(() => {});
  await real.stop();
  deliver('Third');
  // Whatever numbers the e-mails have from here on, 'First' and 'Second' must not come in twice:
  // takeIn refuses a mark that takenMails already holds.
  real.renumber(address);
  await real.start();
  // A check may fail while the connection is being made again. The failure becomes undefined,
  // which equals no list, so the poll tries again for up to ten seconds.
  await expect.poll(() => checkNow(id).then(subjects, () => {}), soon).toEqual(['First', 'Second', 'Third']);
  deliver('Fourth');
  await checkNow(id);
  expect(await subjects()).toEqual(['First', 'Fourth', 'Second', 'Third']);

  // Somebody has marked one, and may want it back.
  const phone = await openImap(id);
  await phone.mailboxOpen('INBOX');
  // Without the uid option, '1' is a position: the first e-mail of the inbox, 'From before'. A
  // plain expunge removes whatever carries this flag, so moving another e-mail to the trash could
  // take this one along.
  await phone.messageFlagsAdd('1', ['\\Deleted']);
  await ann.ask('PATCH', `/mailboxes/${id}`, {
    housekeeping: { serverDelete: 'trash', serverDeleteDays: 0 },
  });
  // `place` counts in the list sorted by subject, so 0 is 'First' among First, Fourth, Second and
  // Third.
  const trash = async (place: number) => {
    await ann.ask('DELETE', `/tickets/${(await tickets())[place]?.id}`);
    moveClock(31_000);
  };
  await trash(0);
  await expect.poll(() => subjectsIn('Trash'), soon).toEqual(['First']);
  await expect.poll(() => get(sql`select 1 from serverWork`), soon).toBeUndefined();
  expect(subjectsIn()).toContain('From before');
  phone.close();
});

test('a refused password is tried again once an hour, and a new one at once', { timeout: 30_000 }, async ({
  skip,
}) => {
  skip(Boolean(obstacle), obstacle);
  vi.spyOn(console, 'error').mockImplementation(() => {});
  const { id, ann, connect } = company('changed');
  // The other tests sign in to the same server too, so only the difference from here counts.
  const before = sparse.signIns();
  const tries = async () => {
    // All three checks must fail alike, though at most one of them may reach the server. The
    // result adds up over calls: 1 at first, then 2 after an hour.
    for (const _ of [1, 2, 3]) await expect(checkNow(id)).rejects.toThrow('auth_failed');
    return sparse.signIns() - before;
  };
  connect('old');
  expect(await tries()).toBe(1);
  moveClock(HOUR_MS);
  expect(await tries()).toBe(2);
  connect(real.password);
  // The clock has not moved since the last refusal, so this passes only if a new password ends the
  // waiting.
  await checkNow(id);
  const [mailbox] = (await ann.ask<{ data: Mailbox[] }>('GET', '/mailboxes')).body.data;
  expect(mailbox).toMatchObject({ status: 'working', lastError: null });
});

test('mail comes in where the folder of sent e-mails stays closed', { timeout: 30_000 }, async ({ skip }) => {
  skip(Boolean(obstacle), obstacle);
  const warned = vi.spyOn(console, 'warn').mockImplementation(() => {});
  const { id, connect, deliver, tickets } = company('closed');
  connect(real.password);
  const phone = await openImap(id);
  // The folder has to exist before it is closed: without a path, sentFolder returns before it
  // tries to open anything, and no warning would come.
  await phone.mailboxCreate('Sent');
  phone.close();
  sparse.closeFolder('Sent');
  await checkNow(id);
  deliver('First');
  await checkNow(id);
  expect((await tickets()).map(({ subject }) => subject)).toEqual(['First']);
  // Two checks, one warning: after the first failure sentFolder remembers that the folder is
  // closed and leaves it alone.
  expect(warned).toHaveBeenCalledOnce();
});
