/*
 * Drives replies from the HTTP request to a test mail server and checks what the customer, the
 * ticket and colleagues get. `office` sets up an organization with a mailbox, two members and a
 * ticket; its `reply` returns the path of a hold, on which tests undo, send or reschedule.
 * `moveClock` makes holds due without real waiting, and `expect.poll` then waits for the jobs that
 * deliver. The mail server, its list of mails and its `beforeTaking` hook are shared, so a test
 * that sets the hook must leave an empty one behind.
 */
import { readdirSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import { afterAll, expect, test, vi } from 'vitest';
import { fromNow, moveClock, now, nowInMs } from '#server/core/clock.ts';
import { get, sql, update, write } from '#server/core/database.ts';
import { dayAt, daysAfter, startOfDay } from '#server/core/days.ts';
import { removeFile } from '#server/core/files.ts';
import { jobs } from '#server/core/jobs.ts';
import { settings } from '#server/core/settings.ts';
import { openTestServer } from '#server/core/testing.ts';
import { addFile } from '#server/domains/files/public/records.ts';
import { rememberEmail } from '#server/domains/mail/public/emails.ts';
import { outboxFolder } from '#server/domains/mail/public/outbox.ts';
import { openSmtpServer } from '#server/domains/mail/public/smtp-testing.ts';
import { makeMailbox } from '#server/domains/mail/public/testing.ts';
import { endMembership } from '#server/domains/people/public/end-membership.ts';
import type { NotificationItem } from '#shared/records/notifications.ts';
import type { Ticket } from '#shared/records/tickets.ts';
import { DAY_MS, HOUR_MS, MINUTE_MS } from '#shared/vocabulary/durations.ts';
import { customerWrote } from '../messages/customer-wrote.ts';
import { addMessage } from '../messages/messages.ts';
import { makeTicket } from '../public/testing.ts';
import { goOnDelivering } from './delivering.ts';
import type { HoldRow } from './hold-row.ts';
import { letGo } from './sending.ts';

const server = openTestServer();
const smtp = await openSmtpServer();
/**
 * `start` is optional, so there may be nothing to stop afterwards.
 */
const stopJobs = jobs.start?.();
afterAll(async () => {
  // The jobs stop first, so that none begins to deliver to a mail server that is closing.
  stopJobs?.();
  await smtp.close();
});

/**
 * Must not be shorter than the undo time of a new organization, or moving the clock by it would
 * leave replies waiting.
 */
const UNDO_WAIT_MS = 10_000;

/**
 * Sorted, because either side of a race may win: 409 and 200 compare the same as 200 and 409.
 */
const statuses = (answers: readonly { status: number }[]) =>
  answers.map(({ status }) => status).toSorted((one, other) => one - other);

/**
 * `columns` go over the mailbox's defaults, for example a smaller `maxEmailBytes`.
 */
function office(columns = {}) {
  const organizationId = server.organization();
  const mailboxId = makeMailbox(organizationId, undefined, { address: 'service@office.example', ...columns });
  smtp.connect(mailboxId);
  // Emptied in place, as the list belongs to the shared server. A mail that arrives late from an
  // earlier test would be counted in the next one, so tests wait for theirs.
  smtp.mails.length = 0;
  const [ann, ben] = [server.join(organizationId, 'Ann'), server.join(organizationId, 'Ben')];
  const id = makeTicket(organizationId, { mailboxId }, { subject: 'No hot water' });
  const path = `/tickets/${id}`;
  // Ben looks and Ann writes, so the checks see what a colleague sees.
  const look = async () => (await ben.ask<Ticket>('GET', path)).body;
  // Looks at the first outgoing message only, and is undefined as long as there is none. Tests
  // with several replies look at the last message instead.
  const delivery = async () => (await look()).messages.find(({ kind }) => kind === 'out')?.delivery;
  return {
    organizationId,
    mailboxId,
    ann,
    ben,
    path,
    look,
    delivery,
    reply: async (more: object = {}) => {
      // `more` comes last and can replace any of these. `done` differs from the default `waiting`,
      // so a test can tell that the reply's own choice was applied.
      const body = { kind: 'reply', text: 'At ten.', then: 'done', ...more };
      const answer = await ann.ask<Ticket>('POST', `${path}/messages`, body);
      // The newest hold is the last in the list. Its path is returned without a verb, so callers
      // add `/undo` or `/send`, or patch it.
      return `${path}/holds/${answer.body.holds.at(-1)?.id}`;
    },
    file: (content: string) =>
      addFile([Buffer.from(content)], {
        organizationId,
        name: 'plan.txt',
        uploadedById: ann.membershipId,
      }),
  };
}

test('a reply leaves when its time has come, once, under the customer’s email', async () => {
  const { organizationId, mailboxId, look, delivery, reply } = office();
  const ticketMessageId = (await look()).messages[0]?.id ?? '';
  const messageId = 'first@mail.example';
  // Has to be known before the reply leaves, since `inReplyTo` below is made from it.
  write(() => rememberEmail({ organizationId, mailboxId, messageId, ticketMessageId }));
  await reply({ cc: ['mia@mail.example'] });
  moveClock(UNDO_WAIT_MS);
  await expect.poll(delivery).toBe('sent');
  const ticket = await look();
  // Nobody had the ticket, so Ann takes it by answering.
  expect(ticket).toMatchObject({ status: 'done', holds: [], assignee: { name: 'Ann' } });
  expect(smtp.mails).toMatchObject([
    {
      recipients: ['helen@mail.example', 'mia@mail.example'],
      subject: `Re: [#${ticket.number}] No hot water`,
      inReplyTo: `<${messageId}>`,
      from: { text: '"Ann" <service@office.example>' },
      text: expect.stringContaining('At ten.\n\n--\nAnn'),
      html: expect.stringContaining('At ten.'),
    },
  ]);
});

test('one of those who race for a reply wins, and the others are told', async () => {
  const { ann, ben, reply, look } = office();
  const undone = await reply();
  // Both requests start before either is awaited, so they really compete.
  const undos = await Promise.all([ann, ben].map(({ ask }) => ask('POST', `${undone}/undo`)));
  expect(statuses(undos)).toEqual([200, 409]);
  // Whoever had it may not have heard so, and asks again.
  const again = await Promise.all([ann, ben].map(({ ask }) => ask('POST', `${undone}/undo`)));
  // Compared by person and not sorted: if Ann won with 200, she gets 200 again, and Ben gets 409
  // again.
  expect(again.map(({ status }) => status)).toEqual(undos.map(({ status }) => status));

  const sent = await reply();
  // The hook runs while the mail server holds the e-mail but has not accepted it. Undo is already
  // too late then, and the message shows no result yet.
  smtp.beforeTaking(async () => {
    expect((await ben.ask('POST', `${sent}/undo`)).status).toBe(409);
    expect((await look()).messages.at(-1)).toMatchObject({ delivery: null });
  });
  const answers = await Promise.all([ann, ben].map(({ ask }) => ask<Ticket>('POST', `${sent}/send`)));
  smtp.beforeTaking(async () => {});
  expect(statuses(answers)).toEqual([200, 409]);
  // The winner is answered only after the attempt, so the result is already in the body.
  expect(answers.find(({ status }) => status === 200)?.body.messages.at(-1)?.delivery).toBe('sent');

  // Passes the time at which both earlier holds were due. The undone one must not go and the sent
  // one must not go again, which would show as a further "At ten." in the list.
  moveClock(UNDO_WAIT_MS);
  await reply({ text: 'The last one' });
  moveClock(UNDO_WAIT_MS);
  await expect
    .poll(() => smtp.mails.map(({ text }) => text?.split('\n')[0]))
    .toEqual(['At ten.', 'The last one']);
});

test('undo gives back the files and the draft', async () => {
  const { ann, ben, path, reply, file } = office();
  const { id } = await file('plan');
  // Each call writes a reply with the same file and undoes it. The second can only succeed if the
  // first undo has set the file free.
  const again = async () => (await ann.ask('POST', `${await reply({ fileIds: [id] })}/undo`)).status;
  expect(await again()).toBe(200);
  // After the undo the file is on no message, so Ben cannot open what Ann uploaded.
  expect((await ben.ask('GET', `/files/${id}`)).status).toBe(404);
  expect(await again()).toBe(200);

  await ann.ask('PUT', `${path}/draft`, { text: 'Dear Helen' });
  const { holds } = (await ann.ask<Ticket>('POST', `${path}/draft/send`, {})).body;
  // Ben undoes what Ann sent, and the draft comes back for the whole team.
  const { body } = await ben.ask<Ticket>('POST', `${path}/holds/${holds.at(-1)?.id}/undo`);
  expect(body).toMatchObject({ holds: [], draft: { text: 'Dear Helen' } });
});

test('a scheduled reply moves to another time', async () => {
  const { ben, reply, delivery } = office();
  const hour = HOUR_MS;
  // A reply that only waits for its undo time is not scheduled, so it cannot be moved.
  expect((await ben.ask('PATCH', await reply(), { sendAt: fromNow(hour) })).status).toBe(409);
  const hold = await reply({ sendAt: fromNow(hour) });
  expect((await ben.ask('PATCH', hold, { sendAt: fromNow(-hour) })).status).toBe(422);
  expect((await ben.ask('PATCH', hold, { sendAt: fromNow(2 * hour) })).status).toBe(200);
  // Sends the first reply, whose undo time is over. The scheduled one stays, as it now goes after
  // two hours.
  moveClock(UNDO_WAIT_MS);
  await expect.poll(delivery).toBe('sent');
  moveClock(hour);
  // Polling cannot show that nothing happens. This short real wait gives a mail sent at the old
  // time the chance to turn up.
  await new Promise((resolve) => setTimeout(resolve, 50));
  expect(smtp.mails).toHaveLength(1);
  // The clock is now 2 hours and 10 seconds on, past the new time.
  moveClock(hour);
  await expect.poll(() => smtp.mails.length).toBe(2);
});

test('what cannot be sent says why, and can be tried again', async () => {
  // Failed deliveries are logged, which would only clutter the output here.
  vi.spyOn(console, 'error').mockImplementation(() => {});
  const where = (id: string) => sql`id = ${id}`;
  type Office = ReturnType<typeof office>;
  // Each case names the expected error, what causes it after the reply was written, and what
  // removes the cause. For `author_left` nothing is mended, because Ben can resend it himself.
  const cases: [error: string, breaks: (office: Office) => unknown, mends: (office: Office) => unknown][] = [
    [
      'ticket_deleted',
      ({ ben, path }) => ben.ask('DELETE', path),
      ({ ben, path }) => ben.ask('POST', `${path}/restore`),
    ],
    [
      'no_address',
      ({ ben, path }) => ben.ask('PATCH', path, { status: 'spam' }),
      ({ ben, path }) => ben.ask('PATCH', path, { status: 'done' }),
    ],
    [
      'mailbox_removed',
      ({ mailboxId }) => write(() => update('mailboxes', { removedAt: now() }, where(mailboxId))),
      ({ mailboxId }) => write(() => update('mailboxes', { removedAt: null }, where(mailboxId))),
    ],
    ['author_left', ({ ann }) => endMembership(ann.membershipId), () => {}],
    [
      'auth_failed',
      ({ mailboxId }) => smtp.connect(mailboxId, 'wrong'),
      ({ mailboxId }) => smtp.connect(mailboxId),
    ],
  ];
  // A new office for each case, so that no broken ticket or mailbox reaches the next.
  for (const [error, breaks, mends] of cases) {
    const place = office();
    const hold = await place.reply();
    await breaks(place);
    await place.ben.ask('POST', `${hold}/send`);
    // The first message is the customer's, the second the reply that failed.
    const [, message] = (await place.look()).messages;
    expect(message).toMatchObject({ delivery: 'failed', deliveryError: error });
    expect(smtp.mails).toEqual([]);

    await mends(place);
    const again = () => place.ben.ask<Ticket>('POST', `${place.path}/messages/${message?.id}/resend`);
    // Two resends at once: one wins, and the single mail below shows that the customer does not
    // get it twice.
    const answers = await Promise.all([again(), again()]);
    // The error stands on both sides so that a failure names its case.
    expect([error, ...statuses(answers)]).toEqual([error, 200, 409]);
    expect(await place.look()).toMatchObject({ status: 'done', messages: [{}, { delivery: 'sent' }] });
    expect(smtp.mails).toHaveLength(1);
  }
});

test('what had not reached its mail server when the server stopped goes by itself', async () => {
  const { reply, delivery } = office();
  // The bare id from the end of the path, for the query below.
  const hold = (await reply()).split('/').at(-1);
  // Lets the hold go without delivering it, which is how a stop between the two steps leaves the
  // database.
  write(() => letGo(get<HoldRow>(sql`select * from ticketHolds where id = ${hold}`) as HoldRow));
  // What the server does when it starts: it takes up messages that left their hold but have no
  // result.
  goOnDelivering();
  await expect.poll(delivery).toBe('sent');
  expect(smtp.mails).toHaveLength(1);
});

test('nobody claims that an email did not arrive when the mail server took it and hung up', async () => {
  vi.spyOn(console, 'error').mockImplementation(() => {});
  const { ben, reply } = office();
  const hold = await reply();
  // The mail server has the e-mail but goes away before it confirms. That gives `interrupted`,
  // since nobody can say whether it arrived.
  smtp.beforeTaking(async () => smtp.hangUp());
  const { body } = await ben.ask<Ticket>('POST', `${hold}/send`);
  smtp.beforeTaking(async () => {});
  expect(body.messages.at(-1)).toMatchObject({ delivery: 'failed', deliveryError: 'interrupted' });
  // It reads the e-mail on its own time, and the next test begins with none.
  await expect.poll(() => smtp.mails.length).toBe(1);

  // Who hangs up before that has none.
  const cut = await ben.ask<Ticket>('POST', `${await reply({ cc: ['hang-up@mail.example'] })}/send`);
  // Here the connection ends before the e-mail was handed over, so it is certain that it did not
  // arrive.
  expect(cut.body.messages.at(-1)).toMatchObject({ deliveryError: 'connection_failed' });
});

test('what a mail server puts off goes again by itself, and is not sent when it goes on doing so', async () => {
  vi.spyOn(console, 'error').mockImplementation(() => {});
  const { ben, reply, delivery, look } = office();
  // Counts down with each try: 2 becomes 1 and 0, which are refused, and then -1, which is taken.
  // So the third try succeeds.
  let refusals = 2;
  smtp.beforeTaking(async () => {
    refusals -= 1;
    // Codes that begin with 4 mean a passing trouble in SMTP, so the e-mail is tried again rather
    // than given up.
    if (refusals >= 0) throw Object.assign(new Error('Try again later'), { responseCode: 451 });
  });
  const { body } = await ben.ask<Ticket>('POST', `${await reply()}/send`);
  // Put off is not failed: there is no result yet.
  expect(body.messages.at(-1)).toMatchObject({ delivery: null });
  // As when the server starts anew: it still goes once.
  goOnDelivering();
  // The waits grow. The try after 15 seconds is the second and is refused; the one after 30 more
  // is the third and gets through.
  for (const wait of [15_000, 30_000]) {
    const before = refusals;
    moveClock(wait);
    // Exactly one less, so each wait brings one try, although `goOnDelivering` was called on top
    // of the timer.
    await expect.poll(() => refusals).toBe(before - 1);
  }
  await expect.poll(delivery).toBe('sent');
  expect(smtp.mails).toHaveLength(1);

  // More than there will be tries, so this one never gets through.
  refusals = 1000;
  await ben.ask<Ticket>('POST', `${await reply()}/send`);
  const last = async () => {
    // Each poll moves the clock by a minute, which brings the next try near without knowing how
    // long each wait is.
    moveClock(MINUTE_MS);
    return (await look()).messages.at(-1);
  };
  await expect.poll(last, { timeout: 5000 }).toMatchObject({ delivery: 'failed', deliveryError: 'rejected' });
  // Six tries in all, the first included: 1000 goes down to 994, and then it is given up.
  expect(refusals).toBe(1000 - 6);
  smtp.beforeTaking(async () => {});
});

test('answers that go at once reach a mail server that takes one at a time', async () => {
  vi.spyOn(console, 'error').mockImplementation(() => {});
  const { ben, reply } = office();
  let isBusy = false;
  // Takes 100 ms of real time for an e-mail and turns away any other that comes meanwhile.
  smtp.beforeTaking(async () => {
    if (isBusy) throw Object.assign(new Error('Too many connections'), { responseCode: 421 });
    isBusy = true;
    await new Promise((resolve) => setTimeout(resolve, 100));
    isBusy = false;
  });
  const holds = [await reply(), await reply(), await reply(), await reply()];
  await Promise.all(holds.map((hold) => ben.ask('POST', `${hold}/send`)));
  // One step of 15 seconds covers a first retry only. An e-mail that was put off twice would wait
  // longer and be missing from the four.
  moveClock(15_000);
  await expect.poll(() => smtp.mails.length, { timeout: 5000 }).toBe(4);
  smtp.beforeTaking(async () => {});
});

test('an address that the mail server refuses at once as unknown is told as a report would', async () => {
  vi.spyOn(console, 'error').mockImplementation(() => {});
  const { ben, reply, look } = office();
  const { id } = await look();
  // The reply goes to whoever wrote the latest e-mail, so changing the sender there changes its
  // recipient to one that the mail server does not know.
  write(() => update('ticketMessages', { fromEmail: 'nobody@mail.example' }, sql`ticketId = ${id}`));
  const { body } = await ben.ask<Ticket>('POST', `${await reply()}/send`);
  // `bounced` and not `failed`: the trouble is the address, so sending again would not help.
  expect(body.messages.at(-1)).toMatchObject({ delivery: 'bounced', deliveryError: 'no_such_address' });
});

test('a reply that fails brings back a ticket that was put away, and one without its file is not sent', async () => {
  vi.spyOn(console, 'error').mockImplementation(() => {});
  const { ben, path, reply, file, look } = office();
  const { id } = await file('plan');
  const hold = await reply({ fileIds: [id] });
  // Removed after the hold was made, as the check for files when writing would have refused the
  // reply.
  write(() => removeFile(id));
  // Puts the ticket away while the reply waits. Only then is there something to reopen, with the
  // event checked below.
  await ben.ask('PATCH', path, { status: 'waiting' });
  await ben.ask('POST', `${hold}/send`);
  const ticket = await look();
  expect(ticket).toMatchObject({ status: 'needs_reply', messages: [{}, { deliveryError: 'files_missing' }] });
  expect(ticket.events.at(-1)).toMatchObject({ kind: 'reopened', detail: { how: 'bounced' } });
});

test('files that are too large go as a link, which works until the day that it names is over everywhere', async () => {
  // The limit is 6 bytes. "plan" has 4 and goes along as a file; "plan" and "plans" make 4 + 5 = 9
  // and go as a link.
  const { reply, file, ben } = office({ maxEmailBytes: 6 });
  const [small, large] = [await file('plan'), await file('plans')];
  await ben.ask('POST', `${await reply({ fileIds: [small.id] })}/send`);
  const hold = await reply({ fileIds: [small.id, large.id] });
  const { messages } = (await ben.ask<Ticket>('POST', `${hold}/send`)).body;
  const { fileLink, attachments } = messages.at(-1) ?? {};
  // The team still sees both files on the message, although the e-mail itself carries none.
  expect(attachments).toHaveLength(2);
  expect(smtp.mails.map((mail) => mail.attachments.map(({ content }) => content.toString()))).toEqual([
    ['plan'],
    [],
  ]);
  expect(smtp.mails[1]?.text).toContain(fileLink?.url);

  // The link in the e-mail leads to a page. The same path under the API gives its list of files,
  // and each file lies under its id.
  const address = `/api/v1${fileLink?.url?.replace(settings.url, '')}`;
  const download = () => server.fetch(`${address}/${large.id}`);
  expect(await (await server.fetch(address)).json()).toMatchObject({
    files: [small, large].map(({ id }) => ({ id })),
  });
  expect(await (await download()).text()).toBe('plans');
  // Reads the day from the e-mail's own words, so the promise to the customer is what gets tested.
  const [, day] = /works until (.+)\./.exec(smtp.mails[1]?.text ?? '') ?? [];
  const named = Date.parse(`${day} UTC`);
  expect(named).toBeGreaterThan(nowInMs() + 6 * DAY_MS);
  // Pages write the day of this moment by the reader's clocks.
  for (const zone of ['Pacific/Apia', 'Asia/Kolkata', 'America/New_York', 'Pacific/Honolulu']) {
    // Apia is 13 hours ahead of UTC and Honolulu 10 behind. Only a moment from 10:00 to 11:00 UTC
    // falls on the named day in both.
    expect(startOfDay(dayAt(Date.parse(fileLink?.expiresAt ?? ''), zone), 'UTC')).toBe(named);
  }
  // Pago Pago is 11 hours behind UTC, so the named day ends there at 11:00 UTC on the next one.
  const over = startOfDay(daysAfter(dayAt(named, 'UTC'), 1), 'Pacific/Pago_Pago');
  // One second before that end, the link must still work.
  moveClock(over - 1000 - nowInMs());
  expect((await download()).status).toBe(200);
  // Uses up that second and one hour more, which also covers places 12 hours behind UTC.
  moveClock(HOUR_MS + 1000);
  expect((await download()).status).toBe(404);
  expect(await (await server.fetch(address)).json()).toMatchObject({ files: [] });
});

test('files go as a link, too, where the mail server only then tells that they are too large', async () => {
  vi.spyOn(console, 'error').mockImplementation(() => {});
  const { reply, file, ben } = office();
  // The hook replaces itself on its first run, so only the first try is refused for its size and
  // the second is taken.
  smtp.beforeTaking(async () => {
    smtp.beforeTaking(async () => {});
    throw Object.assign(new Error('Message size exceeds the limit'), { responseCode: 552 });
  });
  const { id } = await file('plan');
  const { body } = await ben.ask<Ticket>('POST', `${await reply({ fileIds: [id] })}/send`);
  // Both tries happen within the one request: its answer already has the link and the result.
  expect(body.messages.at(-1)).toMatchObject({ delivery: 'sent', fileLink: { state: 'working' } });
  expect(smtp.mails).toMatchObject([{ attachments: [] }]);
});

test('a mailbox without a mail server keeps its emails in the outbox', async () => {
  const place = office();
  // Taken away after `office` connected it, so the delivery finds no server to talk to.
  write(() => update('mailboxes', { smtp: null }, sql`id = ${place.mailboxId}`));
  const { body } = await place.ben.ask<Ticket>('POST', `${await place.reply()}/send`);
  // Counts as gone, so the ticket gets the status that the reply asked for.
  expect(body).toMatchObject({ status: 'done', messages: [{}, { delivery: 'dev_outbox' }] });
  // Takes the first file, so no other may lie in the folder. The empty default only satisfies the
  // types.
  const [name = ''] = readdirSync(outboxFolder());
  expect(readFileSync(join(outboxFolder(), name), 'utf8')).toContain('To: helen@mail.example');
});

test('a copy that is refused is told, and the customer has the email all the same', async () => {
  const { reply, ben } = office();
  const hold = await reply({ cc: ['nobody@mail.example'] });
  const { body } = await ben.ask<Ticket>('POST', `${hold}/send`);
  // `cc_bounced` tells that only a copy failed. The ticket stays done and is not reopened, as it
  // would be if the customer had got nothing.
  expect(body).toMatchObject({
    status: 'done',
    messages: [{}, { delivery: 'bounced', deliveryError: 'cc_bounced' }],
  });
});

test('a scheduled reply goes only if its writer could send it now; otherwise the ticket needs a reply, and they hear of it', async () => {
  type Office = ReturnType<typeof office> & { olga: ReturnType<typeof server.join> };
  // Olga joins as owner, because she has to change Ann's role and the mailbox's access.
  const giveRole = ({ olga, ann }: Office) =>
    olga.ask('PATCH', `/organization/members/${ann.membershipId}`, { role: 'read_only' });
  // Ann is left out of the chosen members, so she loses the mailbox while keeping her role.
  const takeMailbox = ({ olga, ben, mailboxId }: Office) =>
    olga.ask('PUT', `/mailboxes/${mailboxId}/access`, {
      access: 'chosen',
      membershipIds: [olga.membershipId, ben.membershipId],
    });
  // `at once` cases fail as soon as the writer loses the right, without the clock moving; `later`
  // ones only when the reply is due. `told` is what Ann finds in her notifications. Without access
  // to the mailbox she gets no ticket, only the mailbox, and after leaving she gets nothing.
  const cases: [error: string, when: 'at once' | 'later', (office: Office) => unknown, told: object[]][] = [
    ['ticket_deleted', 'later', ({ ben, path }) => ben.ask('DELETE', path), [{ ticket: { number: 1 } }]],
    ['no_address', 'later', ({ ben, path }) => ben.ask('PATCH', path, { status: 'spam' }), [{}]],
    ['author_may_not', 'at once', giveRole, [{ ticket: { number: 1 } }]],
    ['author_may_not', 'at once', takeMailbox, [{ ticket: null, mailbox: {} }]],
    ['author_left', 'at once', ({ ann }) => endMembership(ann.membershipId), []],
  ];
  for (const [error, when, happens, told] of cases) {
    const place = office();
    const olga = server.join(place.organizationId, 'Olga', 'owner');
    await place.reply({ sendAt: fromNow(HOUR_MS) });
    await happens({ ...place, olga });
    // Moves to the scheduled time only where the failure is meant to wait for it.
    if (when === 'later') moveClock(HOUR_MS);
    await expect.poll(place.delivery).toBe('failed');
    const ticket = await place.look();
    // The e-mail never left, so the ticket also comes back from deleted and from spam, and nobody
    // has it.
    expect(ticket).toMatchObject({ status: 'needs_reply', deleted: null, holds: [], assignee: null });
    expect(ticket.messages.at(-1)).toMatchObject({ deliveryError: error });
    const { body } = await place.ann.ask<{ data?: NotificationItem[] }>('GET', '/notifications');
    // Someone who has left gets no list at all, hence the fallback to an empty one.
    const heard = body.data?.filter(({ kind }) => kind === 'bounced') ?? [];
    expect([error, heard]).toMatchObject([error, told]);

    const { id } = ticket.messages.at(-1) ?? {};
    // Ben may send it although Ann may not, so her words are not lost.
    await place.ben.ask('POST', `${place.path}/messages/${id}/resend`);
    expect([error, await place.delivery()]).toEqual([error, 'sent']);
  }
});

test('whoever has scheduled a reply hears when its customer writes before it goes', async () => {
  const { ann, path, reply } = office();
  await reply({ sendAt: fromNow(HOUR_MS) });
  const writesAgain = () =>
    write(() =>
      customerWrote(path.split('/').at(-1) ?? '', { kind: 'in', via: 'email', text: 'Not any more' }),
    );
  writesAgain();
  // The second message must not add another reminder: the list below has to match in length, too.
  writesAgain();
  const { body } = await ann.ask<{ data: NotificationItem[] }>('GET', '/notifications');
  expect(body.data).toMatchObject([{ kind: 'reminder', ticket: { number: 1 } }]);
});

test('what a customer’s holiday answers changes neither the subject nor who gets a copy', async () => {
  const { ben, path, reply, look } = office();
  const ticketId = path.split('/').at(-1) ?? '';
  const from = { name: 'Helen', email: 'helen@mail.example' };
  const more = { kind: 'in', via: 'email', from, text: 'Hello' } as const;
  // The holiday answer is dated one second later, so it would count as the latest e-mail if it
  // were not marked as automatic.
  write(() => {
    addMessage(ticketId, { ...more, subject: 'A leak', cc: ['mia@mail.example'] });
    const subject = 'Automatic reply: Re: A leak';
    addMessage(ticketId, { ...more, subject, automaticAnswer: true, at: fromNow(1000) });
  });
  // The copy comes from the customer's real e-mail. The automatic one has none, so following it
  // would give an empty list.
  expect((await look()).replyAll).toEqual(['mia@mail.example']);
  await ben.ask('POST', `${await reply()}/send`);
  // The words "Automatic reply" must not appear. The ticket's number may stand in front of the
  // subject or not.
  expect(smtp.mails[0]?.subject).toMatch(/^Re: (\[#\d+\] )?A leak$/);
});
