/*
 * Runs the calendar routes from end to end: a person asks to connect, decides on the provider's
 * page, comes back with the answer, and then makes and reads events over HTTP. The helpers below
 * are the steps of that path, and `connect` joins them. One server, with its database and outbox,
 * serves all the tests, so each test makes its own team and connects accounts that no other test
 * uses. What the provider holds is looked at directly, in `standInEvents` and in `grants`.
 */
import { readdirSync, readFileSync } from 'node:fs';
import { join } from 'node:path';
import { expect, test } from 'vitest';
import { all, run, sql, write } from '#server/core/database.ts';
import { daysAfter, todayIn } from '#server/core/days.ts';
import { settings } from '#server/core/settings.ts';
import { openTestServer } from '#server/core/testing.ts';
import { type Asking, makeConversation } from '#server/domains/chat/public/testing.ts';
import { endMembership } from '#server/domains/people/public/end-membership.ts';
import { grants, withdraw } from '#server/outside/mail-providers/grants.ts';
import type { CalendarEvent, CalendarStatus } from '#shared/records/calendars.ts';
import type { MessagePage } from '#shared/records/chat.ts';
import { DAY_MS } from '#shared/vocabulary/durations.ts';
import { ownEvents } from './sibbo/own-events.ts';

const server = openTestServer();
settings.secretKey = 'a key for tests';

/**
 * A new organization for each call, so that nothing connected or posted in one test is seen in
 * another. `place` has both people in it: what Ann shares there can be read as Ben.
 */
function team() {
  const organizationId = server.organization();
  const [ann, ben] = [server.join(organizationId, 'Ann'), server.join(organizationId, 'Ben')];
  return { ann, ben, place: makeConversation([ann, ben], { private: true }) };
}
type Person = ReturnType<typeof team>['ann'];

/**
 * Undefined if the list had no Google, which is why some callers write `?.`.
 */
const google = async ({ ask }: Asking) =>
  (await ask<CalendarStatus>('GET', '/calendar')).body.providers.find(
    ({ provider }) => provider === 'google',
  );

/** What somebody does on Google's page; answers where its answer is to go. */
async function decide({ ask }: Asking, account: string, decision: string, more: object = {}, scope?: string) {
  const { body } = await ask<{ url: string }>('POST', '/calendar/connect', more);
  const page = new URL(body.url);
  // Set only by the test in which less is allowed than was asked for.
  if (scope !== undefined) page.searchParams.set('scope', scope);
  // The whole query of the page goes back as `visit`, so the decision is tied to the visit that
  // began it.
  const form = new URLSearchParams({ visit: page.searchParams.toString(), account, decision });
  const answer = await server.fetch(page.pathname, { method: 'POST', body: form });
  // The redirect is read and not followed: each test chooses whose session it comes back with, if
  // any.
  return new URL(answer.headers.get('location') ?? '', 'http://localhost');
}

/**
 * The way back is opened by a browser, so the person is known by the cookie alone. A token that
 * nobody has stands for being signed out.
 */
const comeBack = async ({ token }: Pick<Person, 'token'>, back: URL) =>
  (
    await server.fetch(back.pathname + back.search, { headers: { cookie: `varno_session=${token}` } })
  ).headers.get('location');

async function connect(person: Person, account: string, more: object = {}) {
  return comeBack(person, await decide(person, account, 'allow', more));
}

/**
 * The default zone is the one that `visit` uses, and its event two days ahead lies within the
 * week.
 */
const events = async ({ ask }: Asking, query = 'range=week&tz=America/Panama') =>
  (await ask<{ data: CalendarEvent[] }>('GET', `/calendar/events?${query}`)).body.data;

/**
 * The date is that of UTC. At 20:00 on the 1st in Panama it is already 01:00 on the 2nd there, so
 * `inDays(2)` gives the 4th.
 */
const inDays = (days: number) => new Date(Date.now() + days * DAY_MS).toISOString().slice(0, 10);
/**
 * Each call has a new `clientKey` and so is a new event; to repeat an event, a test sends the same
 * object again. `more` comes last and can replace any field.
 */
const visit = (more: object = {}) => ({
  title: 'Site visit',
  start: `${inDays(2)}T14:00:00-05:00`,
  end: `${inDays(2)}T15:00:00-05:00`,
  timeZone: 'America/Panama',
  clientKey: crypto.randomUUID().replaceAll('-', ''),
  ...more,
});

/** Of the one who is invited to the one event there. */
const answerInvitation = (account: string, answer: string) =>
  write(() =>
    run(
      sql`update standInEvents set event = json_set(event, '$.attendees[0].responseStatus', ${answer})
          where account = ${account}`,
    ),
  );
/**
 * One entry for each event of the account, null where the invited person has not answered. The
 * length therefore also tells how many events there are.
 */
const answersTo = (account: string) =>
  all<{ answer: string | null }>(
    sql`select event ->> '$.attendees[0].responseStatus' as answer from standInEvents where account = ${account}`,
  ).map(({ answer }) => answer);

test('a calendar is its person’s own, and what comes back belongs to who began', async () => {
  const { ann, ben } = team();
  expect(await connect(ann, 'ann@cal.example', { back: 'sibbo-memory' })).toBe(
    '/app/sibbo-memory?calendar=connected',
  );
  expect(await connect(ann, 'ann@cal.example')).toBe('/app/integrations?calendar=connected');
  expect(await google(ann)).toMatchObject({ connected: true, email: 'ann@cal.example', problem: null });
  expect(await google(ben)).toMatchObject({ available: true, connected: false, email: null });
  expect((await ben.ask('GET', '/calendar/events')).status).toBe(409);

  // The redirect holds a path without a host, so `URL` needs a base to read it.
  const error = async (person: Pick<Person, 'token'>, back: URL) =>
    new URL((await comeBack(person, back)) ?? '', 'http://localhost').searchParams.get('calendar_error');
  expect(await error(ben, await decide(ben, 'ben@cal.example', 'refuse'))).toBe('denied');
  // Ben began and Ann's session comes back: without this check, Ben's account would become Ann's
  // calendar.
  expect(await error(ann, await decide(ben, 'ben@cal.example', 'allow'))).toBe('wrong_person');
  expect(await error({ token: 'none' }, await decide(ben, 'ben@cal.example', 'allow'))).toBe('signed_out');
  // Consent was given, but without the scope for events, so no calendar is kept.
  expect(await error(ben, await decide(ben, 'ben@cal.example', 'allow', {}, 'openid email'))).toBe(
    'no_calendar',
  );
});

test('Outlook stands beside Google: its events are read, and its failures are its own', async () => {
  const { ann } = team();
  const outlook = { provider: 'microsoft' };
  const refused = await comeBack(ann, await decide(ann, 'ann@both.example', 'refuse', outlook));
  expect(refused).toBe('/app/integrations?calendar_error=denied&calendar_provider=microsoft');

  await connect(ann, 'ann@both.example');
  await connect(ann, 'ann@both.example', outlook);
  await ann.ask('POST', '/calendar/events', visit());
  const day = inDays(3);
  await ann.ask('POST', '/calendar/events', visit({ start: day, end: day, allDay: true }));
  // Asked directly and not over HTTP, because `missing` names the providers that could not be
  // read.
  const read = () => ownEvents(ann, Date.now(), Date.now() + 7 * DAY_MS);
  const { events, missing } = await read();
  const ofOutlook = events.filter(({ provider }) => provider === 'microsoft');
  // 14:00 at -05:00 is 19:00 in UTC. The whole day keeps its bare date, with the end as the last
  // day and not the one after.
  expect(ofOutlook).toMatchObject([
    { title: 'Site visit', start: `${inDays(2)}T19:00:00.000Z`, allDay: false },
    { title: 'Site visit', start: day, end: day, allDay: true },
  ]);
  // Two events, each read once from either provider, make four.
  expect([events.length, missing]).toEqual([4, []]);

  withdraw('ann@both.example');
  // A provider that fails is named and the read does not throw. Sorted, so that the order of the
  // answers does not matter.
  expect((await read()).missing.toSorted()).toEqual(['google', 'microsoft']);
  const { providers } = (await ann.ask<CalendarStatus>('GET', '/calendar')).body;
  // Only the first word is compared: each problem has to name its own provider.
  expect(providers.map(({ problem }) => problem?.split(' ')[0])).toEqual(['Google', 'Microsoft']);
});

test('the desktop app takes the answer of the system’s browser along, where nobody is signed in', async () => {
  const { ann } = team();
  const back = await decide(ann, 'desk@cal.example', 'allow', { client: 'desktop' });
  // No session is needed here, as the return route passes the answer of a desktop visit on without
  // using it up.
  const page = new URL((await comeBack({ token: 'none' }, back)) ?? '', 'http://localhost');
  expect(page.pathname).toBe('/app/desktop-mail-connect');
  // `calendar` is the mark that the return route added for the app; the rest is the provider's
  // answer, which finishing takes.
  const { calendar: _, ...answer } = Object.fromEntries(page.searchParams);
  expect((await ann.ask('POST', '/calendar/finish', answer)).body).toEqual({ connected: 'google' });
  // An answer can be used once. The second attempt finds its visit gone.
  expect((await ann.ask('POST', '/calendar/finish', answer)).body).toEqual({ connectError: 'expired' });
});

test('an event sent twice is one, invites once, and the conversation shows it', async () => {
  const { ann, ben, place } = team();
  await connect(ann, 'events@cal.example');
  const sent = visit({ shareIn: place, invite: [ben.membershipId], meet: true });
  const make = () => ann.ask<{ event: CalendarEvent }>('POST', '/calendar/events', sent);
  const { body } = await make();
  expect(body.event.meet).toMatch(/^https:/);
  // Same key, same event: the second request gets the id of the first and makes nothing.
  expect((await make()).body.event.id).toBe(body.event.id);
  expect(await events(ann)).toMatchObject([{ title: 'Site visit', allDay: false }]);
  const { messages } = (await ben.ask<MessagePage>('GET', `/chat/conversations/${place}/messages`)).body;
  // A single message, although the event was sent twice. `\s` accepts whatever kind of space
  // stands around the dash.
  expect(messages.map(({ text }) => text)).toEqual([
    expect.stringMatching(/^📅 Site visit\n.*2:00\s–\s3:00.*E[SD]T\nhttps:/),
  ]);
  const outbox = join(settings.data, 'outbox');
  const mails = readdirSync(outbox).map((name) => readFileSync(join(outbox, name), 'utf8'));
  // The outbox is shared by the whole file. No test before this one invites anybody, so the one
  // mail is from here; an earlier test with an invitation to a "Site visit" would change the
  // count.
  expect(mails.filter((mail) => mail.includes('Invitation: Site visit'))).toHaveLength(1);
});

test('an event that was changed after a lost answer is the changed one, and those invited hear of it', async () => {
  const { ann, ben, place } = team();
  await connect(ann, 'changed@cal.example');
  const first = visit({ shareIn: place, invite: [ben.membershipId] });
  const { clientKey, ...again } = visit({ title: 'Site tour', shareIn: place, invite: [ben.membershipId] });
  // `insteadOf` names the keys of earlier attempts, so that this event takes their place and does
  // not stand beside them.
  const changed = { ...again, clientKey, insteadOf: [first.clientKey] };
  // The first one is still being made.
  await Promise.all([first, changed].map((event) => ann.ask('POST', '/calendar/events', event)));
  answerInvitation('changed@cal.example', 'accepted');
  // Sent again at the same time of day, the event keeps the answer that was given to it.
  await ann.ask('POST', '/calendar/events', changed);
  expect(await events(ann)).toMatchObject([{ title: 'Site tour' }]);
  expect(answersTo('changed@cal.example')).toEqual(['accepted']);
  const { messages } = (await ben.ask<MessagePage>('GET', `/chat/conversations/${place}/messages`)).body;
  // The message about the first title may have been posted and then deleted, so deleted ones are
  // left out before the titles are compared.
  expect(messages.flatMap(({ text, deleted }) => (deleted ? [] : text.split('\n')[0]))).toEqual([
    '📅 Site tour',
  ]);

  // Only the key and the end of this visit are used: the event now lasts until 16:00 and no longer
  // until 15:00.
  const { clientKey: key, end } = visit({ end: `${inDays(2)}T16:00:00-05:00` });
  const insteadOf = [...changed.insteadOf, clientKey];
  await ann.ask('POST', '/calendar/events', { ...changed, clientKey: key, insteadOf, end });
  // The end has moved, so the earlier "accepted" no longer counts and the person is asked anew.
  expect(answersTo('changed@cal.example')).toEqual([null]);
});

test('nothing is made that could not be posted, or that ends before it begins', async () => {
  const { ann, ben } = team();
  await connect(ann, 'checks@cal.example');
  const refused = async (more: object) => (await ann.ask('POST', '/calendar/events', visit(more))).status;
  // Ann is not in this conversation and gets the answer for one that does not exist. In the
  // archived one below she is a member, so she is told that it is forbidden.
  expect(await refused({ shareIn: makeConversation([ben], { private: true }) })).toBe(404);
  expect(await refused({ shareIn: makeConversation([ann], { archived: true }) })).toBe(403);
  expect(await refused({ end: `${inDays(2)}T13:00:00-05:00` })).toBe(422);
  expect(await refused({ timeZone: 'Moon/Sea' })).toBe(422);
  // All four were refused before anything reached the calendar.
  expect(await events(ann)).toEqual([]);
});

test('a whole day stays that day', async () => {
  const { ann } = team();
  await connect(ann, 'days@cal.example');
  const day = inDays(3);
  await ann.ask('POST', '/calendar/events', visit({ start: day, end: day, allDay: true }));
  expect(await events(ann)).toMatchObject([{ start: day, end: day, allDay: true }]);
  // Three days ahead is not today in any time zone, so it does not matter that none is given.
  expect(await events(ann, 'range=today')).toEqual([]);
});

// Zones on both sides of UTC, one of them with a half hour, where the moments of a day lie
// furthest from those of a UTC day.
test.each(['Pacific/Apia', 'Asia/Kolkata', 'America/Los_Angeles'])(
  'whole days of yesterday and tomorrow are not today in %s',
  async (zone) => {
    const { ann } = team();
    await connect(ann, `${zone.toLowerCase().replace('/', '.')}@cal.example`);
    // Today by the clocks of the zone, which may be another date than in UTC.
    const today = todayIn(zone);
    for (const day of [-1, 0, 1].map((days) => daysAfter(today, days))) {
      await ann.ask('POST', '/calendar/events', visit({ title: day, start: day, end: day, allDay: true }));
    }
    const titles = async (range: string) =>
      (await events(ann, `range=${range}&tz=${zone}`)).map(({ title }) => title);
    // Each title is its own date. If today is the 5th, the ranges give the 5th and the 6th, and
    // the event of the 4th is in neither.
    expect([await titles('today'), await titles('tomorrow')]).toEqual([[today], [daysAfter(today, 1)]]);
  },
);

test('a consent that was taken back is told, and disconnecting takes it back', async () => {
  const { ann } = team();
  await connect(ann, 'over@cal.example');
  withdraw('over@cal.example');
  // This request has to come first: it is the failed read that notes the problem which the status
  // then shows.
  expect((await ann.ask('GET', '/calendar/events')).status).toBe(409);
  expect((await google(ann))?.problem).toMatch(/Connect it again/);
  await connect(ann, 'over@cal.example');
  // Connecting again clears the problem on the same calendar.
  expect((await google(ann))?.problem).toBeNull();
  await ann.ask('DELETE', '/calendar?provider=google');
  expect((await google(ann))?.connected).toBe(false);
  const isLeft = () => grants('google').some(({ account }) => account === 'over@cal.example');
  // Polled, as the consent may be given back at the provider only after the request has been
  // answered.
  await expect.poll(isLeft).toBe(false);

  await connect(ann, 'over@cal.example');
  // Leaving the team has to give the consent back just as disconnecting does.
  endMembership(ann.membershipId);
  await expect.poll(isLeft).toBe(false);
});
