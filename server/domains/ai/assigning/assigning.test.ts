/*
 * Runs the giving out of tickets through the server's own routes, from incoming mail or ready-made
 * tickets to the assignee and the reason in the history. Each test begins with team(), which makes
 * a fresh organization, and then looks at results through read(), which first lets all queued work
 * end. Some tests leave the answer to the plain rules of the task; others point the settings at a
 * local engine that is taught what to reply. The settings and that engine are shared by the whole
 * file, so the settings are put back before each test.
 */
import { afterAll, beforeEach, expect, test, vi } from 'vitest';
import { get, sql, update, write } from '#server/core/database.ts';
import { jobs } from '#server/core/jobs.ts';
import { settings } from '#server/core/settings.ts';
import { openTestServer, passTime } from '#server/core/testing.ts';
import { makeMailbox, rawMail, receive } from '#server/domains/mail/public/testing.ts';
import { allWorked, goOnWorking } from '#server/domains/qimo/public/work.ts';
import { makeTicket } from '#server/domains/tickets/public/testing.ts';
import { startAiEngine } from '#server/outside/ai-engine/ai-engine.ts';
import type { NotificationItem } from '#shared/records/notifications.ts';
import type { AssignOfferState, AssignPerson } from '#shared/records/qimo.ts';
import type { Ticket, TicketListItem } from '#shared/records/tickets.ts';
import { HOUR_MS } from '#shared/vocabulary/durations.ts';

const server = openTestServer();
const engine = await startAiEngine({ slowMs: 100 });
afterAll(engine.stop);
// goOnWorking is called at once, while the file loads; what it returns is run after the tests.
afterAll(goOnWorking());
beforeEach(() => {
  settings.ai.url = '';
  settings.ai.model = 'right';
  vi.spyOn(console, 'error').mockImplementation(() => {});
});

/**
 * Ann is the one owner, which is why tickets that fall to somebody in charge end up with her.
 * Tests that pass autoAssign: false can make tickets first and then see how those already waiting
 * are given out.
 */
async function team({ autoAssign = true } = {}) {
  const organizationId = server.organization();
  const ann = server.join(organizationId, 'Ann', 'owner');
  const ben = server.join(organizationId, 'Ben Marlow');
  const cleo = server.join(organizationId, 'Cleo');
  await ann.ask('PATCH', '/ketto-ai', { enabled: true });
  if (autoAssign) await ann.ask('PATCH', '/ketto-ai', { autoAssign });
  const mailboxId = makeMailbox(organizationId);
  const mail = async (subject: string, text: string, to = mailboxId) => {
    await receive(
      { id: to, organizationId, address: 'service@test.example' },
      rawMail({ Subject: subject }, text),
    );
    const { data } = (await ann.ask<{ data: TicketListItem[] }>('GET', '/tickets?view=all')).body;
    // Tickets are found again by their subject, so each subject should be used once within a test.
    return data.find((ticket) => ticket.subject === subject)?.id ?? '';
  };
  const read = async (id: string) => {
    await allWorked();
    const { assignee, events } = (await ann.ask<Ticket>('GET', `/tickets/${id}`)).body;
    // The latest assignment counts. One made by hand carries no reason, which leaves why
    // undefined.
    const given = events.findLast(({ kind }) => kind === 'assigned')?.detail;
    return { who: assignee?.name ?? null, why: given && 'why' in given ? given.why : undefined };
  };
  return { organizationId, ann, ben, cleo, mailboxId, mail, read };
}

test('a new ticket that nobody gets goes to the person it is for, and its history says why', async () => {
  const { ann, cleo, mailboxId, mail, read } = await team();
  await ann.ask('PUT', '/ketto-ai/assign/people', {
    membershipId: cleo.membershipId,
    handles: 'Payroll, wages',
  });
  expect(await read(await mail('A question', 'Hello, could Ben call me back?'))).toEqual({
    who: 'Ben Marlow',
    why: 'named',
  });
  const wages = await mail('Wages in May', 'There is something wrong with the payroll.');
  expect(await read(wages)).toEqual({ who: 'Cleo', why: 'their_work' });
  expect(await read(await mail('Wages in June', 'Once more.'))).toMatchObject({ who: 'Cleo' });
  // Neither a name nor anybody's work is in it, so earlier tickets decide: Cleo has been given two
  // by now, Ben one.
  expect(await read(await mail('Hi', 'Who can help?'))).toMatchObject({ who: 'Cleo', why: 'handled_before' });

  // The text below names Ben, yet with this assignment on the mailbox the ticket stays with
  // nobody.
  const assignment = JSON.stringify({ mode: 'none', people: [], person: null });
  write(() => update('mailboxes', { assignment }, sql`id = ${mailboxId}`));
  expect(await read(await mail('By hand', 'For Ben.'))).toMatchObject({ who: null });
});

test('whoever took it while the engine was thinking keeps it, and an owner gets what it cannot tell', async () => {
  const { organizationId, ann, ben, mail, read } = await team();
  settings.ai.url = engine.address;
  settings.ai.model = 'slow';
  engine.teach('assign', () => ({ ref: 'p2', why: 'named' }));
  const id = await mail('Mine', 'For Ben');
  // The slow model has not answered yet, so this comes between the question and its answer. The
  // engine's later choice of p2 must not replace Ann.
  await ben.ask('PATCH', `/tickets/${id}`, { assigneeMembershipId: ann.membershipId });
  expect(await read(id)).toEqual({ who: 'Ann', why: undefined });
  settings.ai.model = 'right';
  // No person was sent under this ref, so the choice comes to nothing and the ticket goes to the
  // least busy person in charge.
  engine.teach('assign', () => ({ ref: 'p999', why: 'named' }));
  expect(await read(await mail('Nonsense', 'For nobody'))).toEqual({ who: 'Ann', why: 'owner' });
  engine.teach('assign', () => ({ ref: 'p2', why: 'named' }));
  await ann.ask('PUT', '/ketto-ai/limit', { monthlyTokens: 1_000_000 });
  // Use equal to the limit leaves no room. The engine would say p2, but a new ticket then goes to
  // somebody in charge without its answer.
  write(() => update('engineUse', { tokens: 1_000_000 }, sql`organizationId = ${organizationId}`));
  expect(await read(await mail('Too much', 'For Ben'))).toEqual({ who: 'Ann', why: 'owner' });
});

test('saying yes gives out what waits, with one piece of news each, and leaves what somebody took off everyone', async () => {
  const { organizationId, ann, ben, cleo, mailboxId, read } = await team({ autoAssign: false });
  const ids = Array.from({ length: 9 }, (_, n) =>
    makeTicket(organizationId, { mailboxId, subject: `Call ${n}` }, { text: 'Is Ben there?' }),
  );
  // Given to Ben and taken off him again, this ticket no longer counts as waiting: 9 were made and
  // 8 are offered.
  const [left = ''] = ids;
  await ann.ask('PATCH', `/tickets/${left}`, { assigneeMembershipId: ben.membershipId });
  await ann.ask('PATCH', `/tickets/${left}`, { assigneeMembershipId: null });
  const offer = () => ann.ask<AssignOfferState>('GET', '/ketto-ai/assign/offer');
  expect((await offer()).body).toEqual({ show: true, waiting: 8 });
  const answered = await ann.ask<AssignOfferState>('POST', '/ketto-ai/assign/offer', { answer: 'yes' });
  expect(answered.body.show).toBe(false);
  // Tickets are given out four at a time, so the last one belongs to the second run; a third finds
  // nothing and ends the work.
  expect((await read(ids.at(-1) ?? '')).who).toBe('Ben Marlow');
  expect((await read(left)).who).toBe(null);
  expect((await offer()).body).toEqual({ show: false, waiting: 0 });
  const news = (await ben.ask<{ data: NotificationItem[] }>('GET', '/notifications')).body.data;
  // The older one is Ann's.
  const given = news.filter(({ kind }) => kind === 'assigned');
  // Ben hears once of all that Qimo gave him, although it came in two runs, because the list of
  // those already told is handed on from run to run.
  expect(given.map(({ actor, givenBy }) => actor?.name ?? givenBy)).toEqual(['halvo_qimo', 'Ann']);
  const people = (await ann.ask<{ people: AssignPerson[] }>('GET', '/ketto-ai/assign/people')).body.people;
  expect(people.map(({ name }) => name)).toEqual(['Ann', 'Ben Marlow', 'Cleo']);
  expect((await cleo.ask('GET', '/ketto-ai/assign/people')).status).toBe(403);
});

test('tickets that are given out together tell nothing about other mailboxes when few see theirs', async () => {
  const { organizationId, ann, cleo, mailboxId, read } = await team({ autoAssign: false });
  const ofFew = makeMailbox(organizationId, [ann, cleo]);
  // The one earlier ticket that could point to Cleo lies in the mailbox of few.
  makeTicket(organizationId, { mailboxId: ofFew, subject: 'Pay rise', assigneeId: cleo.membershipId });
  const [theirs = '', everybodys = ''] = [ofFew, mailboxId].map((to) =>
    makeTicket(organizationId, { mailboxId: to, subject: 'Pay rise' }, { text: 'Once more.' }),
  );
  await ann.ask('PATCH', '/ketto-ai', { autoAssign: true });
  expect(await read(theirs)).toEqual({ who: 'Cleo', why: 'handled_before' });
  // Same subject and text, and given out in the same run, but the hint from the other mailbox must
  // not show here: without it nobody fits, and the owner gets the ticket.
  expect(await read(everybodys)).toEqual({ who: 'Ann', why: 'owner' });
});

test('switching off ends what waits for the engine', async () => {
  const { organizationId, ann, mail, read } = await team();
  settings.ai.url = engine.address;
  settings.ai.model = 'slow';
  const id = await mail('Too late', 'For Ben');
  await ann.ask('PATCH', '/ketto-ai', { enabled: false });
  // Checked before any work is awaited: switching off has to remove the queued work itself, not
  // just ignore its result.
  expect(get(sql`select 1 from engineWork where organizationId = ${organizationId}`)).toBeUndefined();
  expect((await read(id)).who).toBe(null);
});

test('what waits while the month’s limit is reached is given out once there is room again', async () => {
  const { organizationId, ann, mailboxId, read } = await team({ autoAssign: false });
  settings.ai.url = engine.address;
  engine.teach('assign', () => ({ ref: 'p2', why: 'named' }));
  const id = makeTicket(organizationId, { mailboxId, subject: 'A call' }, { text: 'Is Ben there?' });
  const limit = (monthlyTokens: number) =>
    write(() => update('qimoSwitches', { monthlyTokens }, sql`organizationId = ${organizationId}`));
  // Set before autoAssign goes on, so the very first run already finds no room.
  limit(0);
  await ann.ask('PATCH', '/ketto-ai', { autoAssign: true });
  // Unlike a new ticket, one from the waiting pile does not fall to the owner when the engine may
  // do no more; it is tried again a day later.
  expect((await read(id)).who).toBe(null);
  limit(1_000_000);
  const stop = jobs.start?.();
  // One hour more than the day after which the next try is due. The jobs must be running and the
  // limit raised by then.
  passTime(25 * HOUR_MS);
  await expect.poll(async () => (await read(id)).who).toBe('Ben Marlow');
  stop?.();
});
