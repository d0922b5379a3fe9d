/*
 * Checks how page requests become server requests and how the answers change the held token. A
 * fake `fetch`, handed over through `forwardWith`, records each request in `sent` and replies with
 * whatever `answer` gives, which a test replaces before it asks. The token is set with
 * `saveSession` and read back with `sessionToken`, so a test can change it while a request is
 * under way. Hooks, token and mocks are shared by the tests and are set anew before each one.
 */
import { beforeEach, describe, expect, it, vi } from 'vitest';
import { forward, forwardWith, signOut } from './api.ts';
import { saveSession, sessionToken } from './session.ts';

/** What reached the server, and what it answers. */
let sent: Request[];
let answer: (request: Request) => Response | Promise<Response>;
const afterSwitch = vi.fn();
const signedOut = vi.fn();

beforeEach(async () => {
  vi.clearAllMocks();
  sent = [];
  answer = () => Response.json({});
  forwardWith({
    apiSession: {
      // Building a real `Request` lets the tests read headers, redirect mode and body as `fetch`
      // would take them. It is recorded before `answer` runs, so a request whose answer fails is
      // still in `sent`.
      fetch: async (url, init) => {
        const request = new Request(url, init);
        sent.push(request);
        return answer(request);
      },
    },
    deviceId: () => 'this-computer',
    afterSwitch,
  });
  await saveSession('held');
});

/** A page's request for a path of the private origin. */
function ask(path: string, request?: RequestInit): Promise<Response> {
  // `app:` is no scheme of the web, so the parser leaves a `\` in the path as it is. The tests on
  // odd paths depend on that.
  const url = `app://varno${path}`;
  return forward(new Request(url, request), new URL(url), signedOut);
}

/**
 * Gives a new response at each call, since a body can be read only once.
 */
const refusal = (code: string) => Response.json({ error: { code } }, { status: 401 });

describe('a forwarded request', () => {
  it('carries the token and what the page sent, but nothing that only the browser may speak for', async () => {
    const headers = {
      cookie: 'a=1',
      origin: 'app://varno',
      referer: 'app://varno/app',
      'x-varno-device': 'made up',
      'x-ketto-request': '1',
      'x-file-name': 'plan.pdf',
    };
    // The bytes 0, 255, 1 are not valid UTF-8 and would come out changed if the body were passed
    // on as text. The `%20` must survive as well: only the path is rewritten, never the query.
    await ask('/api/v1/files?a=b%20c', { method: 'post', headers, body: new Uint8Array([0, 255, 1]) });
    const [request] = sent;
    expect(request?.url).toBe('http://127.0.0.1:4310/api/v1/files?a=b%20c');
    expect(request?.credentials).toBe('omit');
    // Compares the whole set, so a header that slips through fails the test even if nobody thought
    // of its name.
    expect(Object.fromEntries(request?.headers ?? [])).toEqual({
      authorization: 'Bearer held',
      'x-ketto-request': '1',
      'x-file-name': 'plan.pdf',
    });
    expect(new Uint8Array((await request?.arrayBuffer()) ?? [])).toEqual(new Uint8Array([0, 255, 1]));
  });

  // The device is named only if the path is exactly `/api/v1/events` and the held token is used.
  // The second row would catch a check by prefix, the third a page that brings its own token.
  it.each([
    ['/api/v1/events?x=1', {}, 'Bearer held', 'this-computer'],
    ['/api/v1/events/old', {}, 'Bearer held', null],
    ['/api/v1/events', { authorization: 'Bearer own' }, 'Bearer own', null],
  ])('names this computer on its own live stream alone: %s', async (path, headers, token, device) => {
    await ask(path, { headers });
    expect(sent[0]?.headers.get('authorization')).toBe(token);
    expect(sent[0]?.headers.get('x-varno-device')).toBe(device);
  });
});

describe('an answer of 401', () => {
  // The last column is the token held afterwards. Only the first row meets every condition for
  // dropping it; each other row breaks a single one.
  it.each([
    ['the held token is no longer known', '/api/v1/me', 'signed_out', {}, undefined],
    ['the page shall ask for the second factor', '/api/v1/me', 'mfa_required', {}, 'held'],
    ['the path is not of the app', '/api/auth/native/token', 'signed_out', {}, 'held'],
    ['the page sent a token of its own', '/api/v1/me', 'signed_out', { authorization: 'Bearer own' }, 'held'],
  ])('%s', async (_why, path, code, headers, left) => {
    answer = () => refusal(code);
    const response = await ask(path, { headers });
    // The page can still read the body although the error code was taken from it, because
    // `errorCode` reads a clone.
    expect(await response.json()).toEqual({ error: { code } });
    expect(sessionToken()).toBe(left);
    expect(signedOut).toHaveBeenCalledTimes(left ? 0 : 1);
  });

  it('changes nothing when the person has signed in again meanwhile', async () => {
    // The token changes while the request is under way: it was sent with `held`, but `newer` is
    // held when the 401 arrives. The refusal concerns the old one, so the new one stays.
    answer = async () => {
      await saveSession('newer');
      return refusal('signed_out');
    };
    await ask('/api/v1/me');
    expect(sessionToken()).toBe('newer');
    expect(signedOut).not.toHaveBeenCalled();
  });

  it('tells nobody when nobody was signed in', async () => {
    await saveSession(undefined);
    answer = () => refusal('signed_out');
    await ask('/api/v1/me');
    expect(sent[0]?.headers.has('authorization')).toBe(false);
    expect(signedOut).not.toHaveBeenCalled();
  });
});

it('never leaves the paths of the api, nor follows the server to another site', async () => {
  // Read as a web address, `/api/..\halvo-account` becomes `/halvo-account`. It no longer begins
  // with `/api/` and gets a 404 before anything is sent.
  expect((await ask('/api/..\\halvo-account')).status).toBe(404);
  expect(sent).toEqual([]);
  await ask('/api/v1/me');
  expect(sent[0]?.redirect).toBe('manual');
});

describe('an answer to the page', () => {
  it('arrives piece by piece, without what was only meant for this process', async () => {
    // The stream's constructor calls `start` at once, so `server` is set before it is used below.
    let server!: ReadableStreamDefaultController<Uint8Array>;
    const headers = {
      'content-type': 'text/event-stream',
      'content-length': '3',
      'content-encoding': 'gzip',
      'set-cookie': 'a=1',
    };
    const stream = new ReadableStream<Uint8Array>({ start: (controller) => void (server = controller) });
    answer = () => new Response(stream, { headers, status: 206 });
    const response = await ask('/api/v1/events');
    expect(response.status).toBe(206);
    expect(Object.fromEntries(response.headers)).toEqual({ 'content-type': 'text/event-stream' });
    const reader = response.body?.getReader();
    // The piece is added only after `ask` has resolved, and the stream is never closed. Were the
    // body collected first, the test would hang here.
    server.enqueue(new TextEncoder().encode('one'));
    expect(new TextDecoder().decode((await reader?.read())?.value)).toBe('one');
  });

  it.each([204, 304])('has no body with status %i', async (status) => {
    answer = () => new Response(null, { status });
    // This path is chosen because a 204 counts as success and goes through `keepNewToken`. The
    // empty body is read as null and written as the text `null`, and `Response` throws when a 204
    // is given any body.
    const response = await ask('/api/v1/me/active-organization', { method: 'POST' });
    expect([response.status, response.body]).toEqual([status, null]);
  });
});

describe('changing the organization', () => {
  const PATH = '/api/v1/me/active-organization';
  const change = (path = PATH) => ask(path, { method: 'POST', body: '{}' });

  // All three spellings reach the server as the same path: `%61` is `a`, `%2d` is `-`, and `\`
  // becomes `/`. If the path were compared as the page wrote it, the last two would hand the new
  // token to the page.
  it.each([PATH, '/api/v1/me/%61ctive%2dorganization', '/api/v1/me\\active-organization'])(
    'keeps the new token from the page: %s',
    async (path) => {
      answer = () => Response.json({ access_token: 'next', name: 'Bakery' });
      expect(await (await change(path)).json()).toEqual({ name: 'Bakery' });
      expect(new URL(sent[0]?.url ?? '').pathname).toBe(PATH);
      expect(sessionToken()).toBe('next');
      expect(afterSwitch).toHaveBeenCalledOnce();
    },
  );

  // Text that is no JSON is read as null, and the page gets the JSON `null` in its place.
  it.each([
    ['an answer without a token', Response.json({ name: 'Bakery' }), { name: 'Bakery' }],
    ['an answer that is no JSON', new Response('Fine.'), null],
  ])('leaves the token as it is after %s', async (_what, given, shown) => {
    answer = () => given;
    expect(await (await change()).json()).toEqual(shown);
    expect(sessionToken()).toBe('held');
  });

  it('signs nobody in who has signed out meanwhile', async () => {
    answer = async () => {
      await saveSession(undefined);
      return Response.json({ access_token: 'next' });
    };
    // The token is taken out of the answer even when it is not kept.
    expect(await (await change()).json()).toEqual({});
    expect(sessionToken()).toBeUndefined();
  });
});

it('signs out here even when the server cannot be reached', async () => {
  answer = () => Promise.reject(new TypeError('net::ERR_CONNECTION_REFUSED'));
  await signOut();
  // The token has to be read before the session is cleared, or the server would not learn which
  // session to end.
  expect(sent[0]?.headers.get('authorization')).toBe('Bearer held');
  expect(sessionToken()).toBeUndefined();
});
