/*
 * Plays a desktop app that signs a person in by way of the browser, against a test server. The app
 * makes a start address, a browser walks from there through the account service to the hand-over
 * page, and the app exchanges the code it finds there for an access token. The order is fixed,
 * since a code comes out of that walk and is good for one exchange within a limited time. Later
 * tests begin with a browser that is signed in already, or look at what a session's token, live
 * events and push devices do afterwards. Time passes by moving the server's clock.
 */
import { createHash, randomBytes } from 'node:crypto';
import { expect, test } from 'vitest';
import { moveClock } from '#server/core/clock.ts';
import { all, run, sql, write } from '#server/core/database.ts';
import { openTestServer } from '#server/core/testing.ts';
import type { Me } from '#shared/records/me.ts';
import { HOUR_MS } from '#shared/vocabulary/durations.ts';
import { openBrowser, passAccount } from './public/testing.ts';

const server = openTestServer();
const REDIRECT = 'halvovarno://auth';

/** A desktop app that begins a sign-in: the address it opens in the browser, and what it does with the answer. */
function openApp(change: Record<string, string> = {}) {
  // The verifier stays with the app, and the start address carries just its SHA-256 hash. The
  // exchange then sends the verifier itself, which proves that the app asking for the token is the
  // one that began. 32 random bytes give 43 characters in base64url.
  const verifier = randomBytes(32).toString('base64url');
  // `change` is spread last, so a test can replace a single parameter and leave the rest of the
  // start valid.
  const query = new URLSearchParams({
    redirect_uri: REDIRECT,
    state: 'its-own-state',
    code_challenge: createHash('sha256').update(verifier).digest('base64url'),
    code_challenge_method: 'S256',
    intent: 'login',
    device: 'your Mac',
    ...change,
  });
  // Works the same way for the body: `changed` replaces fields of an otherwise correct exchange.
  // The status is returned and not checked, because several tests expect a refusal.
  const exchange = async (code: string, changed: object = {}) => {
    const body = JSON.stringify({
      grant_type: 'authorization_code',
      code,
      code_verifier: verifier,
      redirect_uri: REDIRECT,
      ...changed,
    });
    const answer = await server.fetch('/api/auth/native/token', { method: 'POST', body });
    return { status: answer.status, body: (await answer.json()) as { access_token: string } };
  };
  return { start: `/api/auth/native/start?${query}`, exchange };
}

/** The query that the hand-over page gives to the app. */
function handedOver(location: string): Record<string, string> {
  // The base is there because `URL` takes no bare path; neither its host nor its scheme is looked
  // at.
  const { pathname, searchParams } = new URL(location, 'http://localhost');
  expect(pathname).toBe('/app/desktop-auth');
  return Object.fromEntries(searchParams);
}

async function codeFor(app: ReturnType<typeof openApp>, userId: string): Promise<string> {
  // A new browser for each code, so no earlier session can turn the walk into the question whether
  // to continue.
  const browser = openBrowser(server);
  const { goesTo } = await browser.visit(await passAccount(browser, userId, app.start));
  const { code = '', state } = handedOver(goesTo);
  // The state has to come back just as the app sent it, as that is how an app recognizes the
  // answer to its own request.
  expect(state).toBe('its-own-state');
  return code;
}

test('a person signs in to the app through a browser, which stays signed out itself', async () => {
  const ann = server.join(server.organization('Tea house'), 'Ann');
  const app = openApp();
  const browser = openBrowser(server);
  const { goesTo } = await browser.visit(await passAccount(browser, ann.userId, app.start));
  const { body } = await app.exchange(handedOver(goesTo).code ?? '');
  const me = await server.asking(body.access_token)<Me>('GET', '/me');
  expect(me.body).toMatchObject({ user: { id: ann.userId }, organization: { name: 'Tea house' } });
  // The session belongs to the app alone: the walk through the account service has left no session
  // token in the browser.
  expect(browser.token()).toBe('');
});

// The function in each row runs between the making of the code and the exchange that is checked.
// The first does nothing and shows that the exchange works at all; in the last, 5 * 60_000 ms,
// five minutes, are already too long.
test.each<[string, number, (app: ReturnType<typeof openApp>, code: string) => unknown]>([
  ['the app that began, in time', 200, () => {}],
  ['an app that brings the code a second time', 400, (app, code) => app.exchange(code)],
  ['an app that comes too late', 400, () => moveClock(5 * 60_000)],
])('%s gets %i', async (_, status, before) => {
  const ann = server.join(server.organization(), 'Ann');
  const app = openApp();
  const code = await codeFor(app, ann.userId);
  await before(app, code);
  expect((await app.exchange(code)).status).toBe(status);
});

test.each<[string, object]>([
  ['another device', { code_verifier: randomBytes(32).toString('base64url') }],
  ['another way back', { redirect_uri: 'https://varno.example/app/desktop-auth' }],
])('a code that %s brings is refused, and worth nothing from then on', async (_, change) => {
  const ann = server.join(server.organization(), 'Ann');
  const app = openApp();
  const code = await codeFor(app, ann.userId);
  expect((await app.exchange(code, change)).status).toBe(400);
  // Now the verifier and the way back are both right, and the answer is still 400: the failed try
  // has used up the code.
  expect((await app.exchange(code)).status).toBe(400);
});

test.each([
  ['no PKCE', { code_challenge: '' }],
  ['a plain challenge', { code_challenge_method: 'plain' }],
  ['a way back to elsewhere', { redirect_uri: 'https://evil.example/collect' }],
])('a start with %s ends at once', async (_, change) => {
  // Nobody passes the account service here, so it is the start itself that turns the request down.
  expect((await openBrowser(server).visit(openApp(change).start)).goesTo).toBe('/sign-in-problem');
});

/** A browser in which Ann is signed in, asked to sign her in to the app too. */
async function askedToContinue() {
  const ann = server.join(server.organization(), 'Ann');
  const browser = openBrowser(server);
  // Signing in without an app gives the browser a session of its own. That is why the app's start
  // leads to a question next and not to the account service.
  await browser.visit(await passAccount(browser, ann.userId, '/api/auth/login'));
  const app = openApp();
  expect((await browser.visit(app.start)).goesTo).toBe('/app-sign-in');
  // The page that asks learns who would be signed in and on which device, and the exact comparison
  // lets no further field through.
  const { page } = await browser.visit('/api/auth/native/pending');
  expect(JSON.parse(page)).toEqual({ name: 'Ann', device: 'your Mac' });
  return { ann, browser, app };
}

test('who is signed in in the browser continues with a word, but is no more recently signed in for it', async () => {
  const { ann, browser, app } = await askedToContinue();
  const before = await browser.me();
  // The hour tells two outcomes apart. If saying yes counted as signing in, the app's
  // `recentAuthUntil` would lie an hour after the browser's; it has to be the very same moment,
  // though the session is a new one with its own id.
  moveClock(HOUR_MS);
  const { goesTo } = await browser.visit('/api/auth/native/approve', { decision: 'allow' });
  const { body } = await app.exchange(handedOver(goesTo).code ?? '');
  const { session, user } = (await server.asking(body.access_token)<Me>('GET', '/me')).body;
  expect(user.id).toBe(ann.userId);
  expect(session).toEqual({ id: expect.any(String), recentAuthUntil: before.session.recentAuthUntil });
  expect(session.id).not.toBe(before.session.id);
  // The question can be answered once: the same yes again finds nothing that waits.
  expect((await browser.visit('/api/auth/native/approve', { decision: 'allow' })).goesTo).toBe(
    '/sign-in-problem?code=native_sign_in_expired',
  );
});

test('who says no tells the app so', async () => {
  const { browser } = await askedToContinue();
  const { goesTo } = await browser.visit('/api/auth/native/approve', { decision: 'deny' });
  // Compared exactly, so a refusal that brought a code along would fail too.
  expect(handedOver(goesTo)).toEqual({ error: 'access_denied', state: 'its-own-state' });
});

test('another account signs in to the app while the browser keeps its own', async () => {
  const { ann, browser, app } = await askedToContinue();
  const ben = server.join(server.organization(), 'Ben');
  expect(JSON.parse((await browser.visit('/api/auth/native/waiting')).page)).toEqual({
    waiting: true,
    device: 'your Mac',
  });
  // Switching answers with an address in JSON, and Ben passes the account service from there. The
  // request of the app lives on through this, as the code that comes out still fits the verifier
  // from the start.
  const { redirectTo } = JSON.parse((await browser.visit('/api/auth/native/switch', {})).page);
  const { goesTo } = await browser.visit(await passAccount(browser, ben.userId, redirectTo));
  const { body } = await app.exchange(handedOver(goesTo).code ?? '');
  expect((await server.asking(body.access_token)<Me>('GET', '/me')).body.user.id).toBe(ben.userId);
  expect((await browser.me()).user.id).toBe(ann.userId);
  // The finished sign-in no longer waits, so the browser isn't asked about it again.
  expect(JSON.parse((await browser.visit('/api/auth/native/waiting')).page)).toEqual({ waiting: false });
});

test('confirming who one is leads back to the organization one works in', async () => {
  const ann = server.join(server.organization('Bakery'), 'Ann', 'owner');
  server.join(server.organization('Florist'), 'Ann', 'owner', ann.userId);
  // Both memberships are of the same user, and the florist's was made last. The second that passes
  // here sets her activity at the bakery apart from the joining, so that the two can't fall on the
  // same moment.
  moveClock(1000);
  await ann.ask('POST', '/push/active');
  const app = openApp({ intent: 'mfa' });
  const { body } = await app.exchange(await codeFor(app, ann.userId));
  const me = (await server.asking(body.access_token)<Me>('GET', '/me')).body;
  expect(me.organization?.name).toBe('Bakery');
});

test('confirming who one is goes by way of the authenticator where the organization asks for it', async () => {
  const organizationId = server.organization();
  // Set in the database directly, before Ann joins, so that her first visit already falls under
  // the rule.
  write(() => run(sql`update organizations set authenticatorRequired = 1 where id = ${organizationId}`));
  const ann = server.join(organizationId, 'Ann', 'owner');
  const app = openApp({ intent: 'reauth' });
  const browser = openBrowser(server);
  // The first pass doesn't end at the app but gives another address, from which she goes through
  // the account service a second time. The hand-over page with the code comes after that.
  const toAuthenticator = await passAccount(browser, ann.userId, app.start);
  const { goesTo } = await browser.visit(await passAccount(browser, ann.userId, toAuthenticator));
  const { body } = await app.exchange(handedOver(goesTo).code ?? '');
  const me = (await server.asking(body.access_token)<Me>('GET', '/me')).body;
  // False means that nothing is left to ask of this session, although the organization still
  // requires the authenticator.
  expect(me.authenticatorRequired).toBe(false);
});

test('an app learns the token of the organization it switched to; a browser’s page never sees one', async () => {
  const organizationId = server.organization();
  const ann = server.join(organizationId, 'Ann');
  const answer = await ann.ask<{ access_token: string }>('POST', '/me/active-organization', {
    organizationId,
  });
  // The token is tried out, as having one in the answer wouldn't show that it works.
  expect((await server.asking(answer.body.access_token)('GET', '/me')).status).toBe(200);
  // The same request with the session in a cookie. A 204 has no body, so there is no place for a
  // token that the page's scripts could read.
  const inBrowser = await server.fetch('/api/v1/me/active-organization', {
    method: 'POST',
    headers: { cookie: `varno_session=${ann.token}`, 'x-ketto-request': '1' },
    body: JSON.stringify({ organizationId }),
  });
  expect(inBrowser.status).toBe(204);
});

test('what an app’s page still shows of one organization says nothing in another', async () => {
  const ann = server.join(server.organization(), 'Ann');
  const { token } = server.join(server.organization(), 'Ann', 'staff', ann.userId);
  // The token is of the second membership while 'x-varno-member' names the first, as when a page
  // was drawn before the switch.
  const headers = {
    authorization: `Bearer ${token}`,
    'x-ketto-request': '1',
    'x-varno-member': ann.membershipId,
  };
  const body = JSON.stringify({ title: 'Buy some tea' });
  const add = await server.fetch('/api/v1/tasks', { method: 'POST', headers, body });
  expect([add.status, await add.json()]).toMatchObject([409, { error: { code: 'other_member' } }]);
  // Reading with the same mismatched headers is let through; it was the attempt to add something
  // that got the 409.
  const read = await server.fetch('/api/v1/people', { headers });
  expect(read.status).toBe(200);
});

test('signing out ends the stream of live events and the notifications of that device', async () => {
  const ann = server.join(server.organization(), 'Ann');
  const device = { platform: 'desktop', token: randomBytes(32).toString('base64url'), appVersion: '1.2.3' };
  const devices = () => all(sql`select platform, appVersion from pushDevices where userId = ${ann.userId}`);
  await ann.ask('PUT', '/push/devices', device);
  // The same device token again with a newer version updates the one row and adds none.
  await ann.ask('PUT', '/push/devices', { ...device, appVersion: '1.2.4' });
  expect(devices()).toEqual([{ platform: 'desktop', appVersion: '1.2.4' }]);
  // Listening has to begin before the logout, or there would be no open stream for it to end.
  const nextEvent = await ann.listen();
  await ann.ask('POST', '/session/logout');
  await expect(nextEvent()).rejects.toThrow('has ended');
  expect(devices()).toEqual([]);
});

test('a device that was switched off from elsewhere stays off until the person signs in there again', async () => {
  const ann = server.join(server.organization(), 'Ann');
  const again = server.join(server.organization(), 'Ann', 'staff', ann.userId);
  const token = randomBytes(32).toString('base64url');
  // Both sign-ins report the same device token, so they speak about one row, and what differs is
  // the session that reports it.
  const tell = ({ ask }: typeof ann) =>
    ask('PUT', '/push/devices', { platform: 'desktop', token, appVersion: '1.2.3' });
  const active = () => all(sql`select active from pushDevices where token = ${token}`);
  await tell(ann);
  write(() => run(sql`update pushDevices set active = 0 where token = ${token}`));
  // The session from before the switch-off reports again, as an app does by itself, and must not
  // undo it. The other sign-in of the same user does turn the device on.
  await tell(ann);
  expect(active()).toEqual([{ active: 0 }]);
  await tell(again);
  expect(active()).toEqual([{ active: 1 }]);
});
