/*
 * Puts raw e-mails into a mailbox and looks at what arrives at a mail server run for the test, to
 * check who gets the automatic reply and who does not. Each test starts with a company of its own
 * from `makeCompany`, but both share the two servers. Expectations rest on how many mails have
 * arrived and in which order, so a step added in between shifts those after it.
 */
import { randomUUID } from 'node:crypto';
import { afterAll, expect, test } from 'vitest';
import { fromNow, now } from '#server/core/clock.ts';
import { sql, update, write } from '#server/core/database.ts';
import { openTestServer, passTime } from '#server/core/testing.ts';
import type { Ticket, TicketListItem } from '#shared/records/tickets.ts';
import { DAY_MS, HOUR_MS } from '#shared/vocabulary/durations.ts';
import { openSmtpServer } from './smtp-testing.ts';
import { findMail, makeMailbox, rawMail, receive } from './testing.ts';

const server = openTestServer();
const smtp = await openSmtpServer();
afterAll(() => smtp.close());

const soon = { timeout: 5000, interval: 20 };

async function makeCompany() {
  const organizationId = server.organization();
  const ann = server.join(organizationId, 'Ann', 'owner');
  const address = `${randomUUID()}@test.example`;
  const signature = 'Yours\n{name}';
  const mailbox = {
    id: makeMailbox(organizationId, undefined, { address, signature }),
    organizationId,
    address,
  };
  smtp.connect(mailbox.id);
  // The list is shared by the tests, so what an earlier one left would spoil the counts.
  smtp.mails.length = 0;
  // Spread last, so a test can replace the null for `outOfHoursText`.
  const set = (acknowledgement: object) =>
    ann.ask('PATCH', `/mailboxes/${mailbox.id}`, {
      acknowledgement: { outOfHoursText: null, ...acknowledgement },
    });
  const newest = async () => {
    const [first] = (await ann.ask<{ data: TicketListItem[] }>('GET', '/tickets?view=all')).body.data;
    return { row: first, ticket: (await ann.ask<Ticket>('GET', `/tickets/${first?.id}`)).body };
  };
  return { ann, mailbox, set, newest };
}

test('a new conversation is answered at once, and still waits for a person', async () => {
  const { ann, mailbox, set, newest } = await makeCompany();
  // A blank text is refused while the reply is enabled.
  expect((await set({ enabled: true, text: ' ' })).status).toBe(422);
  await set({ enabled: true, text: 'We have it.', outOfHoursText: ' ' });
  // `automaticReplyTo` turns down no-reply addresses, so an answer here shows that it was asked
  // about the Reply-To address and not the sender.
  const form = {
    From: 'Website <no-reply@shop.example>',
    'Reply-To': 'helen@mail.example',
    Subject: 'No hot water',
  };
  await receive(mailbox, rawMail(form, 'Could someone come?'));
  // The reply goes out after the e-mail has been taken in, hence the polling.
  await expect.poll(() => smtp.mails.length, soon).toBe(1);
  const [mail] = smtp.mails;
  expect(mail).toMatchObject({
    recipients: ['helen@mail.example'],
    subject: 'Re: [#1] No hot water',
    from: { value: [{ name: 'Service', address: mailbox.address }] },
  });
  // Nobody in person writes this, so `{name}` in the signature becomes the mailbox's name.
  expect(mail?.text?.trim()).toBe('We have it.\n\n--\nYours\nService');
  expect(mail?.headers.get('auto-submitted')).toBe('auto-replied');
  await expect.poll(async () => (await newest()).ticket.messages[1]?.delivery, soon).toBe('sent');
  const { row, ticket } = await newest();
  // The reply counts as no answer: the status and the preview are still those of the customer's
  // e-mail.
  expect(row).toMatchObject({ status: 'needs_reply', assignee: null, preview: 'Could someone come?' });
  expect(ticket).toMatchObject({
    messages: [{ kind: 'in' }, { kind: 'out', autoReply: true, author: null }],
  });
  expect(ticket.events.map(({ kind }) => kind)).toEqual(['created', 'acknowledged']);

  // The same person once a day, and nobody any more once it is off.
  await receive(mailbox, rawMail(form));
  // The e-mail before this gets nothing, as the address was answered less than a day ago. 25 hours
  // on, that entry is older than the 24 allowed, so the next is answered: two mails in all, not
  // three.
  passTime(25 * HOUR_MS);
  await receive(mailbox, rawMail(form));
  await expect.poll(() => smtp.mails.length, soon).toBe(2);
  await set({ enabled: false, text: 'We have it.' });
  // Must stay unanswered: a reply to it would take the third place, where the out-of-hours text is
  // expected below.
  await receive(mailbox, rawMail({ From: 'kim@mail.example' }));
  // Three weekdays away, so it is out of hours now in whatever time zone: on a Friday (5 + 3) % 7
  // = 1, a Monday.
  const otherDay = (new Date(now()).getUTCDay() + 3) % 7;
  await ann.ask('PATCH', '/varno-settings', { hours: { days: [otherDay], start: '09:00', end: '17:00' } });
  await set({ enabled: true, text: 'We have it.', outOfHoursText: 'We are at home.' });
  await receive(mailbox, rawMail({ From: 'lee@mail.example' }));
  await expect.poll(() => smtp.mails.length, soon).toBe(3);
  expect(smtp.mails[2]?.text).toContain('We are at home.');
});

test('machines, colleagues and old e-mails get no automatic reply', async () => {
  const { mailbox, set, newest } = await makeCompany();
  await set({ enabled: true, text: 'We have it.' });
  const other = makeMailbox(mailbox.organizationId);
  await receive(
    mailbox,
    rawMail({ From: 'news@shop.example', 'List-Unsubscribe': '<https://shop.example>' }),
  );
  await receive(mailbox, rawMail({ From: 'no-reply@shop.example' }));
  // Another mailbox of the same organization, which `isOurs` finds.
  await receive(mailbox, rawMail({ From: `${other}@test.example` }));
  // Two days old, so it falls before `aDayAgo`.
  await findMail(mailbox, rawMail({ From: 'a@mail.example' }), { at: fromNow(-2 * DAY_MS) });
  // Its time is now, so only `isHistoric` can keep the reply back.
  await findMail(mailbox, rawMail({ From: 'b@mail.example' }), { at: now(), isHistoric: true });
  await receive(mailbox, rawMail({ From: 'nobody@mail.example' }));
  // This sender does get a reply, the second message on the ticket, but its delivery bounces, so
  // `smtp.mails` stays empty and the ticket goes on waiting for a person.
  await expect.poll(async () => (await newest()).ticket.messages[1]?.delivery, soon).toBe('bounced');
  expect((await newest()).ticket.status).toBe('needs_reply');
  write(() => update('tickets', { status: 'spam' }, sql`organizationId = ${mailbox.organizationId}`));
  expect(smtp.mails).toEqual([]);
});
