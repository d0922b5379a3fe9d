/*
 * Runs the e-mail routes from end to end: requests go to a test server, and what leaves arrives at
 * a local SMTP server whose mails the tests read. `office` gives each test a new organization with
 * Ann, who writes, and Ben, who mostly looks on. Time passes only by `moveClock` where a test has
 * to wait for the Undo period. The SMTP server and the running jobs are shared by all tests and
 * stopped at the end.
 */
import { randomUUID } from 'node:crypto';
import { afterAll, expect, test, vi } from 'vitest';
import { fromNow, moveClock } from '#server/core/clock.ts';
import { jobs } from '#server/core/jobs.ts';
import { openTestServer } from '#server/core/testing.ts';
import { addFile } from '#server/domains/files/public/records.ts';
import { openSmtpServer } from '#server/domains/mail/public/smtp-testing.ts';
import { makeMailbox, rawMail, receive } from '#server/domains/mail/public/testing.ts';
import type { EmailDraft, NewEmailResult, ScheduledEmail, SentEmails } from '#shared/records/emails.ts';
import type { Ticket, TicketListItem } from '#shared/records/tickets.ts';
import { HOUR_MS } from '#shared/vocabulary/durations.ts';

const server = openTestServer();
const smtp = await openSmtpServer();
/**
 * Without running jobs, nothing would send a waiting e-mail once its time has come.
 */
const stopJobs = jobs.start?.();
afterAll(async () => {
  stopJobs?.();
  await smtp.close();
});

const UNDO_WAIT_MS = 10_000;

/**
 * With `people` set, the mailbox is Ann's alone; otherwise it is open to Ben as well.
 */
function office(people = false) {
  const organizationId = server.organization();
  const [ann, ben] = [server.join(organizationId, 'Ann'), server.join(organizationId, 'Ben')];
  const address = 'service@office.example';
  const mailboxId = makeMailbox(organizationId, people ? [ann] : undefined, { address });
  smtp.connect(mailboxId);
  // The server is shared, so mails of the test before have to go first.
  smtp.mails.length = 0;
  // The client key stays the same within one office. Sending twice is therefore a repeat of one
  // e-mail, unless a test passes another key.
  const email = {
    mailboxId,
    to: ['helen@mail.example'],
    subject: 'Your boiler',
    text: 'We come *at ten*.',
    clientKey: randomUUID(),
  };
  const send = (more: object = {}) => ann.ask<NewEmailResult>('POST', '/emails', { ...email, ...more });
  // Asked as Ben, to show what a colleague sees and not only the writer.
  const tickets = async () =>
    (await ben.ask<{ data: TicketListItem[] }>('GET', '/tickets?view=all')).body.data;
  const drafts = async (who = ben) =>
    (await who.ask<{ data: EmailDraft[] }>('GET', '/emails/drafts')).body.data;
  return {
    organizationId,
    mailbox: { id: mailboxId, organizationId, address },
    ann,
    ben,
    email,
    send,
    tickets,
    drafts,
    // Takes the first ticket of the list, which is enough while a test has just one.
    ticket: async () => (await ben.ask<Ticket>('GET', `/tickets/${(await tickets())[0]?.id}`)).body,
  };
}

test('an e-mail becomes its writer’s ticket when it goes, and the answer comes back to it', async () => {
  const { mailbox, ann, send, tickets, ticket } = office();
  const { body } = await send({
    to: ['helen@mail.example', 'tom@mail.example'],
    bcc: ['boss@office.example'],
  });
  expect(body.held?.to).toEqual(['helen@mail.example', 'tom@mail.example']);
  // During the Undo period there is no ticket yet.
  expect(await tickets()).toEqual([]);
  moveClock(UNDO_WAIT_MS);
  // The job sends in its own time after the clock has moved, hence the polling.
  await expect.poll(async () => (await tickets())[0]?.status).toBe('waiting');
  expect(smtp.mails).toHaveLength(1);
  const [mail] = smtp.mails;
  // The hidden recipient gets the mail, and the next check makes sure that no header gives them
  // away.
  expect(mail?.recipients).toEqual(['helen@mail.example', 'tom@mail.example', 'boss@office.example']);
  expect(mail?.headerLines.some(({ line }) => line.includes('boss@'))).toBe(false);
  expect(mail?.text).toContain('We come at ten.');
  expect(mail?.html).toContain('We come <strong>at ten</strong>.');
  expect(await ticket()).toMatchObject({
    assignee: { membershipId: ann.membershipId },
    customer: { email: 'helen@mail.example' },
    messages: [{ delivery: 'sent', bcc: ['boss@office.example'] }],
  });

  // A bounce for the hidden recipient. The report quotes the Message-ID of the mail, which is what
  // ties it to the ticket.
  const report = rawMail(
    { 'Content-Type': 'multipart/report; report-type=delivery-status; boundary=x' },
    `--x\nContent-Type: message/delivery-status\n\nReporting-MTA: dns; a\n\nFinal-Recipient: rfc822; boss@office.example\nAction: failed\nStatus: 5.1.1\n\n--x\nContent-Type: text/rfc822-headers\n\nMessage-ID: ${mail?.messageId}\n\n--x--`,
  );
  await receive(mailbox, report);
  // The customer did get the mail, so the ticket goes on waiting and only the message carries the
  // error.
  expect(await ticket()).toMatchObject({ status: 'waiting', messages: [{ deliveryError: 'cc_bounced' }] });

  await receive(mailbox, rawMail({ 'In-Reply-To': mail?.messageId ?? '' }, 'Thank you!'));
  expect(await ticket()).toMatchObject({ status: 'needs_reply', messages: [{}, { kind: 'in' }] });
});

test('what no mail server takes is a ticket that needs a reply and says why', async () => {
  // Keeps what is logged about the failed delivery out of the test output.
  vi.spyOn(console, 'error').mockImplementation(() => {});
  const { send, ann, ticket } = office();
  const { body } = await send({ to: ['nobody@mail.example'] });
  // Sends at once instead of waiting for the Undo period to end.
  await ann.ask('POST', `/emails/holds/${body.held?.holdId}/send`);
  expect(await ticket()).toMatchObject({
    status: 'needs_reply',
    messages: [{ delivery: 'bounced', deliveryError: 'no_such_address' }],
  });
});

test('after a lost answer the last words leave, once', async () => {
  const { send, ann, ben, email, tickets } = office();
  // What a page asks when it never got its answer: what became of the e-mail with this key?
  const becameOf = async (who = ann) =>
    (await who.ask<NewEmailResult>('GET', `/emails/attempt?clientKey=${email.clientKey}`)).body;
  expect(await becameOf()).toEqual({});
  const first = (await send()).body.held?.holdId;
  const { held } = (await send({ text: 'We come at noon.' })).body;
  // The second request changes the words of the waiting e-mail and doesn't make another.
  expect(held?.holdId).toBe(first);
  // Ben asks with the same key and gets nothing, because a key counts only for the person who used
  // it.
  expect([await becameOf(), await becameOf(ben)]).toEqual([{ held }, {}]);
  const sent = await ann.ask<NewEmailResult>('POST', `/emails/holds/${first}/send`);
  expect(smtp.mails.map(({ text }) => text?.split('\n')[0])).toEqual(['We come at noon.']);
  // The same again is the same e-mail, other words are told that it has left.
  expect((await send({ text: 'We come at noon.' })).body).toEqual(sent.body);
  expect(await becameOf()).toEqual(sent.body);
  expect((await send({ text: 'We come at one.' })).status).toBe(409);
  moveClock(UNDO_WAIT_MS);
  // Had the first request left a second hold behind, there would be two tickets by now.
  expect(await tickets()).toHaveLength(1);
});

test('undo stops it, however often it is asked, and gives the files back', async () => {
  const { organizationId, send, ann, ben, tickets } = office();
  const file = await addFile([Buffer.from('plan')], {
    organizationId,
    name: 'plan.txt',
    uploadedById: ann.membershipId,
  });
  const { held } = (await send({ fileIds: [file.id] })).body;
  // Until the e-mail goes, its file is closed to Ben and open to Ann.
  expect((await ben.ask('GET', `/files/${file.id}`)).status).toBe(404);
  const headers = { authorization: `Bearer ${ann.token}` };
  expect((await server.fetch(`/api/v1/files/${file.id}`, { headers })).status).toBe(200);
  const undo = () => ann.ask('POST', `/emails/holds/${held?.holdId}/undo`);
  // A repeated undo gets the same answer as the first, so a page may safely ask again.
  expect([(await undo()).status, (await undo()).status]).toEqual([204, 204]);
  // A copy of the request that comes late sends nothing either.
  expect((await send({ fileIds: [file.id] })).status).toBe(409);
  moveClock(UNDO_WAIT_MS);
  expect(await tickets()).toEqual([]);
  // The file can go with another e-mail, which shows that the stopped one no longer holds it. It
  // takes a new key, as the old one is used up.
  const again = await send({ fileIds: [file.id], clientKey: randomUUID() });
  expect(again.status).toBe(200);
});

test('a scheduled e-mail moves, and is a draft for the team once it is cancelled', async () => {
  const { send, ann, ben, drafts } = office();
  // Listening starts before the e-mail is sent, or its event could be missed.
  const next = await ann.listen();
  const locked = { password: 'blue kettle', days: 30 };
  const { held } = (await send({ sendAt: fromNow(HOUR_MS), locked })).body;
  expect(await next()).toMatchObject({ type: 'scheduled_email' });
  const list = async (who = ann) =>
    (await who.ask<{ data: ScheduledEmail[] }>('GET', '/emails/scheduled')).body.data;
  expect(await list()).toMatchObject([{ id: held?.holdId, kind: 'new', subject: 'Your boiler' }]);
  // A scheduled e-mail is listed for its writer only, although Ben shares the mailbox.
  expect(await list(ben)).toEqual([]);
  const path = `/emails/holds/${held?.holdId}`;
  expect((await ann.ask('PATCH', path, { sendAt: fromNow(2 * HOUR_MS) })).status).toBe(204);
  expect((await ann.ask('POST', `${path}/cancel`)).status).toBe(204);
  // Cancelling twice is fine too, and leaves one draft, not two.
  expect((await ann.ask('POST', `${path}/cancel`)).status).toBe(204);
  // Ben reads the list here, so the draft isn't his and Ann is named as its writer.
  expect(await drafts()).toMatchObject([
    {
      subject: 'Your boiler',
      text: 'We come *at ten*.',
      locked: { days: 30 },
      mine: false,
      by: { name: 'Ann' },
    },
  ]);
});

test('two people who go on with one draft do not write over each other, nor send it twice', async () => {
  const { ann, ben, email, send, drafts } = office();
  const { mailboxId, subject, text } = email;
  const draft = { mailboxId, to: [], cc: [], bcc: [], subject, text, client: null };
  const path = `/emails/drafts/${randomUUID()}`;
  const first = (await ann.ask<EmailDraft>('PUT', path, { ...draft, seen: null })).body;
  // Her answer was lost, and she went on.
  const saved = await ann.ask<EmailDraft>('PUT', path, { ...draft, text: 'Dear Helen', seen: null });
  // Both saves say `seen: null`. The second passes since Ann made the first herself and its basis
  // was null as well.
  expect(saved.status).toBe(200);
  // Ben read Ann's first version, but her second is stored by now.
  expect((await ben.ask('PUT', path, { ...draft, seen: first.updatedAt })).status).toBe(409);
  const seen = saved.body.updatedAt;
  // Even Ann can't send from the outdated version: the stored draft is hers, but its basis is null
  // and not the time she gives.
  expect((await send({ draft: { id: first.id, seen: first.updatedAt } })).status).toBe(409);
  expect(await drafts()).toHaveLength(1);
  // With the current version the e-mail is accepted and takes the draft with it.
  expect((await send({ draft: { id: first.id, seen } })).status).toBe(200);
  expect(await drafts()).toEqual([]);
  // The draft is gone although Ben had read it, so his copy of the e-mail is refused.
  const bens = await ben.ask('POST', '/emails', { ...email, draft: { id: first.id, seen } });
  expect(bens.status).toBe(409);
});

test('drafts stay with those who send from their mailbox', async () => {
  const { ann, ben, email, drafts } = office(true);
  const { mailboxId, subject, text } = email;
  const draft = { mailboxId, to: [], cc: [], bcc: [], subject, text, client: null };
  const id = randomUUID();
  // There is no `seen` here, so nothing is compared.
  await ann.ask('PUT', `/emails/drafts/${id}`, draft);
  expect(await drafts(ben)).toEqual([]);
  // Leaving the mailbox out doesn't help Ben: the id belongs to a draft that he can't see.
  expect((await ben.ask('PUT', `/emails/drafts/${id}`, { ...draft, mailboxId: null })).status).toBe(404);
  // A free id doesn't help either, as the mailbox itself is closed to him.
  expect((await ben.ask('PUT', `/emails/drafts/${randomUUID()}`, draft)).status).toBe(404);
  expect((await ben.ask('POST', '/emails', email)).status).toBe(404);
  expect(await drafts(ann)).toMatchObject([{ text }]);
});

test('a protected e-mail tells nothing until the password is right, and not for ever', async () => {
  const { ann, send, ticket } = office();
  const locked = { password: 'blue kettle', days: 7 };
  const { held } = (await send({ locked })).body;
  await ann.ask('POST', `/emails/holds/${held?.holdId}/send`);
  const [mail] = smtp.mails;
  const source = `${mail?.subject} ${mail?.text} ${mail?.html}`;
  // Neither the subject, the text nor the password may show in the mail that leaves.
  expect(source).not.toMatch(/boiler|at ten|kettle/i);
  // The mail carries only a link, and its path is opened here through the API.
  const path = `/api/v1${/\/locked-emails\/[\w-]+/.exec(source)?.[0]}`;
  const open = (password: string) =>
    server.fetch(path, {
      method: 'POST',
      headers: { 'x-ketto-request': '1' },
      body: JSON.stringify({ password }),
    });
  expect((await open('blue kettel')).status).toBe(403);
  expect(await (await open('blue kettle')).json()).toMatchObject({ subject: 'Your boiler', writer: 'Ann' });
  // The team's ticket keeps the real subject, while the message shows the neutral one that was
  // sent.
  const { id, subject, messages } = await ticket();
  expect(subject).toBe('Your boiler');
  expect(messages[0]).toMatchObject({
    locked: { state: 'opened' },
    subject: expect.not.stringMatching('boiler'),
  });
  // A search in the sent mail still finds it by its real subject.
  const { data } = (await ann.ask<SentEmails>('GET', '/sent?q=boiler')).body;
  expect(data).toMatchObject([{ locked: true, subject: 'Your boiler', ticketId: id }]);

  // Twenty wrong guesses at once: ten are told that the password is wrong, the other ten that the
  // e-mail is closed. Their order isn't fixed, so only the numbers are compared.
  const guesses = await Promise.all(Array.from({ length: 20 }, (_, n) => open(`guess ${n}`)));
  const statuses = Map.groupBy(guesses, ({ status }) => status);
  expect([statuses.get(403)?.length, statuses.get(410)?.length]).toEqual([10, 10]);
  // From then on even the right password opens nothing.
  expect((await open('blue kettle')).status).toBe(410);

  // A new key, because the first one belongs to the e-mail that has left.
  const { body } = await send({ locked, clientKey: randomUUID() });
  await ann.ask('POST', `/emails/holds/${body.held?.holdId}/send`);
  const second = /\/locked-emails\/[\w-]+/.exec(smtp.mails.at(-1)?.text ?? '')?.[0];
  // There are two tickets now, and the test counts on the newer one being first in the list.
  const other = await ticket();
  await ann.ask('POST', `/tickets/${other.id}/messages/${other.messages[0]?.id}/recall`, { text: null });
  // The state can be read without the password.
  const state = async () =>
    ((await (await server.fetch(`/api/v1${second}`)).json()) as { state: string }).state;
  expect(await state()).toBe('withdrawn');
});
