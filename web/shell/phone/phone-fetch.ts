/**
 * Takes the place of the page's `fetch`: the pages lie on the phone, and what they ask of `/api/` goes to the server with the
 * token that the phone holds.
 */
import { DEFAULT_SERVER_URL } from '#web/foundation/build-settings.ts';
import { heldToken, holdToken } from './session.ts';

/** The web view's own. */
export const webFetch = window.fetch.bind(window);

const SWITCH = '/api/v1/me/active-organization';

/** Changes of the organization that are under way: they bring another token. */
const switches = new Set<Promise<unknown>>();

export async function phoneFetch(input: RequestInfo | URL, init: RequestInit = {}): Promise<Response> {
  if (typeof input !== 'string' || !input.startsWith('/api/')) return webFetch(input, init);
  const method = init.method?.toUpperCase() ?? 'GET';
  const isSwitch = method === 'POST' && input === SWITCH;
  // One after the other: each ends the token before the last one, and the answers may come in any order.
  // oxlint-disable-next-line no-unmodified-loop-condition -- another one may have begun meanwhile
  while (isSwitch && switches.size > 0) await Promise.allSettled(switches);
  const headers = new Headers(init.headers);
  const token = headers.has('authorization') ? null : heldToken();
  if (token) headers.set('authorization', `Bearer ${token}`);
  const asked = webFetch(DEFAULT_SERVER_URL + input, { ...init, headers, credentials: 'omit' });
  const answer = await (isSwitch ? switching(asked, token) : asked);
  if (answer.status !== 401 || !token || !input.startsWith('/api/v1/')) return answer;

  if (!isSwitch) await allSwitched();
  if (heldToken() === token) {
    if ((await codeOf(answer)) !== 'mfa_required') {
      await holdToken(null);
      dispatchEvent(new Event('varno:signed-out'));
    }
    return answer;
  }
  // Reading goes on as who the person is now. What they wrote belongs to where they wrote it, and waits for them there.
  return heldToken() && method === 'GET' ? phoneFetch(input, init) : answer;
}

/** Ends once the new token is held. */
async function switching(asked: Promise<Response>, sent: string | null): Promise<Response> {
  const switched = takeNewToken(asked, sent);
  switches.add(switched);
  try {
    return await switched;
  } finally {
    switches.delete(switched);
  }
}

async function takeNewToken(asked: Promise<Response>, sent: string | null): Promise<Response> {
  const answer = await asked;
  if (!answer.ok) return answer;
  const { access_token } = (await readJson(answer)) as { access_token?: unknown };
  // Who signed out meanwhile stays signed out, and who signed in anew stays that person.
  if (typeof access_token === 'string' && sent && heldToken() === sent) await holdToken(access_token);
  return answer;
}

async function allSwitched(): Promise<void> {
  // Others may begin meanwhile.
  while (switches.size > 0) await Promise.allSettled(switches);
}

async function codeOf(answer: Response): Promise<unknown> {
  const { error } = (await readJson(answer)) as { error?: { code?: unknown } | null };
  return error?.code;
}

/** The answer can still be read. */
async function readJson(answer: Response): Promise<object> {
  try {
    return ((await answer.clone().json()) as object | null) ?? {};
  } catch {
    return {};
  }
}

type Sent = { method: 'POST' | 'PUT'; body?: unknown; token?: string; patience?: number };

/** A dead line must not keep a tap on a notification waiting, or whoever signs out. */
const PATIENCE_MS = 20_000;

/** A change that the phone app itself asks for; `token`: of another session than the one it holds. */
export const sendToServer = (
  path: string,
  { method, body, token, patience = PATIENCE_MS }: Sent,
): Promise<Response> =>
  phoneFetch(`/api/v1${path}`, {
    method,
    signal: AbortSignal.timeout(patience),
    headers: {
      'X-Ketto-Request': '1',
      ...(body !== undefined && { 'Content-Type': 'application/json' }),
      ...(token && { Authorization: `Bearer ${token}` }),
    },
    ...(body !== undefined && { body: JSON.stringify(body) }),
  });

export const hasArrived = (sent: Promise<Response>): Promise<boolean> =>
  sent.then(
    ({ ok }) => ok,
    () => false,
  );

/** Makes another organization the one that the person works in. The page has to follow. */
export const switchOrganization = (organizationId: string): Promise<boolean> =>
  hasArrived(sendToServer('/me/active-organization', { method: 'POST', body: { organizationId } }));
