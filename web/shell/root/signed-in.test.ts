/*
 * Runs `useSignedIn` and `askWhoIsThere` against a stubbed `fetch`, and checks which state they
 * reach and what stays on the device and in the query cache. Tests steer the server through `me`
 * and `language`, which are read anew at each request, so a later `refresh` can meet another
 * person, another organization or a refusal. Window events play the end of a session. Much of what
 * is tested lives in modules and outlasts a hook, so tests give back what they set there.
 */
import { act, renderHook, waitFor } from '@testing-library/react';
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { apiRequest } from '#web/foundation/api.ts';
import { askBeforeLeaving } from '#web/foundation/device/ask-before-leaving.ts';
import { appQueryCache } from '#web/foundation/query-cache.ts';
import { currentLanguage, setLanguage, WORD_LOADERS } from '#web/foundation/words.ts';
import { askWhoIsThere, useSignedIn } from './signed-in.ts';

type Answer = { status?: number; body?: unknown };
const answer = vi.fn<(method: string, path: string, body?: string) => Answer | Promise<Answer>>();

const meOf = (userId: string, organizationId = 'o1') => ({
  user: { id: userId },
  organization: { id: organizationId },
  organizations: [{ id: organizationId }],
  preferences: { appearance: null },
});

/**
 * It may be a promise, so that a test can hold the answer back and let something else happen
 * first.
 */
let me: Answer | Promise<Answer>;
let language: string | null;

beforeEach(() => {
  me = { body: meOf('ann') };
  language = 'en';
  // `/me` gets `me`, and any other path gets the language. The reset also drops the calls of the
  // test before, which matters to the tests that count them.
  answer.mockReset().mockImplementation((_, path) => (path === '/me' ? me : { body: { language } }));
  vi.stubGlobal('fetch', async (path: string, { method, body }: { method: string; body?: string }) => {
    const { status = 200, body: json } = await answer(method, path.replace('/api/v1', ''), body);
    return Response.json(json ?? {}, { status });
  });
});
afterEach(async () => {
  vi.restoreAllMocks();
  vi.unstubAllGlobals();
  // The language belongs to the module, not to the hook: without this the French of one test would
  // reach the next.
  await setLanguage('en');
});

async function start() {
  const { result } = renderHook(useSignedIn);
  await waitFor(() => expect(result.current.signedIn.state).not.toBe('loading'));
  return result;
}

// Only a 401 means that nobody is signed in. Any other failure is thrown on by `load`, and shows
// as 'failed' because nothing was shown before it.
test.each([
  [{ body: meOf('ann') }, 'in'],
  [{ status: 401 }, 'out'],
  [{ status: 500 }, 'failed'],
])('an answer of %j leads to the state "%s"', async (first, state) => {
  me = first;
  expect((await start()).current.signedIn.state).toBe(state);
});

test('who was asked for ahead is there with the first drawing, on a device that is theirs, and is not asked for again', async () => {
  localStorage.setItem('varno.owner', 'ben');
  localStorage.setItem('varno.unsent.reply', '{"text":"Of Ben"}');
  await askWhoIsThere();
  // Asking ahead has already claimed the device for Ann, which removes what Ben had not sent,
  // before any hook is drawn.
  expect(localStorage.getItem('varno.unsent.reply')).toBeNull();
  // Collects the state of every drawing: a single 'loading' at the start would show in the set,
  // though the last state were right.
  const states: string[] = [];
  const { result } = renderHook(() => {
    const page = useSignedIn();
    states.push(page.signedIn.state);
    return page;
  });
  await act(async () => {});
  expect(new Set(states)).toEqual(new Set(['in']));
  // The hook's first `refresh` takes over the promise that `askWhoIsThere` left instead of asking
  // again. It then forgets it, so the `refresh` below does reach the server.
  expect(answer.mock.calls.filter(([, path]) => path === '/me')).toHaveLength(1);
  me = { status: 401 };
  await act(() => result.current.refresh());
  expect(result.current.signedIn.state).toBe('out');
});

// On Ann's own device the unsaved ink wins over the server's sage and is sent once. On Ben's it is
// forgotten before the server's look is applied, so Ann gets sage and nothing is saved.
test.each([
  ['ann', 'ink'],
  ['ben', 'sage'],
])('a look that %s chose here and could not save: Ann gets %s', async (owner, theme) => {
  localStorage.setItem('varno.owner', owner);
  localStorage.setItem('varno.personal.unsaved-look', '1');
  localStorage.setItem('halvo.appearance', '{"theme":"ink"}');
  me = { body: { ...meOf('ann'), preferences: { appearance: { theme: 'sage' } } } };
  await start();
  expect(document.documentElement.dataset.theme).toBe(theme);
  const saved = answer.mock.calls.filter(([, path]) => path === '/me/preferences');
  expect(saved).toHaveLength(theme === 'ink' ? 1 : 0);
});

test('an answer that comes after the first drawing counts once', async () => {
  const late = Promise.withResolvers<Answer>();
  me = late.promise;
  const asked = askWhoIsThere();
  const { result } = renderHook(useSignedIn);
  // The hook was drawn while the question was still open, so it began with 'loading' and waits for
  // the same promise. Were that promise kept after use, the `refresh` below would get this 401
  // again.
  late.resolve({ status: 401 });
  await act(() => asked);
  expect(result.current.signedIn.state).toBe('out');
  me = { body: meOf('ann') };
  await act(() => result.current.refresh());
  expect(result.current.signedIn.state).toBe('in');
});

test('an answer that fails ahead of the first drawing is told, and the next try asks anew', async () => {
  me = { status: 500 };
  // Does not throw: the failure stays in the promise, and the hook's first `refresh` meets it
  // there.
  await askWhoIsThere();
  const page = await start();
  expect(page.current.signedIn.state).toBe('failed');
  me = { body: meOf('ann') };
  await act(() => page.current.refresh());
  expect(page.current.signedIn.state).toBe('in');
});

test('words that do not come keep nobody waiting', async () => {
  vi.spyOn(WORD_LOADERS, './de.json').mockRejectedValue(new Error('offline'));
  language = 'de';
  expect((await start()).current.signedIn.state).toBe('in');
  expect(currentLanguage()).toBe('en');
});

// A `language` of null means that no choice is stored. The page then takes fr from the device's
// fr-CA, and the PUT says that it still follows the device.
test('who follows the device goes on following it; the server only learns its language', async () => {
  vi.spyOn(navigator, 'languages', 'get').mockReturnValue(['fr-CA']);
  language = null;
  await start();
  expect(currentLanguage()).toBe('fr');
  expect(answer).toHaveBeenCalledWith('PUT', '/me/language', '{"language":"fr","followsDevice":true}');
});

test.each([
  ['another person', meOf('ben'), undefined],
  ['another organization', meOf('ann', 'o2'), undefined],
  ['the same desk', meOf('ann'), 'private'],
])('after a sign-in with %s the cache holds %s', async (_, next, cached) => {
  const page = await start();
  appQueryCache.setQueryData(['varno', 'inbox'], 'private');
  // The end of the session only marks the cache as stale. Whether it may stay is decided at the
  // next sign-in, by comparing person and organization with the last ones.
  act(() => void window.dispatchEvent(new Event('varno:signed-out')));
  expect(page.current.signedIn.state).toBe('out');
  me = { body: next };
  await act(() => page.current.refresh());
  expect(page.current.signedIn).toMatchObject({ state: 'in', me: next });
  // After `clear` the query has no state at all, hence the false below; for the same desk the data
  // stays but is marked to be fetched again.
  expect(appQueryCache.getQueryData(['varno', 'inbox'])).toBe(cached);
  // Nobody told the page what happened meanwhile.
  expect(appQueryCache.getQueryState(['varno', 'inbox'])?.isInvalidated ?? false).toBe(cached !== undefined);
});

test('whoever signs in where the page still holds a file of somebody else begins with a new page', async () => {
  const page = await start();
  const loadAnew = vi.fn<(address: string) => void>();
  vi.stubGlobal('location', { replace: loadAnew });
  askBeforeLeaving('a file', true);
  me = { body: meOf('ann', 'o2') };
  await act(() => page.current.refresh());
  // Another organization of the same person is no reason to leave, even with a file at stake.
  expect(loadAnew).not.toHaveBeenCalled();
  me = { body: meOf('ben') };
  await act(() => page.current.refresh());
  expect(loadAnew).toHaveBeenCalledWith('/app');
  // The hook returns before it sets the new state, so Ben's name never appears on the page that
  // still holds Ann's file.
  expect(page.current.signedIn).toMatchObject({ me: { user: { id: 'ann' } } });
  askBeforeLeaving('a file', false);
});

// The home cache goes as soon as the session ends. Unsent text outlasts that and Ann's own return,
// and goes only when Ben claims the device.
test('a session that ended leaves no conversations on the device, and what its person wrote to them alone', async () => {
  const page = await start();
  const kept = () => Object.keys(localStorage).filter((key) => /home|unsent/.test(key));
  localStorage.setItem('varno.home.o1', '{}');
  localStorage.setItem('varno.unsent.reply', '{"text":"Hello"}');
  act(() => void window.dispatchEvent(new Event('varno:signed-out')));
  expect(kept()).toEqual(['varno.unsent.reply']);
  await act(() => page.current.refresh());
  expect(kept()).toEqual(['varno.unsent.reply']);
  me = { body: meOf('ben') };
  await act(() => page.current.refresh());
  expect(kept()).toEqual([]);
});

test('whatever request finds the session over leads to the sign-in, and asks once', async () => {
  const page = await start();
  me = { status: 401 };
  answer.mockClear();
  const refused = () => apiRequest('GET', '/me').catch(() => {});
  await act(() => Promise.all([refused(), refused()]));
  await waitFor(() => expect(page.current.signedIn.state).toBe('out'));
  await act(refused);
  // Two refused requests, one question by the hook for both, and the last refused request. That
  // one leads to no further question, because the state is 'out' by then.
  expect(answer.mock.calls.filter(([, path]) => path === '/me')).toHaveLength(4);
});

test('an answer from before the session ended does not bring it back', async () => {
  const page = await start();
  const late = Promise.withResolvers<Answer>();
  me = late.promise;
  const refreshed = page.current.refresh();
  // Ending the session also clears `newest`, so the answer still on its way no longer counts as
  // the newest and is dropped.
  act(() => void window.dispatchEvent(new Event('varno:signed-out')));
  late.resolve({ body: meOf('ann') });
  await act(() => refreshed);
  expect(page.current.signedIn.state).toBe('out');
});

test('whoever asks goes on once the newest answer shows, such as that of another organization', async () => {
  const page = await start();
  const late = Promise.withResolvers<Answer>();
  const isOver = vi.fn<() => void>();
  const refreshed = page.current.refresh().then(isOver);
  me = late.promise;
  const doubted = page.current.refresh();
  await act(async () => {
    // A turn of the timer gives the first `refresh` the chance to end too early. It must not: once
    // overtaken, it waits for the newer one.
    await new Promise((resolve) => setTimeout(resolve));
  });
  expect(isOver).not.toHaveBeenCalled();
  late.resolve({ body: meOf('ann', 'o2') });
  await act(() => Promise.all([refreshed, doubted]));
  expect(page.current.signedIn).toMatchObject({ me: { organization: { id: 'o2' } } });
});
