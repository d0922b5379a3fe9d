/*
 * Runs the server with both links to Halvo Time: the one that shows who is on the clock, and the
 * one that carries time off. For the first, connect plays the browser through the other side's
 * page, and people reads what colleagues then see. For the second, linked makes a code and speaks
 * with it as Halvo Time would, while a small HTTP server collects the decisions sent back. The
 * tests share one server, one clock that just moves forward and the list of deliveries, so they
 * have to run in order.
 */
import { randomUUID } from 'node:crypto';
import { createServer, type IncomingMessage } from 'node:http';
import type { AddressInfo } from 'node:net';
import { afterAll, beforeAll, expect, test } from 'vitest';
import { moveClock } from '#server/core/clock.ts';
import { run, sql, write } from '#server/core/database.ts';
import { outgoing } from '#server/core/outgoing.ts';
import { settings } from '#server/core/settings.ts';
import { isSigned } from '#server/core/signed.ts';
import { openTestServer } from '#server/core/testing.ts';
import type { ApprovalDetails } from '#shared/records/approvals.ts';
import type { MessagePage } from '#shared/records/chat.ts';
import type { TimeClockPeople, TimeOffLink, TimeSuiteLink } from '#shared/records/time-tracker.ts';
import type { LeaveAnswer, LeaveDecided } from '#shared/rules/time-tracker.ts';
import type { TimeStatus } from '#shared/vocabulary/time-tracker.ts';
import { readPresence } from './presence.ts';

/**
 * One server serves the whole run; tests stay apart because team makes a new organization for each
 * of them.
 */
const server = openTestServer();
settings.secretKey = 'a key for tests';

/** Olga owns the company; Ann asks for time off, Ben and Cleo answer. */
function team() {
  const organizationId = server.organization('Tea house');
  const join = (name: string, role?: 'owner' | 'guest') => server.join(organizationId, name, role);
  return {
    organizationId,
    olga: join('Olga', 'owner'),
    ann: join('Ann'),
    ben: join('Ben'),
    cleo: join('Cleo'),
  };
}
type Person = ReturnType<typeof team>['ann'];

/**
 * Built from the user's id, so the Ann of one team and the Ann of another have different
 * addresses.
 */
const emailOf = ({ userId }: Person) => `${userId}@test.example`;

/** What somebody does on Halvo Time's page; answers where its answer leads the browser of `back`. */
async function connect(person: Person, { decision = 'allow', back = person, late = false } = {}) {
  const { body } = await person.ask<{ url: string }>('POST', '/time-suite/start');
  const page = new URL(body.url);
  const form = { visit: page.searchParams.toString(), organization: person.organizationId, decision };
  const answer = await server.fetch(page.pathname, { method: 'POST', body: new URLSearchParams(form) });
  const { pathname, search } = new URL(answer.headers.get('location') ?? '');
  // Eleven minutes pass between the answer on the page and the return, which is too long for the
  // visit to count.
  if (late) moveClock(11 * 60_000);
  const cookie = `varno_session=${back.token}`;
  return (await server.fetch(pathname + search, { headers: { cookie } })).headers.get('location');
}

const people = async ({ ask }: Person) => (await ask<TimeClockPeople>('GET', '/time-suite/people')).body;

const clock = ({ organizationId, userId }: Person, status: TimeStatus) =>
  server.fetch(`/halvo-time/${organizationId}/clock`, {
    method: 'POST',
    body: new URLSearchParams({ [status]: `${userId}@test.example` }),
  });

test('colleagues see who is on the clock, as long as Halvo Time tells it', async () => {
  const { organizationId, olga, ann } = team();
  // Ann is on the clock before there is a connection, so the next line shows that nothing of it is
  // told until an Owner connects.
  await clock(ann, 'on_clock');
  expect(await people(ann)).toEqual({ connected: false, people: [], me: null, clockUrl: null });
  expect(await connect(olga)).toBe('/app/integrations?halvo_time=connected');
  const known = await people(ann);
  expect(known).toMatchObject({ connected: true, me: { status: 'on_clock' } });
  expect(known.people).toContainEqual({
    membershipId: ann.membershipId,
    status: 'on_clock',
    since: expect.any(String),
  });
  expect(known.clockUrl).toContain(`/halvo-time/${organizationId}/clock`);

  // One second more than five minutes: what was read last is now too old to show, though the
  // connection itself still stands.
  moveClock(5 * 60_000 + 1000);
  expect(await people(olga)).toMatchObject({ connected: true, people: [], me: null });
  await readPresence(organizationId);
  // The whole team of four is listed, also the three who did not clock on.
  expect((await people(olga)).people).toHaveLength(4);

  // Halvo Time ends it.
  write(() => run(sql`delete from standInTimeLinks where organizationId = ${organizationId}`));
  // The connection was removed on the other side alone; this side finds out when it next reads.
  await readPresence(organizationId);
  expect((await people(olga)).connected).toBe(false);
  // An ended connection is still remembered: the Owner sees whose it was and that it ended.
  expect((await olga.ask<TimeSuiteLink>('GET', '/time-suite')).body).toMatchObject({
    connected: false,
    vavadoName: 'Tea house',
    endedAt: expect.any(String),
  });
});

test('whoever comes back from Halvo Time without a connection learns why', async () => {
  const { olga, ann } = team();
  const error = (code: string) => `/app/integrations?halvo_time_error=${code}`;
  expect(await connect(olga, { decision: 'refuse' })).toBe(error('denied'));
  // Olga began the visit and Ann's browser brings it back, so it is turned down as expired.
  expect(await connect(olga, { back: ann })).toBe(error('expired'));
  expect(await connect(olga, { late: true })).toBe(error('expired'));
  expect(await connect(olga, { back: { ...olga, token: 'none' } })).toBe(error('signed_out'));
  // None of the four attempts above left a connection behind.
  expect((await people(ann)).connected).toBe(false);
});

/**
 * Shared by the tests below, so whoever causes deliveries has to empty it again: a later test
 * expects it to be empty.
 */
const told: { request: IncomingMessage; body: string }[] = [];
/** The first answer of each test gets lost. */
let fails = 0;
const events = createServer((request, response) => {
  let body = '';
  request.on('data', (part: Buffer) => {
    body += part.toString();
  });
  request.on('end', () => {
    told.push({ request, body });
    // With fails at 1 the first delivery gets 503 and the second 204. The count then goes below
    // zero, where the answer stays 204.
    response.writeHead(fails-- > 0 ? 503 : 204).end();
  });
});
let eventsUrl = '';
beforeAll(async () => {
  const { promise, resolve } = Promise.withResolvers<void>();
  // Port 0 lets the system pick a free one, so eventsUrl can be put together only once the server
  // listens.
  events.listen(0, '127.0.0.1', resolve);
  await promise;
  eventsUrl = `http://127.0.0.1:${(events.address() as AddressInfo).port}/hooks/x`;
  // Vitest waits for this, and if it comes to a function, calls that after the last test of the
  // file.
  return outgoing.start?.();
});
afterAll(() => void events.close());

async function linked() {
  const people = team();
  const { code } = (await people.olga.ask<{ code: string }>('POST', '/time-link', { eventsUrl })).body;
  // Speaks as the other side does, with the code as bearer token; a test passes its own bearer to
  // try a wrong one.
  const fromTime = async <Body>(path: string, body: object, bearer = code) => {
    const headers = { authorization: `Bearer ${bearer}` };
    const request = { method: 'POST', headers, body: JSON.stringify(body) };
    const answer = await server.fetch(`/api/time/v1${path}`, request);
    return { status: answer.status, body: (await answer.json()) as Body };
  };
  const asked = {
    requestId: randomUUID(),
    requester: { email: emailOf(people.ann).toUpperCase() },
    approvers: [{ email: emailOf(people.ben) }, { email: 'nobody@elsewhere.example' }],
    rule: 'any',
    title: 'Summer',
    dates: { from: '2027-07-01', to: '2027-07-09' },
  };
  return { ...people, code, fromTime, asked };
}

test('time off is asked for among those whom it concerns, and its answer arrives in Halvo Time', async () => {
  const { ann, ben, cleo, olga, code, fromTime, asked } = await linked();
  const { body: here } = await fromTime<LeaveAnswer>('/leave', asked);
  expect(here).toMatchObject({ version: 1, state: 'waiting', unmatchedApprovers: 1 });
  // The repeat gets the same answer, and the single message further down shows that it made no
  // second request.
  expect((await fromTime<LeaveAnswer>('/leave', asked)).body).toEqual(here);
  const path = `/chat/conversations/${here.conversationId}/messages`;
  const { messages } = (await ben.ask<MessagePage>('GET', path)).body;
  expect(messages).toHaveLength(1);
  expect(messages[0]).toMatchObject({ text: 'Summer', author: { membershipId: ann.membershipId } });
  expect((await cleo.ask('GET', path)).status).toBe(404);
  // Being the Owner does not open the conversation: Olga was not named as an approver, and gets
  // the same 404 as Cleo.
  expect((await olga.ask('GET', path)).status).toBe(404);

  fails = 1;
  const answer = { version: 1, action: 'approve' };
  expect((await ben.ask('POST', `/chat/messages/${here.approvalId}/approval/decide`, answer)).status).toBe(
    200,
  );
  await expect.poll(() => told.length).toBe(1);
  // Makes the second attempt due at once, so the test need not wait out the pause after the 503.
  moveClock(61_000);
  await expect.poll(() => told.length).toBe(2);
  // Takes both deliveries and empties the list for the tests that follow.
  const [first, again] = told.splice(0);
  expect(JSON.parse(again?.body ?? '') as LeaveDecided).toEqual({
    version: 1,
    approvalId: here.approvalId,
    type: 'leave',
    state: 'approved',
    dates: asked.dates,
    decidedBy: { email: emailOf(ben) },
    reason: null,
    source: 'halvo_time',
    sourceRef: asked.requestId,
  });
  // The same delivery, signed anew.
  const { headers = {} } = again?.request ?? {};
  const id = String(headers['x-halvo-delivery']);
  expect(first?.request.headers['x-halvo-delivery']).toBe(id);
  // isSigned gets just the signature header, and as its secret the half of the code after the dot.
  const signed = { headers: new Headers({ 'x-halvo-signature': String(headers['x-halvo-signature']) }) };
  expect(isSigned(code.split('.')[1] ?? '', signed, again?.body ?? '')).toBe(true);
});

test('what Halvo Time decides stands in chat, and is not told back', async () => {
  const { ann, ben, fromTime, asked } = await linked();
  const { approvalId } = (await fromTime<LeaveAnswer>('/leave', asked)).body;
  const decide = (decision: string) =>
    fromTime<LeaveAnswer>(`/leave/${asked.requestId}/decision`, {
      decision,
      by: { email: emailOf(ben) },
      reason: 'Too many are away.',
    });
  expect((await decide('declined')).body.state).toBe('declined');
  // Saying the same again changes nothing and is no error, so a lost answer can be asked for once
  // more. The opposite decision is a conflict.
  expect((await decide('declined')).body.state).toBe('declined');
  expect((await decide('approved')).status).toBe(409);
  const { body } = await ann.ask<ApprovalDetails>('GET', `/approvals/${approvalId}`);
  expect(body).toMatchObject({
    state: 'declined',
    approvers: [{ answer: 'declined', reason: 'Too many are away.' }],
  });
  expect(body.events.at(-1)).toMatchObject({ kind: 'declined', actor: { name: 'Ben' } });
  // The request was marked as decided there before the approval ended, so tellOfDecision stopped
  // early.
  expect(told).toEqual([]);
});

test('only a code of this connection asks for anything', async () => {
  const { olga, code, fromTime, asked } = await linked();
  // A real user of the same server, but in another organization: a code reaches no further than
  // its own team.
  const { ann: stranger } = team();
  const named = await server.fetch('/api/time/v1/organization', {
    headers: { authorization: `Bearer ${code}` },
  });
  expect(await named.json()).toEqual({ version: 1, organization: { name: 'Tea house' } });
  expect((await fromTime('/leave', asked, 'guessed.code')).status).toBe(401);
  expect((await fromTime('/leave', { ...asked, requester: { email: emailOf(stranger) } })).status).toBe(422);
  // The requester is the sole approver, and once she is taken out nobody is left to ask.
  expect((await fromTime('/leave', { ...asked, approvers: [asked.requester] })).status).toBe(422);
  expect((await olga.ask<TimeOffLink>('GET', '/time-link')).body.eventsHost).toMatch(/^127\.0\.0\.1:/);
  await olga.ask('DELETE', '/time-link');
  // The very request that was well formed before is now refused, because the link went with the
  // DELETE.
  expect((await fromTime('/leave', asked)).status).toBe(401);

  // Nobody makes the server reach into its own network.
  const host = settings.host;
  // The test's own events address is on this machine and was accepted, so the host is changed to
  // bring the stricter rule into force.
  settings.host = '0.0.0.0';
  // URLs allow an IPv4 address to be written as one plain number, so a check for the dotted form
  // alone would let this pass.
  const typed = await olga.ask('POST', '/time-link', { eventsUrl: 'http://2130706433/' });
  // Put back before the expectation, so that a failure there does not leave the setting changed.
  settings.host = host;
  expect(typed.status).toBe(422);
});
