/*
 * Sends raw e-mails through the real intake and reads the result back, mostly as a member would
 * see it through the API. The tests cover which ticket an e-mail lands on, what it does to the
 * state of that ticket, how delivery reports mark a sent message, and how odd or broken mail is
 * still shown. Most of them start from a fresh company, and those about answers and reports add a
 * ticket whose answer is known by a fixed message id.
 */
import { randomUUID } from 'node:crypto';
import { expect, test } from 'vitest';
import { fromNow } from '#server/core/clock.ts';
import { all, sql, update, write } from '#server/core/database.ts';
import { openTestServer } from '#server/core/testing.ts';
import { rememberEmail } from '#server/domains/mail/public/emails.ts';
import { findMail, makeMailbox, rawMail, receive } from '#server/domains/mail/public/testing.ts';
import type { Ticket, TicketListItem } from '#shared/records/tickets.ts';
import { splitQuoted } from '#shared/vocabulary/quoted-text.ts';
import { makeTicket } from '../public/testing.ts';
import { changeTicket } from '../ticket/changes.ts';
import { deleteTicket } from '../ticket/deleted.ts';
import { snoozeTicket } from '../ticket/snooze.ts';
import { addMessage } from './messages.ts';

/**
 * One server and database serve all tests here. They can count tickets exactly because each makes
 * an organization of its own.
 */
const server = openTestServer();

/** A company with a mailbox, and what it knows of its tickets. */
function makeCompany() {
  const organizationId = server.organization();
  const ann = server.join(organizationId, 'Ann', 'owner');
  // A random part keeps the companies on the shared server from having the same address.
  const address = `service-${randomUUID()}@test.example`;
  const mailbox = { id: makeMailbox(organizationId, undefined, { address }), organizationId, address };
  const ticketsNow = async () =>
    (await ann.ask<{ data: TicketListItem[] }>('GET', '/tickets?view=all')).body.data;
  const ticket = async (id = '') => (await ann.ask<Ticket>('GET', `/tickets/${id}`)).body;
  // The list has the latest message first, so its first row is the ticket that was just written
  // to.
  const newest = async () => ticket((await ticketsNow())[0]?.id);
  return { ann, mailbox, ticketsNow, ticket, newest, take: (mail: Buffer) => receive(mailbox, mail) };
}

/** A ticket of Helen's that was answered; mail servers know the answer as `answer@test.example`. */
function makeAnswered({ mailbox }: ReturnType<typeof makeCompany>, mailboxId = mailbox.id) {
  // The ticket is in the company's own mailbox unless a test names another one, as it does to have
  // the answer come in elsewhere.
  const { organizationId } = mailbox;
  const ticketId = makeTicket(organizationId, { mailboxId });
  // All three belong together: the message, the id by which later e-mails refer to it, and the
  // status that an answer of the customer should change. Without the remembered id, an
  // `In-Reply-To` would find nothing.
  const messageId = write(() => {
    const to = { to: ['helen@mail.example'], cc: ['kim@mail.example'] };
    const id = addMessage(ticketId, { kind: 'out', via: 'email', text: 'Tomorrow', delivery: 'sent', ...to });
    rememberEmail({ organizationId, mailboxId, messageId: 'answer@test.example', ticketMessageId: id });
    changeTicket(ticketId, { status: 'waiting', waitingOn: 'customer' });
    return id;
  });
  return { ticketId, messageId };
}

test('an e-mail becomes a ticket with its words, its files and the pictures in it', async () => {
  const { take, newest, ann } = makeCompany();
  const pixel =
    'iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mP8z8BQDwAEhQGAhKmMIQAAAABJRU5ErkJggg==';
  // The outer `mixed` part holds the PDF beside a `related` part, in which the HTML names its
  // picture by `cid:boiler`. The picture has no name of its own, and the name of the PDF tries to
  // leave its folder.
  const letter = rawMail(
    {
      To: 'service@test.example, Kim <kim@mail.example>',
      Subject: '=?utf-8?q?No_hot_water_=E2=99=A8?=',
      'Content-Type': 'multipart/mixed; boundary=a',
    },
    `--a
Content-Type: multipart/related; boundary=b

--b
Content-Type: text/html

<p onclick="x()">Please <b>come</b>.</p><img src="cid:boiler"><img src="https://mail.example/seen">
--b
Content-Type: image/png
Content-ID: <boiler>
Content-Transfer-Encoding: base64

${pixel}
--b--
--a
Content-Type: application/pdf; name="../plan.pdf"
Content-Disposition: attachment

%PDF
--a--`,
  );
  await take(letter);
  const { subject, status, customer, messages, events } = await newest();
  expect({ subject, status, customer, kinds: events.map(({ kind }) => kind) }).toEqual({
    subject: 'No hot water ♨',
    status: 'needs_reply',
    customer: { name: 'Helen Ashworth', email: 'helen@mail.example' },
    kinds: ['created'],
  });
  const [message] = messages;
  expect(message).toMatchObject({ text: 'Please come.', to: ['service@test.example', 'kim@mail.example'] });
  // A picture without a name gets one from its type, and the slash in `../plan.pdf` becomes a
  // dash, so that the name can be no path.
  expect(message?.attachments).toMatchObject([
    { name: 'Picture.png', inline: true, file: { viewable: true } },
    { name: '..-plan.pdf', inline: false },
  ]);
  const picture = message?.attachments[0]?.file?.id;
  // The click handler is gone. The picture that came along points to its stored file, and the
  // remote one keeps its address only as data, so showing the message does not load it and tells
  // the sender nothing.
  expect(message?.html).toBe(
    `<p>Please <b>come</b>.</p><img alt="" data-file-id="${picture}" /><img alt="" data-remote-src="https://mail.example/seen" />`,
  );
  const { status: answered } = await server.fetch(`/api/v1/files/${picture}?view=1`, {
    headers: { authorization: `Bearer ${ann.token}` },
  });
  expect(answered).toBe(200);
});

// A reference to our answer decides alone, whoever writes. A number in the subject is easily
// guessed, so it counts only from somebody we wrote to: Kim had a copy, with other capitals in the
// address, and Eve had none. `[#1]` is the ticket of `makeAnswered`, the first of its company.
test.each<[string, Record<string, string>, boolean]>([
  ['answers ours', { 'In-Reply-To': '<answer@test.example>' }, true],
  [
    'answers ours, from another address',
    { From: 'h@work.example', References: '<a@b> <answer@test.example>' },
    true,
  ],
  ['has the number, from whom we wrote to', { From: 'Kim@mail.example', Subject: 'Re: Water [#1]' }, true],
  ['has the number, from a stranger', { From: 'eve@mail.example', Subject: 'Re: Water [#1]' }, false],
  ['has the number of no ticket', { Subject: 'Re: Water [#2]' }, false],
  ['answers something else', { 'In-Reply-To': '<other@test.example>', Subject: 'Re: No hot water' }, false],
])('an e-mail that %s: on the same ticket? %s %s', async (_, headers, isSame) => {
  const company = makeCompany();
  const { ticketId } = makeAnswered(company);
  await company.take(rawMail(headers));
  // An e-mail that belongs elsewhere opens a second ticket and must leave the first one waiting.
  expect(await company.ticketsNow()).toHaveLength(isSame ? 1 : 2);
  expect((await company.ticket(ticketId)).status).toBe(isSame ? 'needs_reply' : 'waiting');
});

test('an answer to another mailbox is a ticket of its own: other people may see it', async () => {
  const company = makeCompany();
  // The answered ticket is in a second mailbox that only Ann sees, while the answer below comes to
  // the first. Ann sees both, so she can count two.
  makeAnswered(company, makeMailbox(company.mailbox.organizationId, [company.ann]));
  await company.take(rawMail({ 'In-Reply-To': '<answer@test.example>' }));
  expect(await company.ticketsNow()).toHaveLength(2);
});

type Change = (ticketId: string) => unknown;
/**
 * The name of the case, what happens to the ticket before the customer writes, the headers of that
 * e-mail, the status afterwards, and the events after the ticket was created.
 */
type Writing = [string, Change, Record<string, string>, string, string[]];
/**
 * Automatic answers leave a waiting ticket as it is, without any event. The first header names the
 * case, so two of them may have the same name.
 */
const automaticAnswers = (all: Record<string, string>[]) =>
  all.map((headers): Writing => [`waits, by ${Object.keys(headers)[0]}`, () => {}, headers, 'waiting', []]);
// A snoozed ticket has two `snooze` events, one for putting it away and one for waking it, and a
// deleted one is restored before it is reopened. Spam stays spam. The last two cases have headers
// that elsewhere mark an automatic answer, but `Resent-From` or the subject of a forwarded e-mail
// shows that a rule only passed on what a person wrote, so they do reopen the ticket.
test.each<Writing>([
  ['waits', () => {}, {}, 'needs_reply', ['reopened']],
  ['is done', (id) => changeTicket(id, { status: 'done' }), {}, 'needs_reply', ['reopened']],
  [
    'is snoozed',
    (id) => snoozeTicket(id, fromNow(9e6), {}),
    {},
    'needs_reply',
    ['snooze', 'snooze', 'reopened'],
  ],
  ['was deleted', (id) => deleteTicket(id, {}), {}, 'needs_reply', ['deleted', 'restored', 'reopened']],
  ['is spam', (id) => changeTicket(id, { status: 'spam' }), {}, 'spam', []],
  ...automaticAnswers([
    { 'Auto-Submitted': 'auto-replied' },
    { 'Auto-Submitted': 'auto-generated' },
    { 'X-MS-Exchange-Inbox-Rules-Loop': 'helen@mail.example' },
    { 'X-Auto-Response-Suppress': 'All', Subject: '=?utf-8?q?R=C3=A9ponse_automatique_:_Tap?=' },
    { 'X-Apple-Action': 'VACATION' },
    { 'Content-Type': 'multipart/report; report-type=disposition-notification; boundary=a' },
  ]),
  [
    'waits, over a rule that passes it on',
    () => {},
    { 'X-MS-Exchange-Inbox-Rules-Loop': 'old@mail.example', 'Resent-From': 'old@mail.example' },
    'needs_reply',
    ['reopened'],
  ],
  [
    'is done, over a rule that forwards it',
    (id) => changeTicket(id, { status: 'done' }),
    {
      'X-MS-Exchange-Inbox-Rules-Loop': 'old@mail.example',
      'Auto-Submitted': 'auto-generated',
      Subject: 'WG: Tap',
    },
    'needs_reply',
    ['reopened'],
  ],
])('the customer writes on a ticket that %s', async (_, change, headers, status, happened) => {
  const company = makeCompany();
  const { ticketId } = makeAnswered(company);
  // `void` drops whatever the change returns, so the write gets no result from it.
  write(() => void change(ticketId));
  await company.take(rawMail({ 'In-Reply-To': '<answer@test.example>', ...headers }));
  const ticket = await company.ticket(ticketId);
  expect(ticket).toMatchObject({ status, deleted: null, snoozedUntil: null });
  // Two messages were there before. The third is kept in every case, also on spam and when a
  // machine wrote it.
  expect(ticket.messages).toHaveLength(3);
  // The first event is that of the ticket's creation, which the cases don't list.
  expect(ticket.events.slice(1).map(({ kind }) => kind)).toEqual(happened);
});

/**
 * `fields` are the lines on what happened, such as `Action: failed` and `Status: 5.1.1`.
 * `original` is the type of the last part, which returns our answer whole or only its headers. Its
 * message id is what leads back to the message.
 */
const report = (to: string, fields: string, original = 'message/rfc822') =>
  rawMail(
    {
      From: 'MAILER-DAEMON@mail.example',
      'Auto-Submitted': 'auto-replied',
      'Content-Type': 'multipart/report; report-type=delivery-status; boundary=a',
    },
    `--a

It did not arrive.
--a
Content-Type: message/delivery-status

Reporting-MTA: dns; mail.example

Final-Recipient: rfc822; ${to}
${fields}
--a
Content-Type: ${original}

Message-ID: <answer@test.example>
Subject: Re: No hot water

--a--`,
  );

// The reason is null where the mail server is still trying, and the message then stays sent. The
// other cases differ in how ours is found: by the id in the returned part, by `In-Reply-To`, by an
// id within plain words, or, where no id is given, by the address that failed. An id is enough
// even if the failed address is one we never wrote to, as when Helen's mail is forwarded. Status
// 5.1.1 gives `cc_bounced` instead of `no_such_address` when the address only had a copy.
test.each([
  [
    'nobody has the address',
    report('helen@mail.example', 'Action: failed\nStatus: 5.1.1'),
    'no_such_address',
  ],
  [
    'only the headers come back',
    report('helen@mail.example', 'Action: failed\nStatus: 5.2.2', 'text/rfc822-headers'),
    'mailbox_full',
  ],
  ['the address forwards', report('helen@home.example', 'Action: failed\nStatus: 5.7.1'), 'rejected'],
  ['a copy did not arrive', report('KIM@mail.example', 'Action: failed\nStatus: 5.1.1'), 'cc_bounced'],
  [
    'it only answers ours',
    Buffer.from(
      `In-Reply-To: <answer@test.example>\r\n${report('helen@mail.example', 'Action: failed\nStatus: 5.1.1')}`.replace(
        'Message-ID: <answer@test.example>',
        'X-Kept: nothing',
      ),
    ),
    'no_such_address',
  ],
  ['it takes a while', report('helen@mail.example', 'Action: delayed\nStatus: 4.4.1'), null],
  [
    'it names nothing of ours',
    rawMail(
      { From: 'Postmaster@office.example', 'Content-Type': 'multipart/report; boundary=a' },
      '--a\nContent-Type: message/delivery-status\n\nReporting-MTA: dns; office.example\n\nFinal-Recipient: rfc822;helen@mail.example\nAction: failed\nStatus: 5.1.10\n--a--',
    ),
    'no_such_address',
  ],
  [
    'it is a letter with a copy of ours',
    rawMail(
      { From: 'MAILER-DAEMON@gmx.example', Subject: 'Mail delivery failed: returning message to sender' },
      'The following address failed:\n\n"helen@home.example":\n5.2.2 Mailbox full\n\n--- The header of the original message is following. ---\n\nReceived: from here\nMessage-ID: <answer@test.example>\nReferences: <first@mail.example>',
    ),
    'mailbox_full',
  ],
  [
    'its head tells the address',
    rawMail(
      { From: 'Mailer-Daemon@exim.example', 'X-Failed-Recipients': 'helen@mail.example' },
      'A message that you sent could not be delivered.\n\n  helen@mail.example\n    host mail.example: 550 No such user here',
    ),
    'no_such_address',
  ],
  [
    'a letter tells that it takes a while',
    rawMail(
      { From: 'Mailer-Daemon@exim.example', Subject: 'Warning: message 1x delayed 24 hours' },
      'The address to which the message has not yet been delivered is:\n\n  helen@mail.example',
    ),
    null,
  ],
])('a delivery report marks the message and opens no ticket: %s', async (_, mail, reason) => {
  const company = makeCompany();
  const { ticketId, messageId } = makeAnswered(company);
  await company.take(mail);
  // A report is neither a ticket nor a message on one: the count stays at one here and at two
  // below.
  expect(await company.ticketsNow()).toHaveLength(1);
  const { messages } = await company.ticket(ticketId);
  expect(messages).toHaveLength(2);
  // The ticket also holds the customer's message, so ours is looked up by its id.
  expect(messages.find(({ id }) => id === messageId)).toMatchObject({
    delivery: reason ? 'bounced' : 'sent',
    deliveryError: reason,
  });
});

test('a delivery report on nothing of ours can be seen, and a postmaster may have a question', async () => {
  const company = makeCompany();
  makeAnswered(company);
  // Neither the address nor, once it is replaced, the id of the returned e-mail is one of ours.
  const theirs = String(report('bob@elsewhere.example', 'Action: failed\nStatus: 5.1.1'));
  await company.take(Buffer.from(theirs.replace('answer@test.example', 'written@phone.example')));
  // It only refers to one of ours, which got there.
  await company.take(
    rawMail(
      { From: 'MAILER-DAEMON@mail.example', Subject: 'failure notice' },
      '<bob@elsewhere.example>:\n5.1.1 unknown\n\nMessage-ID: <other@phone.example>\nReferences: <answer@test.example>',
    ),
  );
  // It comes from a postmaster and names an address that we wrote to, but reports no failure, so
  // it must reach the team as a question.
  await company.take(
    rawMail({ From: 'postmaster@mail.example', Subject: 'Was it delivered?' }, 'helen@mail.example'),
  );
  // The answered ticket, and one for each of the three e-mails.
  expect(await company.ticketsNow()).toHaveLength(4);
});

// Machines are told by their headers or by a no-reply address, with exceptions. A website form
// writes from such an address but names a person in `Reply-To`, who then is the customer. A list
// of the company's own domain passes on what people write, and `Auto-Submitted: no` says outright
// that no machine did.
test.each<[string, Record<string, string>, boolean]>([
  ['a newsletter', { 'List-Unsubscribe': '<https://shop.example>', 'List-Id': '<news.shop.example>' }, true],
  ['a receipt', { 'Auto-Submitted': 'auto-generated' }, true],
  ['a no-reply address', { From: 'no-reply@shop.example' }, true],
  ['a form on the website', { From: 'noreply@test.example', 'Reply-To': 'Kim <kim@mail.example>' }, false],
  ['the company’s own list', { Precedence: 'list', 'List-Id': 'Service <service.test.example>' }, false],
  ['a person', { 'Auto-Submitted': 'no' }, false],
])('%s: written by a machine? %s %s', async (_, headers, isAutomatic) => {
  const { take, newest } = makeCompany();
  await take(rawMail(headers));
  const { automatic, customer } = await newest();
  expect(automatic).toBe(isAutomatic);
  if (headers['Reply-To']) expect(customer).toEqual({ name: 'Kim', email: 'kim@mail.example' });
});

test('each e-mail is taken once, also when its sender gives all of them the same name', async () => {
  const { take, ticketsNow } = makeCompany();
  const mail = (Subject: string) => rawMail({ Subject, 'Message-ID': '<always@mail.example>' });
  // All three run at once, so the check for a known e-mail must also hold between two that are
  // still being taken.
  await Promise.all([take(mail('One')), take(mail('One')), take(mail('Two'))]);
  await take(mail('One'));
  // Sorted, as e-mails taken at the same time may end up in either order.
  const subjects = async () => (await ticketsNow()).map(({ subject }) => subject).toSorted();
  // The message id alone does not make two e-mails the same: `Two` has the id of `One` and is
  // still taken.
  expect(await subjects()).toEqual(['One', 'Two']);

  // Or none, as shops do that send two orders in the same second.
  const order = (text: string) =>
    Buffer.from(
      rawMail({ Subject: 'Order' }, text)
        .toString()
        .replace(/^Message-ID.*\r\n/, ''),
    );
  // The pattern in `order` has no `m` flag, so it matches only at the very beginning and counts on
  // `rawMail` putting the message id first.
  await take(order('1 pump'));
  await take(order('2 taps'));
  await take(order('1 pump'));
  // Without an id the content decides: the second `1 pump` is dropped, while `2 taps` stays
  // although its subject is the same.
  expect(await subjects()).toEqual(['One', 'Order', 'Order', 'Two']);
  // Looks for stored files that nothing carries. An e-mail that turns out to be known must not
  // leave its files behind.
  const files = all(
    sql`select id from fileRecords where not exists (select 1 from fileCarriers where fileId = id)`,
  );
  expect(files).toEqual([]);
});

// Each goes far over what can reasonably be read, such as 5000 nested tags or about 50,000
// headers. The last one is built by hand to have bare line feeds, so that a limit which counts
// parts can't rely on how lines end.
test.each([
  [
    'HTML is nested too deeply',
    rawMail({ 'Content-Type': 'text/html' }, `<p>Hello</p>${'<b>'.repeat(5000)}`),
  ],
  [
    'parts are too many',
    rawMail({ 'Content-Type': 'multipart/mixed; boundary=a' }, '--a\n\nx\n'.repeat(5000)),
  ],
  ['headers are too long', rawMail({ 'X-Long': 'x'.repeat(3_000_000) })],
  ['headers are too many', rawMail({ X: 'Y\nX: '.repeat(50_000) })],
  [
    'parts are too many and whose lines end in another way',
    Buffer.from(
      `From: helen@mail.example\nContent-Type: multipart/mixed; boundary=a\n\n${'--a\n\nx\n'.repeat(5000)}`,
    ),
  ],
])('an e-mail whose %s is kept whole, beside what can be shown of it', async (_, mail) => {
  const { take, newest } = makeCompany();
  await take(mail);
  const { customer, messages } = await newest();
  expect(customer?.email).toBe('helen@mail.example');
  // The size is that of the whole e-mail, which shows that nothing was cut from the attached copy.
  // The sender above is still read, so the team can answer.
  expect(messages[0]).toMatchObject({ html: null, attachments: [{ name: 'Email.eml', size: mail.length }] });
});

test('one odd part leaves the others of an e-mail as they are', async () => {
  const { take, newest } = makeCompany();
  // The second part has a name but no type before the semicolon. It still comes as a file under
  // that name.
  const parts = '--a\n\nHello\n--a\nContent-Type: ; name="photo.jpg"\n\nx\n--a--';
  await take(rawMail({ 'Content-Type': 'multipart/mixed; boundary=a' }, parts));
  expect((await newest()).messages[0]).toMatchObject({ text: 'Hello', attachments: [{ name: 'photo.jpg' }] });
});

test('parts that an e-mail does not say how to find come as a file, and an empty e-mail as it is', async () => {
  const { take, newest } = makeCompany();
  const headers = { 'Content-Type': 'multipart/alternative; boundary=a' };
  // The header promises parts divided by `a`, but the body divides them by `b`, so none is found.
  // A notice takes the place of the text, and the e-mail is attached.
  await take(rawMail(headers, '--b\nContent-Type: text/html\n\n<p>Hello</p>\n--b--'));
  const unread = 'This email could not be read. It is attached as it came.';
  expect((await newest()).messages[0]).toMatchObject({ text: unread, attachments: [{ name: 'Email.eml' }] });
  // Here the divider is right and its one part is empty. That is an empty e-mail and not an
  // unreadable one, so there is neither a notice nor a file. The words before the first divider
  // belong to no part and are not shown.
  await take(rawMail(headers, 'Many parts follow.\n--a\nContent-Type: text/plain\n\n\n--a--'));
  expect((await newest()).messages[0]).toMatchObject({ text: '', attachments: [] });
});

test('a certified e-mail shows its words, which come in another one', async () => {
  const { take, newest } = makeCompany();
  // The real letter, with headers of its own, which the outer e-mail carries as a part to be shown
  // inline.
  const inner =
    'From: Kim <kim@mail.example>\nTo: a@test.example\nSubject: Tap\nDate: Mon, 2 Oct 2017 10:13:50 GMT\n\nIt drips.';
  await take(
    rawMail(
      { 'Content-Type': 'multipart/mixed; boundary=a' },
      `--a\n\nThis is certified.\n--a\nContent-Type: message/rfc822\nContent-Disposition: inline\n\n${inner}\n--a--`,
    ),
  );
  // The inner words must count as fresh. If they were taken for an earlier e-mail that is quoted,
  // the reader would see little more than that it is certified.
  expect(splitQuoted((await newest()).messages[0]?.text ?? '')).toMatchObject({
    fresh: expect.stringContaining('It drips.'),
    earlier: null,
  });
});

// The time limit is the real check. The words come from a mail daemon, so they are searched for a
// failed address, and a pattern that tries every start in 150,000 equal characters again would run
// far beyond five seconds.
test.each([
  ['empty lines', 'text/plain', '\n'],
  ['quotes', 'text/plain', '"\n'],
  ['brackets', 'text/html', '<'],
])('a delivery report of nothing but %s holds up nobody', { timeout: 5000 }, async (_, type, words) => {
  const { take, ticketsNow } = makeCompany();
  // An `x` at both ends keeps the long run inside the text, where trimming can't remove it.
  await take(
    rawMail({ From: 'mailer-daemon@mail.example', 'Content-Type': type }, `x${words.repeat(150_000)}x`),
  );
  // No address was found in it, so it is a ticket like any other e-mail.
  expect(await ticketsNow()).toHaveLength(1);
});

// The first two subjects mix a raw `ü` byte with an escaped `ß`, once in the same charset and once
// in UTF-8, and both must come out right. The Korean and Chinese ones switch between alphabets
// with marks inside the text, so they are unreadable unless their charset is followed.
test.each([
  ['a raw letter', '=?iso-8859-1?Q?Gr\xFC=DFe?=', 'utf-8', 'Hi', 'Grüße', 'Hi'],
  ['another one', '=?utf-8?Q?Gr\xFC=C3=9Fe?=', 'utf-8', 'Hi', 'Grüße', 'Hi'],
  ['Korean', '=?ISO-2022-KR?B?GyQpQw4+SDNnDw==?=', 'iso-2022-kr', '\x1B$)C\x0E>H3g\x0F!', '안녕', '안녕!'],
  ['Chinese', '=?hz-gb-2312?Q?~{<:Ky2;S{~}?=', 'hz-gb-2312', '~{<:Ky2;S{~}!', '己所不欲', '己所不欲!'],
])('%s of old programs is read', async (_, Subject, charset, words, subject, text) => {
  const { take, newest } = makeCompany();
  const mail = rawMail({ Subject, 'Content-Type': `text/plain; charset=${charset}` }, words);
  // Writing the text as `latin1` makes one byte of each character, as the old programs did.
  // `rawMail` alone would leave `ü` as the two bytes of UTF-8.
  await take(Buffer.from(mail.toString(), 'latin1'));
  const ticket = await newest();
  expect([ticket.subject, ticket.messages[0]?.text]).toEqual([subject, text]);
});

// The bytes are not ASCII, although one type says so and the other names no charset at all. The
// second type also runs over several lines, as long headers may.
test.each(['text/plain', 'text/plain;\n format=flowed;\n charset="us-ascii"'])(
  'letters of old programs are read that call them %s',
  async (type) => {
    const { take, newest } = makeCompany();
    const headers = { From: 'Jörg <joerg@mail.example>', Subject: 'Grüße', 'Content-Type': type };
    // The body repeats the words of the header, so a correction of the charset that also reached
    // into the text would show.
    const words = 'Schöne Grüße in charset=us-ascii';
    await take(Buffer.from(rawMail(headers, words).toString(), 'latin1'));
    const { subject, customer, messages } = await newest();
    expect([subject, customer?.name, messages[0]?.text]).toEqual(['Grüße', 'Jörg', words]);
  },
);

test('one broken letter leaves all others of an e-mail as they are', async () => {
  const { take, newest } = makeCompany();
  const mail = rawMail({ 'Content-Type': 'text/plain' }, 'Schöne Grüße');
  // The byte added at the end begins a letter of UTF-8 that never comes. It must not make the
  // whole text be read in another charset, which would spoil each `ö` and `ü` before it.
  await take(Buffer.concat([mail, Buffer.from([0xc3])]));
  expect((await newest()).messages[0]?.text).toContain('Schöne Grüße');
});

test('an answer never goes to several addresses that somebody wrote into one', async () => {
  const { take, newest } = makeCompany();
  // Two addresses stand between one pair of brackets. The name is kept, but there is no address to
  // answer to, rather than one that might reach both.
  await take(rawMail({ From: 'Helen <helen@mail.example,eve@evil.example>' }));
  expect(await newest()).toMatchObject({ customer: { name: 'Helen', email: null }, replyTo: null });
});

test('a pretended e-mail goes the same way, for those who see the mailbox', async () => {
  const { ann, mailbox, newest } = makeCompany();
  const email = {
    fromEmail: 'kim@mail.example',
    fromName: 'Kim',
    subject: 'Hi',
    text: 'Hello',
    automatic: true,
  };
  const path = `/mailboxes/${mailbox.id}/dev-email`;
  expect((await ann.ask('POST', path, email)).status).toBe(204);
  expect(await newest()).toMatchObject({ subject: 'Hi', automatic: true, customer: { name: 'Kim' } });
  // An owner, but of another organization: the answer is 404, as if there were no such mailbox.
  const stranger = server.join(server.organization(), 'Sam', 'owner');
  expect((await stranger.ask('POST', path, email)).status).toBe(404);
});

test('a sender’s name never turns the words around it', async () => {
  const { take, newest } = makeCompany();
  // The two marks change the direction in which text is written, and would turn round what stands
  // beside the name on the screen. Base64 carries them through the header, so they have to be
  // removed after decoding.
  const name = Buffer.from('\u202Enna\u2066 Ann').toString('base64');
  await take(rawMail({ From: `=?utf-8?b?${name}?= <ann@mail.example>` }, 'Hello'));
  expect((await newest()).customer?.name).toBe('nna Ann');
});

test('an e-mail to two of our addresses is one ticket, and so is what answers it, where the same people see both', async () => {
  const { ann, mailbox, take, ticketsNow, newest } = makeCompany();
  const { organizationId } = mailbox;
  const ben = server.join(organizationId, 'Ben');
  const another = (people?: (typeof ann)[]) => {
    const address = `sales-${randomUUID()}@test.example`;
    return { id: makeMailbox(organizationId, people, { address }), organizationId, address };
  };
  // Sales is open to everyone in the organization, like the first mailbox, and the directors' one
  // to Ann alone.
  const [sales, directors] = [another(), another([ann])];
  const first = rawMail({ 'Message-ID': '<both@mail.example>', Subject: 'An offer' });
  await take(first);
  await receive(sales, first);
  // The copy to sales added neither a ticket nor a message. The ticket stays in the mailbox where
  // the e-mail came first.
  expect(await newest()).toMatchObject({ mailbox: { id: mailbox.id }, messages: [{}] });

  const answer = rawMail({ 'In-Reply-To': '<both@mail.example>', Subject: 'Re: An offer' }, 'When?');
  // The answer comes to sales first, though the ticket is in the other mailbox. It still finds
  // that ticket, and the copy that follows is not added again.
  await receive(sales, answer);
  await take(answer);
  const { id, messages } = await newest();
  expect(messages.map(({ text }) => text)).toEqual(['Hello', 'When?']);

  // What our own answer was copied to.
  const ours = { From: mailbox.address, 'Message-ID': '<ours@test.example>' };
  const sent = write(() => addMessage(id, { kind: 'out', via: 'email', text: 'On Monday' }));
  const messageId = 'ours@test.example';
  write(() => rememberEmail({ organizationId, mailboxId: mailbox.id, messageId, ticketMessageId: sent }));
  // Our answer comes back through sales with a signature under it, so its text differs from what
  // was stored. Its remembered id and our own address show that it is known.
  await receive(sales, rawMail(ours, 'On Monday -- Ann'));
  // Hello, When? and our answer: the returned copy is not a fourth.
  expect(await ticketsNow()).toMatchObject([{ messageCount: 3 }]);

  // Others write other things under the same name, and other people read them.
  await receive(sales, rawMail({ 'Message-ID': '<both@mail.example>', Subject: 'A question' }, 'Another'));
  // The very same e-mail, but fewer people read this mailbox. Joined to the open ticket, it would
  // be out of step with who may see it.
  await receive(directors, first);
  // The shared ticket, the question that came under a used message id, and the one for the
  // directors.
  expect(await ticketsNow()).toHaveLength(3);
  const { body } = await ben.ask<{ data: TicketListItem[] }>('GET', '/tickets?view=all');
  // Ben is not among the directors' people, so he sees one fewer than Ann.
  expect(body.data).toHaveLength(2);
});

test('an e-mail to two of our addresses goes from both mail servers when its ticket is deleted', async () => {
  const { ann, mailbox, newest } = makeCompany();
  const { organizationId } = mailbox;
  const address = `sales-${randomUUID()}@test.example`;
  const sales = { id: makeMailbox(organizationId, undefined, { address }), organizationId, address };
  // Both mailboxes are to mark an e-mail as seen once it is taken, and to put it in the trash when
  // its ticket is deleted.
  const housekeeping = JSON.stringify({ afterIntake: 'seen', serverDelete: 'trash' });
  const imap = JSON.stringify({ host: '127.0.0.1', port: 143, secure: false, username: 'service' });
  write(() =>
    update('mailboxes', { housekeeping, imap, inbound: 'imap' }, sql`organizationId = ${organizationId}`),
  );
  const mail = rawMail({ Subject: 'An offer' });
  // One after the other, so the second mailbox finds an e-mail that already has its ticket. It
  // must still remember its own copy, or there would be nothing to remove there later.
  for (const one of [mailbox, sales]) await findMail(one, mail, {});
  await ann.ask('DELETE', `/tickets/${(await newest()).id}`);
  const work = all(
    sql`select action, address from serverWork join mailboxes on mailboxes.id = mailboxId
        where organizationId = ${organizationId} order by action, address`,
  );
  const both = [mailbox.address, address].toSorted();
  // Four rows, in the order of the query: `seen` for both addresses, then `trash` for both. The
  // addresses are sorted as one of them has a random part that decides nothing but could differ in
  // each run.
  expect(work).toEqual(['seen', 'trash'].flatMap((action) => both.map((one) => ({ action, address: one }))));
});
