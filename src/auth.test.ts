/*
 * Plays the browser's part in signing in and in connecting a mailbox. `openExternal` is mocked: a
 * test reads the opened address for the state and challenge, then comes back with a link through
 * `takeAuthLink`. The requests that follow go through `varnoFetch` to a fake `fetch`, which
 * records them in `sent`. Both flows run without a pause up to the opening of the browser, so a
 * test starts one, looks at the address at once, and awaits the result only after the link was
 * given.
 */
import { createHash } from 'node:crypto';
import { afterEach, beforeEach, expect, it, vi } from 'vitest';
import { forwardWith } from './api.ts';
import { cancelSignIn, connectMailbox, signIn, takeAuthLink } from './auth.ts';
import { saveSession, sessionToken } from './session.ts';
import { settings } from './settings.ts';

/**
 * `vi.mock` is moved above the imports, so the mock it uses must be hoisted too, or it would not
 * exist yet when `electron` is loaded.
 */
const openExternal = vi.hoisted(() => vi.fn<(url: string) => Promise<void>>());
vi.mock('electron', () => ({ shell: { openExternal } }));

/** What reached the server, and what it answers to a code. */
let sent: Request[];
let answer: () => Response | Promise<Response>;

beforeEach(async () => {
  vi.useFakeTimers();
  openExternal.mockReset().mockResolvedValue();
  sent = [];
  answer = () => Response.json({ access_token: 'new' });
  const fetch = async (url: string | Request, init?: RequestInit) => {
    const request = new Request(url, init);
    sent.push(request);
    // Only the exchange of the code gets `answer`; a logout gets an empty 200.
    return request.url.endsWith('/token') ? answer() : new Response();
  };
  forwardWith({ apiSession: { fetch }, deviceId: () => '', afterSwitch: () => {} });
  await saveSession('old');
});
afterEach(() => {
  // Every wait holds a timer of ten minutes and must clear it however it ends. One left over means
  // a wait that would also reach into the next test.
  expect(vi.getTimerCount()).toBe(0);
  vi.useRealTimers();
});

const CANCELLED = { ok: false, canceled: true, message: 'Signing in was cancelled.' };
const UNFINISHED = { ok: false, canceled: false, message: 'Signing in did not finish. Try again.' };

/** The query of the page that the browser was last sent to. */
const opened = () => Object.fromEntries(new URL(openExternal.mock.lastCall?.[0] ?? '').searchParams);

/**
 * The state is that of the newest sign-in, unless `query` brings another, which wins as it is
 * spread last.
 */
const comeBack = (query: Record<string, string>) =>
  takeAuthLink(`halvovarno://auth?${new URLSearchParams({ state: opened().state ?? '', ...query })}`);

it('signs in with a code that only this app can use, and ends the session it had', async () => {
  const result = signIn('reauth');
  const { state, code_challenge, ...rest } = opened();
  expect(rest).toMatchObject({
    redirect_uri: 'halvovarno://auth',
    code_challenge_method: 'S256',
    intent: 'reauth',
  });
  // 16 random bytes are 128 bits, at 6 bits a character 22 characters without padding.
  expect(state).toHaveLength(22);
  expect(comeBack({ code: 'c1' })).toBe(true);
  expect(await result).toEqual({ ok: true });
  expect(sessionToken()).toBe('new');

  const [exchange, logout] = sent;
  // `redeem` passes a null token; leaving it out would send the held one, `old`.
  expect(exchange?.headers.has('authorization')).toBe(false);
  const { code_verifier = '', ...body } = JSON.parse((await exchange?.text()) ?? '') as Record<
    string,
    string
  >;
  expect(body).toEqual({
    grant_type: 'authorization_code',
    code: 'c1',
    redirect_uri: 'halvovarno://auth',
  });
  // The browser carried only the hash. The verifier first leaves the app here, so a code caught on
  // the way is of no use without it.
  expect(createHash('sha256').update(code_verifier).digest('base64url')).toBe(code_challenge);
  expect(logout?.url).toMatch(/\/api\/v1\/session\/logout$/);
  // By now `new` is held, so the old token has to be given to the logout explicitly.
  expect(logout?.headers.get('authorization')).toBe('Bearer old');
});

it('leaves the session alone when the server gives the same one again', async () => {
  answer = () => Response.json({ access_token: 'old' });
  const result = signIn();
  comeBack({ code: 'c1' });
  expect(await result).toEqual({ ok: true });
  // A logout here would end the very session that was just saved.
  expect(sent).toHaveLength(1);
});

// In the first row the server is not asked at all, as an `error` in the link ends the flow before
// the exchange.
it.each<[string, Record<string, string>, typeof answer, object]>([
  ['the person says no', { error: 'access_denied' }, () => new Response(), CANCELLED],
  ['the code is refused', { code: 'c1' }, () => Response.json({}, { status: 400 }), UNFINISHED],
  ['the answer is no JSON', { code: 'c1' }, () => new Response('Hello'), UNFINISHED],
  ['no token comes', { code: 'c1' }, () => Response.json({}), UNFINISHED],
  [
    'the server is out of reach',
    { code: 'c1' },
    () => Promise.reject(new TypeError('net::ERR_INTERNET_DISCONNECTED')),
    { canceled: false, message: 'Could not reach Halvo Varno. Check your connection and try again.' },
  ],
])('stays as it was when %s', async (_, query, given, result) => {
  answer = given;
  const signingIn = signIn();
  comeBack(query);
  expect(await signingIn).toMatchObject(result);
  expect(sessionToken()).toBe('old');
});

it('tells when there is no browser', async () => {
  openExternal.mockRejectedValue(new Error('No application found'));
  expect(await signIn()).toMatchObject({ canceled: false, message: 'Your browser could not be opened.' });
});

it('waits on when a link is not the answer to this sign-in', async () => {
  const first = signIn();
  const { state: oldState = '' } = opened();
  const second = signIn();
  // A second sign-in ends the first, whose link can then no longer be used.
  expect(await first).toEqual(CANCELLED);
  // Each link fails for one reason: an outdated state, none at all, a host for which nothing
  // waits, a foreign scheme, an empty host. None of them may end the wait, or anyone could break
  // off a sign-in with a made-up link.
  for (const link of [
    `halvovarno://auth?code=c1&state=${oldState}`,
    'halvovarno://auth?code=c1',
    `halvovarno://mail-connect?code=c1&state=${opened().state}`,
    `https://auth?code=c1&state=${opened().state}`,
    'halvovarno://',
  ]) {
    expect(takeAuthLink(link), link).toBe(false);
  }
  comeBack({ code: 'c2' });
  expect(await second).toEqual({ ok: true });
  // A wait is removed once its link came, so the same link does not count twice.
  expect(comeBack({ code: 'c2' })).toBe(false);
});

it('gives up after ten minutes, or when the person does', async () => {
  const late = signIn();
  await vi.advanceTimersByTimeAsync(10 * 60_000);
  expect(await late).toEqual(CANCELLED);
  // Waits of different kinds stand side by side, and cancelling ends both.
  const [person, mailbox] = [signIn(), connectMailbox('https://provider.example/consent')];
  cancelSignIn();
  expect(await person).toEqual(CANCELLED);
  expect(await mailbox).toBeNull();
});

it('hands on what a provider said, or the server in its place', async () => {
  // The server's own origin is accepted even without `https`. This wait is not awaited; the next
  // `connectMailbox` ends it.
  void connectMailbox(`${settings.server}/consent`);
  expect(openExternal).toHaveBeenCalledWith(`${settings.server}/consent`);
  const answer = connectMailbox('https://provider.example/consent?a=1');
  expect(openExternal).toHaveBeenCalledWith('https://provider.example/consent?a=1');
  expect(takeAuthLink('halvovarno://mail-connect?code=c1')).toBe(false);
  // No state was stored for a mailbox, so any that is not empty will do, while a link without one
  // is refused. Of the doubled `code` the last remains, as `Object.fromEntries` overwrites the
  // earlier.
  expect(takeAuthLink('halvovarno://mail-connect?state=s&code=c1&code=c2')).toBe(true);
  expect(await answer).toEqual({ state: 's', code: 'c2' });
});

// The first two are neither `https` nor of the server's origin, and the third is no valid address.
// All are turned down before a wait begins.
it.each(['http://provider.example', 'file:///etc/passwd', 'https://'])(
  'asks for no consent at %s',
  async (address) => {
    expect(await connectMailbox(address)).toBeNull();
    expect(openExternal).not.toHaveBeenCalled();
  },
);
