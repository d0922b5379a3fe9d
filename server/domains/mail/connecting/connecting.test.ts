/*
 * Drives the mailbox routes through a test server, with a local SMTP server and, where it can be
 * started, an IMAP server. The tests share these servers and the settings, but each makes its own
 * organization with `team`, so the lists of one do not show what another made. Those that sign in
 * to IMAP skip themselves when there is an obstacle; the others put mailboxes in place with
 * `makeMailbox` or add them with forwarded mail. What happens in the background is polled for.
 */
import { afterAll, beforeAll, expect, test } from 'vitest';
import { now } from '#server/core/clock.ts';
import { get, sql, write } from '#server/core/database.ts';
import { jobs } from '#server/core/jobs.ts';
import { settings } from '#server/core/settings.ts';
import { openTestServer } from '#server/core/testing.ts';
import { endMembership } from '#server/domains/people/public/end-membership.ts';
import { makeTicket } from '#server/domains/tickets/public/testing.ts';
import type { Mailbox } from '#shared/records/mailboxes.ts';
import type { TicketListItem } from '#shared/records/tickets.ts';
import { type MailServer, startMailServer, whyNoMailServer } from '../../../../tests/support/mail-server.ts';
import { forwardingMailbox, takeForwardedMail } from '../public/forwarded-mail.ts';
import { sendEmail } from '../public/send-email.ts';
import { MOST_EMAIL_BYTES, openSmtpServer } from '../public/smtp-testing.ts';
import { makeMailbox, rawMail } from '../public/testing.ts';
import { startReadingMail } from '../reading/imap-connections.ts';
import { beginMailbox } from './adding.ts';

const server = openTestServer();
settings.secretKey = 'a key for tests';
const obstacle = whyNoMailServer();
const smtp = await openSmtpServer();
/**
 * Stays unset when there is an obstacle, so a test must skip before it calls `wanted`, which reads
 * the port.
 */
let imap: MailServer;
/**
 * Does nothing until the first test starts the reading, so that `afterAll` can call it even when
 * that test was skipped. Once started, reading goes on through the later tests.
 */
let stopReading = () => {};
const stopJobs = jobs.start?.();

beforeAll(async () => {
  if (!obstacle) imap = await startMailServer();
});
afterAll(async () => {
  stopReading();
  stopJobs?.();
  await smtp.close();
  await imap?.remove();
});

/**
 * For what follows in the background: looked at every 50 ms, for 8 seconds at most.
 */
const soon = { timeout: 8000, interval: 50 };

/**
 * Ann is an owner, so what she adds works at once, while Ben's mailboxes wait for her approval.
 * Settings that are passed replace the default as a whole, so a test that sets a limit has to
 * repeat `staffMailboxes`.
 */
async function team(settings: object = { staffMailboxes: true }) {
  const organizationId = server.organization();
  const ann = server.join(organizationId, 'Ann', 'owner');
  const ben = server.join(organizationId, 'Ben');
  await ann.ask('PATCH', '/varno-settings', settings);
  const mailboxes = async (who = ann) => (await who.ask<{ data: Mailbox[] }>('GET', '/mailboxes')).body.data;
  return { organizationId, ann, ben, mailboxes };
}

/** A mailbox at the tests' mail servers. */
function wanted(address: string, password = 'secret', more: object = {}) {
  // The address is also the user name at both servers, which differ only in their port. `more` is
  // spread last, so it can replace any field, such as `access`.
  const login = { host: '127.0.0.1', secure: false, username: address, password };
  return {
    name: 'Mine',
    address,
    inbound: 'imap',
    imap: { ...login, port: imap.port },
    smtp: { ...login, port: smtp.port },
    access: 'chosen',
    membershipIds: [],
    ...more,
  };
}

// Follows one mailbox of Ben's from a refused login through waiting, approval and reading to his
// leaving. The steps build on each other, so their order matters.
test("a colleague's own mailbox: nothing is saved until it works, nothing comes in until it is approved, nobody else reads it", {
  timeout: 30_000,
}, async ({ skip }) => {
  skip(Boolean(obstacle), obstacle);
  const { ann, ben, mailboxes } = await team();
  const address = 'ben@work.example';
  const subjects = async (who: typeof ann) =>
    (await who.ask<{ data: TicketListItem[] }>('GET', '/tickets')).body.data.map(({ subject }) => subject);
  stopReading = startReadingMail();
  // Lies in the inbox before the mailbox is added, so it must not become a ticket later.
  imap.deliver(address, rawMail({ Subject: 'From before' }));

  // Both logins have the wrong password, but IMAP is tried first, so the error names `imap`.
  const refused = await ben.ask('POST', '/mailboxes', wanted(address, 'wrong'));
  expect([refused.status, refused.body]).toEqual([
    422,
    {
      error: {
        code: 'auth_failed',
        message: 'The mail server refused the user name or password.',
        details: [{ path: 'imap' }],
      },
    },
  ]);
  // The login failed before the write, so there is not even a mailbox that waits.
  expect(await mailboxes()).toEqual([]);

  const added = await ben.ask<{ id: string; status: string }>('POST', '/mailboxes', wanted(address));
  expect(added.body.status).toBe('pending_approval');
  // The answer was lost.
  expect((await ben.ask('POST', '/mailboxes', wanted(address))).body).toEqual(added.body);
  // Whoever changed their mind since is not told that it is so.
  expect((await ben.ask('POST', '/mailboxes', wanted(address, 'secret', { access: 'team' }))).status).toBe(
    409,
  );
  const path = `/mailboxes/${added.body.id}`;
  // Not even Ben can pause it while it waits, and he may not approve his own.
  expect((await ben.ask('PATCH', path, { paused: true })).status).toBe(409);
  expect((await ben.ask('POST', `${path}/approve`, {})).status).toBe(403);
  // Arrives after the reading places were kept but before the approval, so it is held back until
  // then and not lost.
  imap.deliver(address, rawMail({ Subject: 'While it waits' }));

  // Approving twice in the same way is answered as if it were the first time; approving with
  // another access is a conflict.
  expect((await ann.ask('POST', `${path}/approve`, {})).status).toBe(204);
  expect((await ann.ask('POST', `${path}/approve`, {})).status).toBe(204);
  // From a page on which it still waits.
  expect((await ann.ask('POST', `${path}/approve`, { access: 'team' })).status).toBe(409);
  // The whole list is compared, which also shows that 'From before' stayed out.
  await expect.poll(() => subjects(ben), soon).toEqual(['While it waits']);
  // Ann approved it and is an owner, yet she sees none of its tickets, as Ben chose nobody but
  // himself.
  expect(await subjects(ann)).toEqual([]);
  // The size limit is the one the SMTP server gave when the login was tried.
  expect(await mailboxes()).toMatchObject([
    {
      status: 'working',
      youSee: false,
      people: [ben.membershipId],
      approval: { state: 'approved' },
      maxEmailBytes: MOST_EMAIL_BYTES,
    },
  ]);

  // The count is 1 because 'While it waits' has become a ticket already.
  imap.deliver(address, rawMail({ Subject: 'Now' }));
  expect((await ann.ask('POST', `${path}/check`)).body).toEqual({ newTickets: 1 });

  // Ann names just herself below, but Ben stays: `seersOf` adds whoever requested the mailbox.
  // Both lists are sorted because the order of people does not matter.
  const both = [ann.membershipId, ben.membershipId];
  const access = { access: 'chosen', membershipIds: [ann.membershipId] };
  expect((await ann.ask('PUT', `${path}/access`, access)).status).toBe(204);
  expect((await mailboxes())[0]?.people?.toSorted()).toEqual(both.toSorted());

  // When the one who asked for it leaves, the mailbox is paused rather than removed, and it still
  // tells whose it was.
  endMembership(ben.membershipId);
  expect(await mailboxes()).toMatchObject([
    { status: 'paused', approval: { pausedForLeaver: true, requestedBy: { name: 'Ben' } } },
  ]);
});

test('a saved password goes to no other server', async ({ skip }) => {
  skip(Boolean(obstacle), obstacle);
  const { ann, mailboxes } = await team();
  await ann.ask('POST', '/mailboxes', wanted('office@work.example', 'secret', { access: 'team' }));
  const [mailbox] = await mailboxes();
  const path = `/mailboxes/${mailbox?.id}`;
  // Sends the server back as the list gave it, with some fields replaced and no password typed in.
  const change = async (smtp: object) => ann.ask('PATCH', path, { smtp: { ...mailbox?.smtp, ...smtp } });
  // Another host needs the password again, or the saved one would be sent there. Another user name
  // at the same host does not.
  expect(await change({ host: 'localhost' })).toMatchObject({
    status: 422,
    body: { error: { code: 'password_needed', details: [{ path: 'smtp.password' }] } },
  });
  expect((await change({ username: 'office' })).status).toBe(204);
  // The host is still the old one, so the refused change left no trace.
  expect((await mailboxes())[0]?.smtp).toMatchObject({ host: '127.0.0.1', username: 'office' });
  // Null takes the server away, which is different from leaving `smtp` out, and replies then take
  // another way.
  expect((await ann.ask('PATCH', path, { smtp: null })).status).toBe(204);
  expect((await mailboxes())[0]).toMatchObject({ smtp: null, replies: 'dev_outbox' });
});

// Ben may have one mailbox. The first counts while it still waits, so with 1 of 1 the second is
// refused.
test('only as many as they may, and only while staff may', async ({ skip }) => {
  skip(Boolean(obstacle), obstacle);
  const { ann, ben, mailboxes } = await team({ staffMailboxes: true, mailboxesPerPerson: 1 });
  const add = async (who: typeof ann, address: string) =>
    (await who.ask('POST', '/mailboxes', wanted(address))).status;
  expect(await add(ben, 'one@work.example')).toBe(200);
  expect(await add(ben, 'two@work.example')).toBe(409);
  // Ann has no such limit. She is refused because Ben's waiting mailbox holds the address, and it
  // is no repeat of hers, as somebody else added it.
  expect(await add(ann, 'one@work.example')).toBe(409);

  const [waiting] = await mailboxes();
  const path = `/mailboxes/${waiting?.id}`;
  // A reason made of spaces counts as none.
  expect((await ann.ask('POST', `${path}/decline`, { reason: ' ' })).status).toBe(422);
  expect((await ann.ask('POST', `${path}/decline`, { reason: 'It is private.' })).status).toBe(204);
  // The answer was lost.
  expect((await ann.ask('POST', `${path}/decline`, { reason: 'It is private.' })).status).toBe(204);
  // Another reason is no repeat of the first answer, so it is a conflict. Once declined, the
  // mailbox cannot be found for an approval either.
  expect((await ann.ask('POST', `${path}/decline`, { reason: 'Not now.' })).status).toBe(409);
  expect((await ann.ask('POST', `${path}/approve`, {})).status).toBe(404);
  expect(await mailboxes()).toEqual([]);
  // The saved login goes with the declined mailbox.
  expect(get(sql`select 1 from mailPasswords where mailboxId = ${waiting?.id ?? ''}`)).toBeUndefined();
  const news = await ben.ask<{ data: object[] }>('GET', '/notifications');
  expect(news.body.data).toMatchObject([
    { kind: 'mailbox_decided', mailbox: { decision: { approved: false, reason: 'It is private.' } } },
  ]);
  // This switch is looked at before the number of mailboxes, so the answer is 403 and not 409.
  await ann.ask('PATCH', '/varno-settings', { staffMailboxes: false });
  expect(await add(ben, 'three@work.example')).toBe(403);
});

test('whoever loses a mailbox loses its tickets at once, and has none of them any more', async () => {
  const { organizationId, ann, ben } = await team();
  // Without a list of people the whole team sees it, so Ben does too until the change below.
  const id = makeMailbox(organizationId);
  const ticket = makeTicket(organizationId, { mailboxId: id, assigneeId: ben.membershipId });
  // Opened before the access changes, so that the reset cannot be missed.
  const pages = await server.fetch('/api/v1/events', { headers: { authorization: `Bearer ${ben.token}` } });
  const change = (body: object) => ann.ask('PUT', `/mailboxes/${id}/access`, body);
  expect((await change({ access: 'chosen' })).status).toBe(422);
  expect((await change({ access: 'chosen', membershipIds: [ann.membershipId] })).status).toBe(204);
  let told = '';
  // The text is gathered because an event may arrive split over several pieces. The stream does
  // not end by itself, so the loop has to break.
  for await (const text of pages.body?.pipeThrough(new TextDecoderStream()) ?? []) {
    told += text;
    // All that Ben's pages show is read again.
    if (told.includes('event: reset')) break;
  }
  // Access is gone as soon as the change is answered, but the assignment may end a little later,
  // so that is polled.
  expect((await ben.ask('GET', `/tickets/${ticket}`)).status).toBe(404);
  const assignee = () =>
    get<{ assigneeId: string | null }>(sql`select assigneeId from tickets where id = ${ticket}`);
  await expect.poll(assignee, soon).toEqual({ assigneeId: null });
});

// Olga is an owner in her own organization, so she is refused for being from elsewhere and not for
// lack of rights.
test('nobody from another company can be chosen for a mailbox', async () => {
  const { organizationId, ann } = await team();
  const stranger = server.join(server.organization(), 'Olga', 'owner').membershipId;
  const path = `/mailboxes/${makeMailbox(organizationId)}`;
  const statuses = [
    await ann.ask('PUT', `${path}/access`, { access: 'chosen', membershipIds: [stranger] }),
    await ann.ask('PUT', `${path}/assignment`, { mode: 'one', membershipId: stranger }),
  ].map(({ status }) => status);
  expect(statuses).toEqual([422, 422]);
});

// Each row tells who saw the mailbox before, who adds it again and whether the old one goes on. In
// the last, Ben was not among those who saw it, so going on would show him Ann's tickets.
test.each<[string, { seenBy: 'team' | 'ann' | 'ben'; addedBy: 'ann' | 'ben' }, boolean]>([
  ['goes on where it was', { seenBy: 'team', addedBy: 'ann' }, true],
  ['goes on once it is approved', { seenBy: 'ben', addedBy: 'ben' }, true],
  ['begins anew for somebody who did not see its tickets', { seenBy: 'ann', addedBy: 'ben' }, false],
])('an address that is added again %s', async (_, { seenBy, addedBy }, isSame) => {
  const { organizationId, mailboxes, ...people } = await team();
  const address = 'info@work.example';
  const id = makeMailbox(organizationId, seenBy === 'team' ? undefined : [people[seenBy]], { address });
  // Needed, because `formerMailbox` passes over a removed mailbox that has no tickets.
  const ticket = makeTicket(organizationId, { mailboxId: id });
  expect((await people.ann.ask('DELETE', `/mailboxes/${id}`)).status).toBe(204);
  // Removing it a second time is answered like the first.
  expect((await people.ann.ask('DELETE', `/mailboxes/${id}`)).status).toBe(204);
  expect(await mailboxes()).toEqual([]);
  // The new forwarding address is made under this domain, which the pattern below looks for. It is
  // emptied again after the request, since the settings are shared.
  settings.channelMail.domain = 'in.test.example';
  const added = await people[addedBy].ask<{ id: string }>('POST', '/mailboxes', {
    name: 'Info',
    address,
    inbound: 'forwarding',
  });
  settings.channelMail.domain = '';
  const approve = async () =>
    (await people.ann.ask('POST', `/mailboxes/${added.body.id}/approve`, {})).status;
  // After the first approval the former mailbox may have taken the place of the added one, yet the
  // second still goes to the added id and must succeed. Ann's needs no approval.
  if (addedBy === 'ben') expect([await approve(), await approve()]).toEqual([204, 204]);
  // One mailbox is listed in all three cases: the row that was replaced, or the former one that
  // was not taken up, stays removed.
  expect(await mailboxes()).toMatchObject([
    { address, status: 'working', forwardTo: expect.stringMatching(/@in\.test\.example$/) },
  ]);
  expect((await mailboxes())[0]?.id === id).toBe(isSame);
  // The ticket belongs to the former mailbox, so Ben can open it just when that one goes on.
  expect((await people[addedBy].ask('GET', `/tickets/${ticket}`)).status).toBe(isSame ? 200 : 404);
});

test('what is passed on to a paused mailbox comes in once it goes on', async () => {
  const { organizationId, ann } = await team();
  const address = 'info@work.example';
  const forwardTo = 'mail-1@in.test.example';
  const id = makeMailbox(organizationId, undefined, { address, inbound: 'forwarding', forwardTo });
  // Looked up before the pause, as for an e-mail that is already on its way. `expect.fail` throws,
  // so the mailbox is defined from here on.
  const mailbox = forwardingMailbox(forwardTo) ?? expect.fail('It has that address.');
  const pause = async (paused: boolean) => (await ann.ask('PATCH', `/mailboxes/${id}`, { paused })).status;
  const subjects = async () =>
    (await ann.ask<{ data: TicketListItem[] }>('GET', '/tickets')).body.data.map(({ subject }) => subject);
  expect(await pause(true)).toBe(204);
  // The mailbox was paused while the e-mail was on its way.
  await takeForwardedMail(mailbox, rawMail({ Subject: 'No hot water' }));
  // The e-mail was taken but makes no ticket yet, and asking for a check does not get round the
  // pause.
  expect(await subjects()).toEqual([]);
  expect((await ann.ask('POST', `/mailboxes/${id}/check`)).status).toBe(409);
  expect(await pause(false)).toBe(204);
  await expect.poll(subjects, soon).toEqual(['No hot water']);
});

// Calls `beginMailbox` directly, so no route or approval takes part.
test('an address that goes on as the mailbox it was has what was set since, and else what it had', async () => {
  const { organizationId } = await team();
  const address = 'info@again.example';
  // Removed, with a ticket and once seen by the team, it meets all that `formerMailbox` asks for.
  const former = makeMailbox(organizationId, undefined, {
    address,
    signature: 'Old',
    assignment: '{"kind":"nobody"}',
    removedAt: now(),
  });
  makeTicket(organizationId, { mailboxId: former });
  const id = makeMailbox(organizationId, [], { address, signature: 'New' });
  // The answer is the former id, not the one passed in. It needs a write around it, as it changes
  // several tables.
  expect(write(() => beginMailbox(id, { access: 'team', membershipIds: [] }))).toBe(former);
  const kept = get(sql`select signature, assignment, removedAt from mailboxes where id = ${former}`);
  // The new signature wins because it was set. The new mailbox has no assignment, and
  // `takePlaceOf` drops what is null, so the old one stays.
  expect(kept).toEqual({ signature: 'New', assignment: '{"kind":"nobody"}', removedAt: null });
});

test('replies from a mailbox whose mail is forwarded go over the app’s own server, and their answers to the mailbox', async () => {
  const { organizationId, mailboxes } = await team();
  const address = 'info@work.example';
  const id = makeMailbox(organizationId, undefined, { address, inbound: 'forwarding' });
  const before = settings.appMail;
  // The app's own mail goes to the tests' SMTP server for a while, so that what is sent can be
  // looked at.
  settings.appMail = {
    address: 'varno@app.example',
    smtp: `127.0.0.1:${smtp.port}`,
    user: '',
    password: 'secret',
  };
  expect(await mailboxes()).toMatchObject([{ replies: 'varno', sendAs: 'varno@app.example' }]);
  const outcome = await sendEmail(id, {
    messageId: 'm1@work.example',
    references: [],
    from: { name: 'Ann', address },
    to: ['helen@mail.example'],
    cc: [],
    subject: 'Hello',
    text: 'Hello',
    html: '<p>Hello</p>',
    files: [],
  });
  // Put back before the outcome is checked, so that a failure below does not leave it changed.
  settings.appMail = before;
  expect(outcome).toEqual({ delivery: 'sent' });
  // The server is shared by the tests, so the mail just sent is the last one.
  const sent = smtp.mails.at(-1);
  // The app's address sends under Ann's name, and Reply-To leads the answers to the mailbox.
  expect([sent?.from?.text, sent?.replyTo?.text]).toEqual(['"Ann" <varno@app.example>', address]);
});
