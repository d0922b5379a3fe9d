/*
 * Runs `phoneFetch` and the held token against a fake server and a fake phone. The stubbed `fetch`
 * notes each request in `asked` and answers it from `answers`, so a test sets its answers first
 * and then looks at what was sent and which token is left. Before each test both are emptied and
 * the token `first` is held.
 */
import { beforeEach, expect, test, vi } from 'vitest';
import { PUBLIC_SERVER } from '#shared/vocabulary/public-server.ts';
import { installPhone } from './testing.ts';

type Asked = { address: string; method: string; token: string | null };

let asked: Asked[];
/** What the server answers, by method and path. */
let answers: Record<string, (token: string | null) => Response | Promise<Response>>;

// Has to stand before the import of `phone-fetch.ts`, which binds `window.fetch` as it loads and
// would otherwise keep the real one.
vi.stubGlobal('fetch', (address: string, { method = 'GET', headers }: RequestInit = {}) => {
  const token = new Headers(headers).get('authorization')?.replace('Bearer ', '') ?? null;
  asked.push({ address, method, token });
  // A POST to the server's `/api/v1/tasks` is looked up as `POST /tasks`. What has no entry gets
  // an empty object with status 200.
  const answer = answers[`${method} ${address.replace(`${PUBLIC_SERVER}/api/v1`, '')}`];
  return Promise.resolve(answer ? answer(token) : Response.json({}));
});
const phone = installPhone('ios');
const { heldToken, holdToken, loadToken } = await import('./session.ts');
const { phoneFetch, switchOrganization } = await import('./phone-fetch.ts');
const signedOut = vi.fn<() => void>();
addEventListener('varno:signed-out', signedOut);

beforeEach(async () => {
  asked = [];
  answers = {};
  signedOut.mockClear();
  await holdToken('first');
});

/**
 * Without a code the JSON leaves the field out, which `phoneFetch` treats like a session that has
 * ended.
 */
const refused = (code?: string) => Response.json({ error: { code } }, { status: 401 });

test('what pages ask of /api/ goes to the server with the held token, and nothing else does', async () => {
  await phoneFetch('/api/v1/people');
  await phoneFetch('/api/v1/people', { headers: { Authorization: 'Bearer another' } });
  await phoneFetch('/sounds/ping.mp3');
  expect(asked).toEqual([
    { address: `${PUBLIC_SERVER}/api/v1/people`, method: 'GET', token: 'first' },
    { address: `${PUBLIC_SERVER}/api/v1/people`, method: 'GET', token: 'another' },
    { address: '/sounds/ping.mp3', method: 'GET', token: null },
  ]);
});

test.each([
  ['an unknown session', () => refused('signed_out'), null],
  ['an answer without a reason', () => new Response('', { status: 401 }), null],
  ['a missing authenticator', () => refused('mfa_required'), 'first'],
])('%s', async (_, answer, held) => {
  answers['GET /people'] = answer;
  expect((await phoneFetch('/api/v1/people')).status).toBe(401);
  expect(heldToken()).toBe(held);
  // A token that is gone goes with one event and an empty store on the phone. A missing
  // authenticator leaves all three as they were.
  expect(signedOut).toHaveBeenCalledTimes(held ? 0 : 1);
  expect(phone.safe.size).toBe(held ? 1 : 0);
});

test('another session’s refusal signs nobody out', async () => {
  // `phoneFetch` takes no held token when the caller brings a header, so it hands this 401 back
  // untouched.
  answers['GET /people'] = () => refused();
  await phoneFetch('/api/v1/people', { headers: { Authorization: 'Bearer another' } });
  expect(heldToken()).toBe('first');
});

test('after a switch that crosses it, reading goes on with the new token; what was written is not sent to the other company', async () => {
  // The switch stays unanswered until both requests have gone out with `first`. Their 401 then has
  // to wait for the new token before anything is decided.
  const { promise, resolve } = Promise.withResolvers<Response>();
  answers['POST /me/active-organization'] = () => promise;
  answers['GET /tasks'] = (token) => (token === 'first' ? refused() : Response.json(token));
  answers['POST /tasks'] = () => refused();
  const switched = switchOrganization('other');
  const [read, written] = [
    phoneFetch('/api/v1/tasks'),
    phoneFetch('/api/v1/tasks', { method: 'POST', body: '{}' }),
  ];
  resolve(Response.json({ access_token: 'second' }));
  expect(await switched).toBe(true);
  expect(await (await read).json()).toBe('second');
  expect((await written).status).toBe(401);
  // The GET is asked again with `second`, but the POST must reach the server just once.
  expect(asked.filter(({ method, address }) => method === 'POST' && address.endsWith('/tasks'))).toHaveLength(
    1,
  );
  expect(heldToken()).toBe('second');
  expect(signedOut).not.toHaveBeenCalled();
});

// Each switch waits for those under way and only then reads the held token. So `first` becomes
// `after first`, then `after after first`, then the value expected below. Sent side by side, all
// three would carry `first`.
test('of several switches at once each begins with the token of the one before, so the last one stays', async () => {
  answers['POST /me/active-organization'] = (token) => Response.json({ access_token: `after ${token}` });
  expect(await Promise.all(['a', 'b', 'c'].map(switchOrganization))).toEqual([true, true, true]);
  expect(heldToken()).toBe('after after after first');
});

test('a phone that is locked at the start gives its token once it is open', async () => {
  await holdToken(null);
  vi.useFakeTimers();
  phone.answers['SecureStorage.internalGetItem'] = () => {
    throw { message: 'Locked', code: 'osError' };
  };
  phone.state.isActive = false;
  const loaded = loadToken();
  // Time is faked, so this second passes at once. The token must still be missing while the store
  // refuses.
  await vi.advanceTimersByTimeAsync(1000);
  expect(heldToken()).toBeNull();
  // The store holds JSON, hence the quotes inside the text.
  phone.answers['SecureStorage.internalGetItem'] = () => ({ data: '"kept"' });
  phone.state.isActive = true;
  phone.tell('App', 'appStateChange', { isActive: true });
  await vi.advanceTimersByTimeAsync(1000);
  await loaded;
  expect(heldToken()).toBe('kept');
  vi.useRealTimers();
});
