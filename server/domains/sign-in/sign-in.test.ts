import { expect, test } from 'vitest';
import { accountOfToken } from '#server/core/accounts.ts';
import { moveClock } from '#server/core/clock.ts';
import { run, sql, write } from '#server/core/database.ts';
import { openTestServer } from '#server/core/testing.ts';
import { openBrowser, passAccount, type TestBrowser } from './public/testing.ts';

const server = openTestServer();

const browser = () => openBrowser(server);

/** The way through the account service, up to where its answer leads. */
const signIn = (from: TestBrowser, person: string, query: string) =>
  passAccount(from, person, `/api/auth/login?${query}`);

test('signing in leads back, and a fresh one replaces the session', async () => {
  const ann = server.join(server.organization('Tea house'), 'Ann', 'owner');
  const page = browser();
  const callback = await signIn(page, ann.userId, 'returnTo=%2Fapp%2Ffiles%3Fname%3Da.pdf');
  expect((await page.visit(callback)).goesTo).toBe('/app/files?name=a.pdf');
  const first = await page.me();
  expect(first.organization?.name).toBe('Tea house');

  moveClock(3_600_000);
  const firstToken = page.token();
  await page.visit(await signIn(page, ann.userId, 'intent=reauth&returnTo=/app/team'));
  const second = await page.me();
  expect(second.session.id).not.toBe(first.session.id);
  expect(Date.parse(second.session.recentAuthUntil ?? '')).toBeGreaterThan(
    Date.parse(first.session.recentAuthUntil ?? '') + 3_500_000,
  );
  expect(accountOfToken(firstToken)).toBeUndefined();
});

test('an answer of the account service works once, and only in the browser that asked', async () => {
  const ann = server.join(server.organization(), 'Ann');
  const page = browser();
  const callback = await signIn(page, ann.userId, 'returnTo=/app');
  expect((await browser().visit(callback)).goesTo).toBe('/sign-in-problem');
  expect((await page.visit(callback)).goesTo).toBe('/app');
  expect((await page.visit(callback)).goesTo).toBe('/sign-in-problem');
});

test('several pages of a browser sign in side by side', async () => {
  const ann = server.join(server.organization(), 'Ann');
  const browserOfAnn = browser();
  const callbacks = [];
  for (const page of ['inbox', 'files', 'team']) {
    // oxlint-disable-next-line no-await-in-loop -- each page begins after the one before
    callbacks.push(await signIn(browserOfAnn, ann.userId, `returnTo=/app/${page}`));
  }
  const paths = [];
  // oxlint-disable-next-line no-await-in-loop -- and ends so
  for (const callback of callbacks) paths.push((await browserOfAnn.visit(callback)).goesTo);
  expect(paths).toEqual(['/app/inbox', '/app/files', '/app/team']);
});

test('a session lasts as long as somebody uses it, and thirty days more', async () => {
  const ann = server.join(server.organization(), 'Ann');
  const page = browser();
  await page.visit(await signIn(page, ann.userId, 'returnTo=/app'));
  const days = 24 * 60 * 60_000;
  moveClock(29 * days);
  const stay = await server.fetch('/api/v1/push/active', {
    method: 'POST',
    headers: { cookie: `varno_session=${page.token()}`, 'x-ketto-request': '1' },
  });
  expect(stay.headers.get('set-cookie')).toContain(`varno_session=${page.token()}; Path=/; Max-Age=2592000`);
  moveClock(29 * days);
  const isSignedIn = () => accountOfToken(page.token()) !== undefined;
  expect(isSignedIn()).toBe(true);
  moveClock(2 * days);
  expect(isSignedIn()).toBe(false);
});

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
  expect((await ben.ask('GET', '/people')).status).toBe(200);
  expect(await ann.ask('GET', '/people')).toMatchObject({
    status: 401,
    body: { error: { code: 'mfa_required' } },
  });

  const page = browser();
  await page.visit(await signIn(page, ann.userId, 'returnTo=/app'));
  expect((await page.me()).authenticatorRequired).toBe(true);
  await page.visit(await signIn(page, ann.userId, 'intent=mfa&returnTo=/app'));
  expect((await page.me()).authenticatorRequired).toBe(false);
  expect((await server.asking(page.token())('GET', '/people')).status).toBe(200);
});
