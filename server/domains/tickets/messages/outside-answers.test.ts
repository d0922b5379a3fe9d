/*
 * Follows answers written outside the product, in the mailbox's own e-mail app, onto their
 * tickets. Customer mail comes in through receive and the mailbox's own through findMail with the
 * sent folder; the tickets are then read back over the API as a member would see them. An answer
 * finds its ticket by the message ids it refers to, so the question has to come in before it. The
 * test of older e-mails breaks that order on purpose.
 */
import { expect, test } from 'vitest';
import { fromNow, now } from '#server/core/clock.ts';
import { sql, update, write } from '#server/core/database.ts';
import { openTestServer } from '#server/core/testing.ts';
import { rememberEmail } from '#server/domains/mail/public/emails.ts';
import { findMail, makeMailbox, rawMail, receive } from '#server/domains/mail/public/testing.ts';
import type { Ticket, TicketListItem } from '#shared/records/tickets.ts';
import { DAY_MS } from '#shared/vocabulary/durations.ts';
import { setStatus } from '../ticket/edits.ts';
import { addMessage } from './messages.ts';

const server = openTestServer();

/**
 * A new organization at every call, on the one server that the tests share, so that no test finds
 * another's tickets in its list. The mailbox address carries the organization's id and so differs
 * too.
 */
function makeCompany() {
  const organizationId = server.organization();
  const ann = server.join(organizationId, 'Ann', 'owner');
  const address = `${organizationId}@test.example`;
  const mailbox = { id: makeMailbox(organizationId, undefined, { address }), organizationId, address };
  // Messages and events are checked on the whole ticket, so every listed one is asked for again by
  // its id. Promise.all keeps the order of the list.
  const tickets = async () => {
    const { data } = (await ann.ask<{ data: TicketListItem[] }>('GET', '/tickets?view=all')).body;
    return Promise.all(data.map(async ({ id }) => (await ann.ask<Ticket>('GET', `/tickets/${id}`)).body));
  };
  const question = (id = 'question', headers = {}) =>
    rawMail({ 'Message-ID': `<${id}@mail.example>`, ...headers });
  // Answers question() under its default id. The Message-ID is the same at each call, so two calls
  // give the same e-mail twice unless the headers say otherwise.
  const answer = (headers: Record<string, string> = {}) =>
    rawMail(
      {
        From: `Ann <${address}>`,
        To: 'helen@mail.example',
        'Message-ID': '<answer@phone.example>',
        'In-Reply-To': '<question@mail.example>',
        ...headers,
      },
      'At ten',
    );
  // The default time is taken anew at each call. A test passes its own to have an answer found
  // later than it was written.
  const send = (mail: Buffer, at = now()) => findMail(mailbox, mail, { folder: 'sent', at });
  return { ann, mailbox, tickets, question, answer, send };
}

test('an answer from the mailbox’s own e-mail app is on its ticket once, which then waits on the customer', async () => {
  const { mailbox, tickets, question, answer, send } = makeCompany();
  await receive(mailbox, question());
  await send(answer());
  // The same e-mail again, as its Message-ID shows. It must add neither a message nor a second
  // status event.
  await send(answer());
  // Refers to nothing but the id that the phone gave the answer. It reaches the ticket only if
  // takeOutsideAnswer remembered that id along with the message.
  await receive(mailbox, question('next', { 'In-Reply-To': '<answer@phone.example>' }));
  const [ticket, ...others] = await tickets();
  expect(others).toEqual([]);
  // toMatchObject also compares the length of an array, so a fourth message would fail here.
  expect(ticket?.messages).toMatchObject([
    { kind: 'in' },
    { kind: 'out', text: 'At ten', sentOutside: true, from: { name: 'Ann' }, to: ['helen@mail.example'] },
    { kind: 'in' },
  ]);
  expect(ticket?.events.map(({ kind, detail }) => [kind, detail])).toEqual([
    ['created', { from: 'email' }],
    ['status', { to: 'waiting', on: 'customer', how: 'outside' }],
    ['reopened', {}],
  ]);
});

/**
 * What happens between the writing of the answer and its being found in the sent folder. The
 * result is awaited, so it may be a promise or not.
 */
type Meanwhile = (company: ReturnType<typeof makeCompany>, ticketId: string) => unknown;
test.each<[string, Meanwhile, Record<string, string>, string]>([
  [
    'the customer has written since',
    ({ mailbox, question }) => receive(mailbox, question('b', { 'In-Reply-To': '<question@mail.example>' })),
    {},
    'needs_reply',
  ],
  [
    'a colleague has marked it done since',
    ({ ann }, id) => write(() => setStatus(id, 'done', { actorId: ann.membershipId })),
    {},
    'done',
  ],
  ['it is spam', (_, id) => write(() => update('tickets', { status: 'spam' }, sql`id = ${id}`)), {}, 'spam'],
  ['it goes to somebody else', () => {}, { To: 'plumber@mail.example' }, 'needs_reply'],
])('an answer from outside leaves the ticket as it is where %s', async (_, meanwhile, headers, status) => {
  const company = makeCompany();
  await receive(company.mailbox, company.question());
  // The pause makes whatever comes next strictly later than sentAt. waitOnCustomer looks for
  // customer messages with at > sentAt and accepts a statusChosenAt <= sentAt, so within the same
  // millisecond it would still set the ticket to waiting.
  const sentAt = now();
  await new Promise((resolve) => {
    setTimeout(resolve, 2);
  });
  const [before] = await company.tickets();
  await meanwhile(company, before?.id ?? '');
  await company.send(company.answer(headers), sentAt);
  const [ticket] = await company.tickets();
  expect(ticket).toMatchObject({ status });
  // Only the status stays as it was. The answer itself is added in all four cases, even to spam or
  // when it went to the plumber.
  expect(ticket?.messages.filter(({ sentOutside }) => sentOutside)).toHaveLength(1);
});

test('what begins no answer stays the writer’s, and a copy to the mailbox counts as what it is', async () => {
  const { mailbox, tickets, question, answer, send } = makeCompany();
  // Refers to no e-mail that the mailbox knows, so no ticket is made of it.
  await send(rawMail({ To: 'friend@mail.example' }));
  expect(await tickets()).toEqual([]);
  await receive(mailbox, question());
  // The copy reaches the inbox first and counts as a customer's message. Once the same e-mail is
  // found in the sent folder, turnRound changes that message to an outgoing one, so there are
  // still two.
  await receive(mailbox, answer());
  expect((await tickets())[0]).toMatchObject({ status: 'needs_reply', messages: [{}, { kind: 'in' }] });
  await send(answer());
  const [ticket] = await tickets();
  expect(ticket).toMatchObject({ status: 'waiting', messages: [{}, { kind: 'out', sentOutside: true }] });
});

test('a reply of ours that its mail server named anew shows once, and its answers find it', async () => {
  const { mailbox, tickets, question, send } = makeCompany();
  await receive(mailbox, question());
  const [ticket] = await tickets();
  // Stands in for a reply sent from here: the message is on the ticket, and its own Message-ID is
  // remembered for it.
  write(() => {
    const ours = { kind: 'out', via: 'email', text: 'Tomorrow', delivery: 'sent' } as const;
    const ticketMessageId = addMessage(ticket?.id ?? '', ours);
    const { id: mailboxId, organizationId } = mailbox;
    rememberEmail({ organizationId, mailboxId, messageId: 'ours@test.example', ticketMessageId });
  });
  await send(
    rawMail({
      From: mailbox.address,
      'Message-ID': '<new@provider.example>',
      'X-Google-Original-Message-ID': '<ours@test.example>',
    }),
  );
  // The customer's app has seen only the new name, so the answer refers to that one. It has to
  // lead to the same ticket as the old name.
  await receive(mailbox, question('next', { 'In-Reply-To': '<new@provider.example>' }));
  const after = await tickets();
  expect(after).toHaveLength(1);
  expect(after[0]?.messages.map(({ kind }) => kind)).toEqual(['in', 'out', 'in']);
});

test('older e-mails are one conversation each, done, with their own dates, whatever order they come in', async () => {
  const { mailbox, tickets, question } = makeCompany();
  // Higher numbers are later: day(0) is 100 days ago and day(5) is 95 days ago.
  const day = (n: number) => fromNow((n - 100) * DAY_MS);
  const old = (folder: 'inbox' | 'sent', n: number, headers: Record<string, string>) =>
    findMail(mailbox, rawMail(headers), { folder, at: day(n), isHistoric: true });
  const [FIRST, OURS, LAST] = ['<a@mail.example>', '<b@test.example>', '<c@mail.example>'];
  const ours = { From: mailbox.address, To: 'helen@mail.example' };
  // A customer writes today on what began long ago.
  await receive(mailbox, question('today', { References: '<x@mail.example>', Subject: 'Re: The tap' }));
  // The last e-mail of the boiler comes in before the two it refers to, so the conversation has to
  // be put together backwards.
  await old('inbox', 5, {
    'Message-ID': LAST,
    Subject: 'Re: Re: The boiler',
    References: `${FIRST} ${OURS}`,
  });
  await old('inbox', 4, { 'Message-ID': '<x@mail.example>', Subject: 'The tap' });
  // This answer to the news and the next one refer to the same e-mail, yet do not share a ticket:
  // one ends up with the news, the other alone.
  await old('inbox', 2, {
    From: 'Kim <kim@mail.example>',
    References: '<news@test.example>',
    Subject: 'Re: News',
  });
  await old('inbox', 2, { References: '<news@test.example>', Subject: 'Re: News' });
  await old('inbox', 1, { 'Message-ID': FIRST, Subject: 'The boiler' });
  await old('sent', 3, { ...ours, 'Message-ID': OURS, Subject: 'Re: The boiler', 'In-Reply-To': FIRST });
  await old('sent', 0, { ...ours, 'Message-ID': '<news@test.example>', Subject: 'News' });
  // Sorted by subject, so that the order of the ticket list does not matter here.
  const summary = (await tickets())
    .map(({ subject, status, messages }) => [subject, status, messages.map(({ kind }) => kind).join(' ')])
    .toSorted(([a = ''], [b = '']) => a.localeCompare(b));
  expect(summary).toEqual([
    ['News', 'done', 'out in'],
    ['Re: News', 'done', 'in'],
    ['Re: The tap', 'needs_reply', 'in in'],
    ['The boiler', 'done', 'in out in'],
  ]);
  const boiler = (await tickets()).find(({ subject }) => subject === 'The boiler');
  // The first 16 characters reach to the minute. day() counts from the present at each call, so
  // the seconds may have moved on since the e-mails were made.
  expect(boiler?.messages.map(({ at }) => at)).toEqual(
    [day(1), day(3), day(5)].map((at) => expect.stringContaining(at.slice(0, 16))),
  );
  expect(boiler?.events).toMatchObject([{ kind: 'created' }]);
});
