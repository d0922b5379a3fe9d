/*
 * Tests the browser's sign-in from the first redirect to the end of the session, through the real
 * routes and the account service's test pages. `signIn` goes as far as the callback address
 * without visiting it; the session begins only when a test visits that address in the same
 * browser. This gap lets tests try the callback elsewhere, twice or out of step. The tests share
 * one server and its clock, which they only move forward, so each joins its own people and
 * compares times relative to each other.
 */
import { expect, test } from 'vitest';
import { accountOfToken } from '#server/core/accounts.ts';
import { moveClock } from '#server/core/clock.ts';
import { run, sql, write } from '#server/core/database.ts';
import { openTestServer } from '#server/core/testing.ts';
import type { Me } from '#shared/records/me.ts';
import { DAY_MS, HOUR_MS } from '#shared/vocabulary/durations.ts';
import { openBrowser, passAccount, type TestBrowser } from './public/testing.ts';

const server = openTestServer();

const browser = () => openBrowser(server);

test('a frame in another website gets a session of its own from the window that signed in', async () => {
  const ann = server.join(server.organization(), 'Ann');
  const page = browser();
  await page.visit(await signIn(page, ann.userId, 'returnTo=/app'));
  const inWindow = await page.me();
  // Asks for a new code each time, because `/api/auth/frame` uses a code up.
  const handedCode = async () =>
    (await server.asking(page.token())<{ code: string }>('POST', '/session/frame-code')).body.code;
  // Cookies are passed by hand, since a frame's are kept apart from those of the window: without
  // `cookie`, the server sees a frame that has no session yet.
  const asFrame = (path: string, body: object | null, cookie = '') =>
    server.fetch(path, {
      method: 'POST',
      headers: { 'x-ketto-request': '1', cookie },
      body: body && JSON.stringify(body),
    });
  const code = await handedCode();
  const answer = await asFrame('/api/auth/frame', { code });
  // Splits the header into the pair to send back, the bare token, and the attributes after it.
  const [, cookie = '', token = '', ways = ''] =
    /^(varno_frame_session=([^;]+))(.*)$/.exec(answer.headers.get('set-cookie') ?? '') ?? [];
  expect(ways).toMatch(/HttpOnly; Secure; SameSite=None; Partitioned$/);
  const inFrame = (await server.asking(token)<Me>('GET', '/me')).body;
  expect(inFrame.user.id).toBe(ann.userId);
  expect(inFrame.session.id).not.toBe(inWindow.session.id);
  // The frame has a session of its own, but no more recent proof of who the person is than the
  // window had.
  expect(inFrame.session.recentAuthUntil).toBe(inWindow.session.recentAuthUntil);
  expect((await asFrame('/api/auth/frame', { code })).status).toBe(400);

  // Signed in anew there, the frame's earlier session is over; signed out, only the frame's is.
  const next = await asFrame('/api/auth/frame', { code: await handedCode() }, cookie);
  expect(accountOfToken(token)).toBeUndefined();
  const nextCookie = next.headers.get('set-cookie')?.split(';')[0] ?? '';
  const stay = await asFrame('/api/v1/push/active', null, nextCookie);
  // 2,592,000 seconds are 30 days: each sign of use renews the cookie for the full time.
  expect(stay.headers.get('set-cookie')).toContain(`${nextCookie}; Path=/; Max-Age=2592000`);
  const out = await asFrame('/api/v1/session/logout', null, nextCookie);
  expect(out.headers.get('set-cookie')).toMatch(/^varno_frame_session=; Path=\/; Max-Age=0.*Partitioned$/);
  expect((await page.me()).user.id).toBe(ann.userId);
});

/** The way through the account service, up to where its answer leads. */
const signIn = (from: TestBrowser, person: string, query: string) =>
  passAccount(from, person, `/api/auth/login?${query}`);

test('signing in leads back, and a fresh one replaces the session', async () => {
  const ann = server.join(server.organization('Tea house'), 'Ann', 'owner');
  const page = browser();
  // The inner path is encoded, so that its own `?` and `=` stay part of `returnTo`.
  const callback = await signIn(page, ann.userId, 'returnTo=%2Fapp%2Ffiles%3Fname%3Da.pdf');
  expect((await page.visit(callback)).goesTo).toBe('/app/files?name=a.pdf');
  const first = await page.me();
  // Ann belongs to one organization only, so the sign-in picks it without asking.
  expect(first.organization?.name).toBe('Tea house');

  moveClock(HOUR_MS);
  const firstToken = page.token();
  await page.visit(await signIn(page, ann.userId, 'intent=reauth&returnTo=/app/team'));
  const second = await page.me();
  expect(second.session.id).not.toBe(first.session.id);
  // The clock moved by 3,600,000 ms; asking for 3,500,000 leaves 100 seconds of room.
  expect(Date.parse(second.session.recentAuthUntil ?? '')).toBeGreaterThan(
    Date.parse(first.session.recentAuthUntil ?? '') + 3_500_000,
  );
  expect(accountOfToken(firstToken)).toBeUndefined();
});

test('an answer of the account service works once, and only in the browser that asked', async () => {
  const ann = server.join(server.organization(), 'Ann');
  const page = browser();
  const callback = await signIn(page, ann.userId, 'returnTo=/app');
  // The stranger's browser goes first: its failed try must not use up the answer, which still
  // works for the right one on the next line.
  expect((await browser().visit(callback)).goesTo).toBe('/sign-in-problem');
  expect((await page.visit(callback)).goesTo).toBe('/app');
  expect((await page.visit(callback)).goesTo).toBe('/sign-in-problem');
});

test('several pages of a browser sign in side by side', async () => {
  const ann = server.join(server.organization(), 'Ann');
  const browserOfAnn = browser();
  const callbacks = [];
  // All three are begun before any is finished, so what the browser remembers of one must not
  // overwrite another.
  for (const page of ['inbox', 'files', 'team']) {
    callbacks.push(await signIn(browserOfAnn, ann.userId, `returnTo=/app/${page}`));
  }
  const paths = [];
  // One after the other, since each visit changes the cookies that the next one sends.
  for (const callback of callbacks) paths.push((await browserOfAnn.visit(callback)).goesTo);
  expect(paths).toEqual(['/app/inbox', '/app/files', '/app/team']);
});

test('a session lasts as long as somebody uses it, and thirty days more', async () => {
  const ann = server.join(server.organization(), 'Ann');
  const page = browser();
  await page.visit(await signIn(page, ann.userId, 'returnTo=/app'));
  const days = DAY_MS;
  // Used on day 29, the session lasts until day 59. The checks fall on day 58, when it would have
  // been over without that use, and on day 60.
  moveClock(29 * days);
  const stay = await server.fetch('/api/v1/push/active', {
    method: 'POST',
    headers: { cookie: `varno_session=${page.token()}`, 'x-ketto-request': '1' },
  });
  expect(stay.headers.get('set-cookie')).toContain(`varno_session=${page.token()}; Path=/; Max-Age=2592000`);
  moveClock(29 * days);
  // Asks the server, because the test browser ignores `Max-Age` and would keep the cookie.
  const isSignedIn = () => accountOfToken(page.token()) !== undefined;
  expect(isSignedIn()).toBe(true);
  moveClock(2 * days);
  expect(isSignedIn()).toBe(false);
});

// The first does not begin with a slash; the second and third have a slash or backslash right
// after it. The last has a tab there, which URL parsers drop, leaving `//evil.example`. Each falls
// back to `/app`.
test.each(['https://evil.example', '//evil.example', '/\\evil.example', '/\t/evil.example'])(
  'never leads to %j',
  async (elsewhere) => {
    const ann = server.join(server.organization(), 'Ann');
    const page = browser();
    const callback = await signIn(page, ann.userId, new URLSearchParams({ returnTo: elsewhere }).toString());
    expect((await page.visit(callback)).goesTo).toBe('/app');
  },
);

test('an organization that asks for an authenticator app gives nothing without one', async () => {
  const organizationId = server.organization();
  const ann = server.join(organizationId, 'Ann', 'owner');
  const ben = server.join(organizationId, 'Ben', 'staff');
  write(() => run(sql`update organizations set authenticatorRequired = 1 where id = ${organizationId}`));
  // The same setting stops the owner, but not Ben, who is staff.
  expect((await ben.ask('GET', '/people')).status).toBe(200);
  expect(await ann.ask('GET', '/people')).toMatchObject({
    status: 401,
    body: { error: { code: 'mfa_required' } },
  });

  const page = browser();
  await page.visit(await signIn(page, ann.userId, 'returnTo=/app'));
  // The sign-in itself succeeds and `/me` still answers, so the app can learn what is missing and
  // send the person on with `intent=mfa`.
  expect((await page.me()).authenticatorRequired).toBe(true);
  await page.visit(await signIn(page, ann.userId, 'intent=mfa&returnTo=/app'));
  expect((await page.me()).authenticatorRequired).toBe(false);
  expect((await server.asking(page.token())('GET', '/people')).status).toBe(200);
});
