/*
 * Runs signing in, signing out and handing over paths against a stubbed `location`, `fetch` and
 * `open`, once for each kind of place the page can run in. A test fills `answers`, stubs `parent`
 * if it wants a frame, and then calls `start`, which loads `host.ts` afresh. The results are read
 * from the mocks for navigation, reloading and windows, and time moves only when a test advances
 * it.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { DesktopBridge } from '#shared/desktop-bridge.ts';

/**
 * Stands in for both `assign` and `replace`, so the tests see where the page goes but not whether
 * it leaves a history entry.
 */
const wentTo = vi.fn<(address: string) => void>();
const reload = vi.fn<() => void>();
const open = vi.fn<(address: string, name: string) => void>();
/** What the server answers, by method and path. */
let answers: Record<string, () => unknown>;

beforeEach(() => {
  vi.useFakeTimers();
  vi.resetAllMocks();
  answers = {};
  vi.stubGlobal('location', {
    pathname: '/app/inbox',
    search: '?q=1',
    assign: wentTo,
    replace: wentTo,
    reload,
  });
  vi.stubGlobal('open', open);
  // Looks answers up without the `/api/v1` prefix. A path with no entry and an entry that returns
  // undefined both give a 401, which is how a test plays a person who is not signed in.
  vi.stubGlobal('fetch', async (path: string, { method }: RequestInit) => {
    const answer = answers[`${method} ${path.replace('/api/v1', '')}`]?.();
    return answer ? Response.json(answer) : Response.json({}, { status: 401 });
  });
});
afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllGlobals();
});

/** The page as it starts in a browser, or in the desktop app. */
async function start(desktop?: Partial<DesktopBridge>) {
  // `host.ts` reads `varnoDesktop` once while it loads, and keeps the path asked for and the
  // sign-out target in module variables. Without the reset, and the stub before the import, one
  // test's state would reach the next.
  vi.resetModules();
  vi.stubGlobal('varnoDesktop', desktop);
  return await import('./host.ts');
}

test('a browser tab leaves for the sign-in and comes back to where it was', async () => {
  const { askSignIn } = await start();
  askSignIn('login');
  askSignIn('reauth', '/app/team');
  expect(wentTo.mock.calls).toEqual([
    ['/api/auth/login?intent=login&returnTo=%2Fapp%2Finbox%3Fq%3D1'],
    ['/api/auth/login?intent=reauth&returnTo=%2Fapp%2Fteam'],
  ]);
});

test('a framed page signs in through a window that opens at once, and starts anew with the new session', async () => {
  let session: string | undefined = 'old';
  answers['GET /me'] = () => session && { session: { id: session } };
  // Any object other than `window` itself makes `isFramed` true.
  vi.stubGlobal('parent', {});
  const { askSignIn } = await start();
  askSignIn('reauth', '/app/team');
  // Browsers block a window that opens after anything was awaited.
  expect(open).toHaveBeenCalledWith(
    '/api/auth/login?intent=reauth&returnTo=%2Fapp',
    'halvo-varno-sign-in',
    'popup,width=520,height=720',
  );
  // Neither the old session, still valid at first, nor the gap without any session may reload the
  // page; only a session with another id does.
  await vi.advanceTimersByTimeAsync(4000);
  session = undefined;
  await vi.advanceTimersByTimeAsync(4000);
  expect(reload).not.toHaveBeenCalled();
  session = 'new';
  await vi.advanceTimersByTimeAsync(4000);
  expect(reload).toHaveBeenCalledOnce();
});

// No answer is set, so the server keeps saying 401 and no new session ever turns up. No timer may
// be left once the time is over.
test('a framed page stops waiting after ten minutes', async () => {
  vi.stubGlobal('parent', {});
  const { askSignIn } = await start();
  askSignIn('login');
  await vi.advanceTimersByTimeAsync(10 * 60_000 + 4000);
  expect(vi.getTimerCount()).toBe(0);
});

test('the desktop app signs in by itself; what the person cancelled changes nothing', async () => {
  const signIn = vi.fn<DesktopBridge['signIn']>();
  const { askSignIn, bridgeSignIn } = await start({ signIn });
  signIn.mockResolvedValue({ ok: false, message: 'Signing in was cancelled.', canceled: true });
  await expect(bridgeSignIn('mfa')).rejects.toMatchObject({
    message: 'Signing in was cancelled.',
    canceled: true,
  });
  // `bridgeSignIn` rejects here just as above, but `askSignIn` swallows that, and only its success
  // branch reloads.
  askSignIn('login');
  await vi.runAllTimersAsync();
  expect(reload).not.toHaveBeenCalled();
  signIn.mockResolvedValue({ ok: true });
  askSignIn('login');
  await vi.runAllTimersAsync();
  expect(reload).toHaveBeenCalledOnce();
});

// Without an answer the request fails with a 401 and `endSession` falls back to `/signed-out`. The
// desktop app ends the session through its bridge and starts again at `/app`.
test.each([
  ['in a browser', undefined, { redirectTo: '/signed-out?from=varno' }, '/signed-out?from=varno'],
  ['when the server does not answer', undefined, undefined, '/signed-out'],
  ['in the desktop app', { signOut: async () => {} }, undefined, '/app'],
])('signing out %s leaves no names of people on the device', async (_, desktop, answer, next) => {
  answers['POST /session/logout'] = () => answer;
  // One key with the prefix of the kept conversations and one setting: the wipe has to take the
  // first and leave the second.
  localStorage.setItem('varno.home.4f9c', '{}');
  localStorage.setItem('varno.language', 'de');
  const signedOutEvent = vi.fn<() => void>();
  window.addEventListener('varno:signed-out', signedOutEvent);
  const { signOutFromPage } = await start(desktop);
  await signOutFromPage();
  expect(wentTo).toHaveBeenCalledWith(next);
  expect(Object.keys(localStorage)).toEqual(['varno.language']);
  // `varno:signed-out` is for a session that the server dropped, so signing out on purpose must
  // not raise it.
  expect(signedOutEvent).not.toHaveBeenCalled();
});

// There is a single slot, not a queue: the second path replaces the first, and taking it empties
// the slot.
test('the newest path asked for is given once', async () => {
  const { askNavigate, takeNavigate } = await start();
  askNavigate('/app/inbox');
  askNavigate('/app/team');
  expect([takeNavigate(), takeNavigate()]).toEqual(['/app/team', null]);
});

// The result becomes query parameters, so true turns into '1', and false drops out instead of
// becoming the text "false".
test.each([
  [
    { connected: 'm1', again: true },
    { connected: 'm1', again: '1' },
  ],
  [{ connected: 'm1', again: false }, { connected: 'm1' }],
  [{ connectError: 'denied' }, { connect_error: 'denied' }],
])('a mailbox connection that ended in %j leads on with %j', async (finish, query) => {
  answers['POST /mail-connect/finish'] = () => finish;
  // Has to come before the import below: it empties the module cache and puts the bridge in place,
  // so the module loads with this test's `connectMailbox`.
  await start({ connectMailbox: async () => ({ code: '1' }) });
  const { finishDesktopMailConnect } = await import('./host/desktop-mail-connect.ts');
  expect(await finishDesktopMailConnect('https://provider.example')).toEqual(query);
});
