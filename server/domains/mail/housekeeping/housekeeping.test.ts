/*
 * Tries the housekeeping against a real mail server: what happens to e-mail after intake, copies
 * of sent e-mail, older e-mail and answers to a renamed copy. Each test makes a company of its own
 * with makeCompany, delivers e-mails or asks the API, moves the clock where work is due later, and
 * polls until the background work shows. The app server, the mail server and the workers are
 * shared by the tests. Without a mail server the tests are skipped, with the obstacle as the
 * reason.
 */
import { afterAll, beforeAll, expect, test } from 'vitest';
import { moveClock, now } from '#server/core/clock.ts';
import { get, insert, sql, update, write } from '#server/core/database.ts';
import { settings } from '#server/core/settings.ts';
import { openTestServer, passTime } from '#server/core/testing.ts';
import type { Mailbox } from '#shared/records/mailboxes.ts';
import type { Ticket, TicketListItem } from '#shared/records/tickets.ts';
import { DAY_MS } from '#shared/vocabulary/durations.ts';
import { type MailServer, startMailServer, whyNoMailServer } from '../../../../tests/support/mail-server.ts';
import { saveMailServer } from '../connecting/mail-servers.ts';
import { openImap } from '../connecting/sign-in.ts';
import { rememberEmail } from '../public/emails.ts';
import { newMessageId, sendEmail } from '../public/send-email.ts';
import { openSmtpServer } from '../public/smtp-testing.ts';
import { makeMailbox, rawMail } from '../public/testing.ts';
import { startReadingMail } from '../reading/imap-connections.ts';
import { startServerWork } from './connections.ts';

const server = openTestServer();
settings.secretKey = 'a key for tests';
const obstacle = whyNoMailServer();
let mailServer: MailServer;
/**
 * These do nothing until beforeAll replaces them, so afterAll can call them even when an obstacle
 * made beforeAll return early.
 */
let stopReading = () => {};
let stopWork = () => {};

beforeAll(async () => {
  if (obstacle) return;
  mailServer = await startMailServer();
  stopReading = startReadingMail();
  stopWork = startServerWork();
});
afterAll(async () => {
  stopReading();
  stopWork();
  await mailServer?.remove();
});

/**
 * Polls wait in real time, whatever the moved clock says: a look every 50 ms, for ten seconds at
 * most.
 */
const soon = { timeout: 10_000, interval: 50 };

/** A company whose mailbox lies on a real mail server. `before`: what is there when it is connected. */
async function makeCompany(name: string, before = () => {}) {
  const organizationId = server.organization();
  const ann = server.join(organizationId, 'Ann', 'owner');
  const address = `${name}@test.example`;
  const id = makeMailbox(organizationId, undefined, { address });
  before();
  const login = { host: '127.0.0.1', port: mailServer.port, secure: false, username: address };
  write(() => saveMailServer(id, 'imap', { ...login, password: mailServer.password }));
  moveClock(1);
  // The company is handed out only once mailPlaces has two rows for the mailbox, so what a test
  // delivers itself comes after that.
  await expect
    .poll(() => get(sql`select count(*) as count from mailPlaces where mailboxId = ${id}`), soon)
    .toEqual({ count: 2 });
  // Sorted, so that the order of arrival does not matter. Duplicates stay in the list, so an
  // e-mail copied or moved twice would fail a comparison.
  const subjectsIn = (folder: string) => {
    const path = folder === 'INBOX' ? undefined : folder;
    return mailServer
      .mails(address, path)
      .flatMap((mail) => /^Subject: (.*)$/m.exec(mail)?.[1]?.trim() ?? [])
      .toSorted();
  };
  return {
    id,
    ann,
    address,
    subjectsIn,
    deliver: (Subject: string, headers = {}, place = {}) =>
      mailServer.deliver(address, rawMail({ Subject, ...headers }), place),
    keep: (housekeeping: object) => ann.ask('PATCH', `/mailboxes/${id}`, { housekeeping }),
    mailbox: async () => (await ann.ask<{ data: Mailbox[] }>('GET', '/mailboxes')).body.data[0],
    tickets: async (view = 'all') =>
      (await ann.ask<{ data: TicketListItem[] }>('GET', `/tickets?view=${view}&limit=200`)).body.data,
    ticket: async (ticketId = '') => (await ann.ask<Ticket>('GET', `/tickets/${ticketId}`)).body,
  };
}

test('what was taken in is marked, moved and deleted on the mail server as the mailbox is set up', {
  timeout: 60_000,
}, async ({ skip }) => {
  skip(Boolean(obstacle), obstacle);
  const { ann, id, subjectsIn, deliver, keep, tickets, mailbox } = await makeCompany('tidy', () =>
    mailServer.deliver('tidy@test.example', rawMail({ Subject: 'From before' })),
  );
  expect((await mailbox())?.housekeeping).toEqual({
    afterIntake: 'leave',
    serverDelete: 'ask',
    serverDeleteDays: 15,
    saveSent: true,
    saveSentApplies: true,
    pending: 0,
  });
  const ticketOf = async (subject: string) =>
    (await tickets()).find((ticket) => ticket.subject === subject)?.id;
  deliver('First');
  await expect.poll(() => ticketOf('First'), soon).toBeDefined();
  await keep({ afterIntake: 'move', serverDelete: 'trash', serverDeleteDays: 7 });
  deliver('Second');
  await expect.poll(() => subjectsIn('Halvo Varno'), soon).toEqual(['Second']);
  // First came in while afterIntake was still 'leave', and a changed setting does not reach back:
  // only Second was moved.
  await expect.poll(() => subjectsIn('INBOX'), soon).toEqual(['First', 'From before']);

  const remove = async (subject: string) => ann.ask('DELETE', `/tickets/${await ticketOf(subject)}`);
  // The id is looked up before the removal, since the restore needs it afterwards. Second,
  // restored, must outlast the seven days; First, which stays deleted, must not.
  const second = await ticketOf('Second');
  await remove('Second');
  await ann.ask('POST', `/tickets/${second}/restore`);
  await remove('First');
  // A second client puts First elsewhere, as a person would on a phone. Its recorded folder is now
  // wrong, and after the update below its recorded number too, so it has to be found by its
  // Message-ID.
  const phone = await openImap(id);
  await phone.mailboxCreate('Archive');
  await phone.mailboxOpen('INBOX');
  await phone.messageMove({ subject: 'First' }, 'Archive');
  phone.close();
  expect(subjectsIn('Archive')).toEqual(['First']);
  // As if the server had counted anew: another e-mail has the number now.
  write(() => update('serverMails', { uid: 1 }, sql`mailboxId = ${id}`));
  // One second past the seven days of serverDeleteDays, so the deletion of First is due.
  moveClock(7 * DAY_MS + 1000);
  await expect.poll(() => subjectsIn('Trash'), soon).toEqual(['First']);
  // From before must survive: it was never taken in, and a deletion that went by the recorded
  // folder and number alone could hit the wrong e-mail.
  await expect.poll(() => subjectsIn('INBOX'), soon).toEqual(['From before']);
  expect(subjectsIn('Halvo Varno')).toEqual(['Second']);

  const queued = async (path: string, body?: object) =>
    (await ann.ask<{ queued: number }>('POST', `/mailboxes/${id}/${path}`, body)).body.queued;
  // The e-mails are little more than a week old, so none is past three months yet.
  expect(await queued('make-room', { olderThanMonths: 3 })).toBe(0);
  // Three calendar months have 92 days at most, so 95 days are enough on whatever date the test
  // runs.
  passTime(95 * DAY_MS);
  // Only Second counts: the ticket of First is deleted, and From before has no ticket at all.
  expect(await queued('make-room', { olderThanMonths: 3 })).toBe(1);
  await expect.poll(() => subjectsIn('Trash'), soon).toEqual(['First', 'Second']);
  expect(subjectsIn('INBOX')).toEqual(['From before']);
  await expect.poll(async () => (await mailbox())?.housekeeping?.pending, soon).toBe(0);
});

test('a copy of what was sent lies in Sent, unless the mail server keeps one itself', {
  timeout: 60_000,
}, async ({ skip }) => {
  skip(Boolean(obstacle), obstacle);
  const { id, address, subjectsIn, keep } = await makeCompany('copies');
  const smtp = await openSmtpServer();
  smtp.connect(id);
  const send = async (subject: string) => {
    const messageId = newMessageId(address);
    const words = { subject, text: 'Hello', html: '<p>Hello</p>' };
    const from = { name: 'Ann', address };
    const to = { to: ['helen@mail.example'], cc: [], bcc: ['kim@mail.example'] };
    await sendEmail(id, { messageId, references: [], from, ...to, ...words, files: [] });
    return messageId;
  };
  await send('Copied');
  // The first two are sent while saveSent is still on. Delivering this one to Sent under the same
  // Message-ID plays a mail server that keeps its own copy.
  const kept = await send('Kept by the server');
  mailServer.deliver(address, rawMail({ Subject: 'Kept by the server', 'Message-ID': `<${kept}>` }), {
    folder: 'Sent',
  });
  await keep({ saveSent: false });
  await send('Not wanted');
  // Copied is not there yet, because the copy waits to give the server time for its own. It
  // appears once the clock has moved 31 seconds, although saveSent is off by then: what counts is
  // the setting at the time of sending.
  expect(subjectsIn('Sent')).toEqual(['Kept by the server']);
  moveClock(31_000);
  await expect.poll(() => subjectsIn('Sent'), soon).toEqual(['Copied', 'Kept by the server']);
  // With no work left, a second copy of Kept by the server can no longer turn up, so the count
  // below is final. The query looks at the work of all mailboxes, not just this one.
  await expect.poll(() => get(sql`select 1 from serverWork`), soon).toBeUndefined();
  expect(subjectsIn('Sent')).toHaveLength(2);
  const copy = mailServer.mails(address, 'Sent').find((mail) => mail.includes('Copied'));
  expect(copy).toContain('Bcc: kim@mail.example');
  await smtp.close();
});

test('older e-mail is counted and brought in, through a pause and a stop, each once', {
  timeout: 90_000,
}, async ({ skip }) => {
  skip(Boolean(obstacle), obstacle);
  const address = 'older@test.example';
  const ask = (number: number) => ({
    'Message-ID': `<ask-${number}@mail.example>`,
    Subject: `Question ${number}`,
  });
  // Base64 turns four characters into three bytes, so 7800 characters make a file of 5850 bytes.
  // That is why storeBytes is expected between 5000 and 6000; the answers in Sent have no files
  // and add 0.
  const file = 'A'.repeat(7800);
  const company = await makeCompany('older', () => {
    const place = { at: new Date('2020-05-01T10:00:00Z') };
    for (let number = 0; number < 60; number += 1) mailServer.deliver(address, rawMail(ask(number)), place);
    const attached = { 'Content-Type': 'application/pdf', 'Content-Transfer-Encoding': 'base64' };
    mailServer.deliver(address, rawMail({ Subject: 'A plan', ...attached }, file), place);
    // Questions 0 to 19 get an answer from the mailbox's own address. Each must join the ticket of
    // its question, so 81 e-mails make 61 tickets: 60 questions and the plan.
    for (let number = 0; number < 20; number += 1) {
      const headers = { From: address, To: 'helen@mail.example', Subject: `Re: Question ${number}` };
      const answer = rawMail({ ...headers, 'In-Reply-To': `<ask-${number}@mail.example>` });
      mailServer.deliver(address, answer, { ...place, folder: 'Sent' });
    }
  });
  const { ann, id, tickets, ticket, mailbox } = company;
  const older = async () => (await mailbox())?.older;
  const act = async (action: string) =>
    (await ann.ask('POST', `/mailboxes/${id}/history`, { action })).status;
  expect(await older()).toMatchObject({ measuring: false, count: null, history: { state: 'none' } });
  await ann.ask('POST', `/mailboxes/${id}/older/measure`);
  await expect.poll(older, soon).toMatchObject({ measuring: false, count: 61, sentCount: 20 });
  const { storeBytes, sentStoreBytes } = (await older()) ?? {};
  expect(storeBytes).toBeGreaterThan(5000);
  expect(storeBytes).toBeLessThan(6000);
  expect(sentStoreBytes).toBe(0);

  const done = async () => (await older())?.history.done ?? 0;
  const state = async () => (await older())?.history.state;
  // Nothing has started, and 'none' is not a state that can be paused, so this is refused. The
  // second pause further down passes, because the state is already the one asked for.
  expect(await act('pause')).toBe(409);
  expect(await act('start')).toBe(204);
  await expect.poll(done, soon).toBeGreaterThan(0);
  expect(await act('pause')).toBe(204);
  expect(await act('pause')).toBe(204);
  // As when the server stops in between.
  stopWork();
  stopWork = startServerWork();
  // Were the pause kept only in memory, the restarted workers would go on and this number would
  // grow during the minute that follows.
  const paused = await done();
  moveClock(60_000);
  expect(await done()).toBe(paused);
  await act('resume');
  await expect.poll(done, soon).toBeGreaterThan(paused);
  // A connection that breaks begins at its usual pace again, so one long step would not always do.
  const laterState = () => {
    moveClock(60_000);
    return state();
  };
  await expect.poll(laterState, { interval: 500, timeout: 60_000 }).toBe('done');
  expect((await older())?.history).toEqual({ state: 'done', done: 81, total: 81, folder: null, error: null });
  const brought = await tickets('done');
  expect(brought).toHaveLength(61);
  expect(new Set(brought.map(({ subject }) => subject)).size).toBe(61);
  // Any question below 20 would do here, as only those have an answer in Sent.
  const answered = await ticket(brought.find(({ subject }) => subject === 'Question 3')?.id);
  expect(answered.messages).toMatchObject([
    { kind: 'in', at: '2020-05-01T10:00:00.000Z' },
    { kind: 'out', historic: true, sentOutside: false },
  ]);
  // A finished history may be started again. The state is 'running' before the request is
  // answered, so the 'done' awaited next belongs to this second run, which must add no tickets.
  expect(await act('start')).toBe(204);
  await expect.poll(state, soon).toBe('done');
  expect(await tickets('done')).toHaveLength(61);
});

test('a quick answer to what its mail server named anew finds the ticket', { timeout: 60_000 }, async ({
  skip,
}) => {
  skip(Boolean(obstacle), obstacle);
  const { id, ann, address, deliver, tickets, ticket } = await makeCompany('renamed');
  deliver('No hot water', { 'Message-ID': '<first@mail.example>' });
  await expect.poll(async () => (await tickets()).length, soon).toBe(1);
  const ticketId = (await tickets())[0]?.id ?? '';
  write(() => {
    const [messageId, name] = ['reply', 'ours@test.example'];
    const { organizationId } = ann;
    const reply = {
      id: messageId,
      organizationId,
      ticketId,
      kind: 'out',
      via: 'email',
      at: now(),
      text: 'At ten',
    };
    insert('ticketMessages', reply);
    rememberEmail({ organizationId, mailboxId: id, messageId: name, ticketMessageId: messageId });
  });
  const copy = {
    'Message-ID': '<theirs@provider.example>',
    'X-Microsoft-Original-Message-ID': '<ours@test.example>',
  };
  deliver('Re: No hot water', { From: address, ...copy }, { folder: 'Sent' });
  // It follows the copy at once and shares no subject with the ticket, so only In-Reply-To can
  // lead it there.
  deliver('On holiday', { 'In-Reply-To': '<theirs@provider.example>' });
  // Three are the question, the reply and this answer: the copy in Sent must not become a fourth.
  await expect.poll(async () => (await ticket(ticketId)).messages.length, soon).toBe(3);
  expect(await tickets()).toHaveLength(1);
});
