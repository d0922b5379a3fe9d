/** Every request to the server: the pages', which are forwarded with the held token, and the main process's own. */
import type { Session } from 'electron';
import { saveSession, sessionToken } from './session.ts';
import { settings } from './settings.ts';

/** Without a `token` the held one is sent, with null none. */
type ServerRequest = RequestInit & { token?: string | null };

type Hooks = {
  /** A session of its own, kept in memory: none of the pages' cookies ever travels along. */
  apiSession: Pick<Session, 'fetch'>;
  /** What the server calls this computer. */
  deviceId: () => string;
  /** Runs once another organization's token is held. */
  afterSwitch: () => unknown;
};

/** Headers that only the browser or this process may speak for. */
const NOT_FORWARDED = ['cookie', 'origin', 'referer', 'x-varno-device'];
/** The body that a page gets is neither packed nor as long as the server's, and cookies are none of its business. */
const NOT_ANSWERED = ['content-encoding', 'content-length', 'set-cookie'];
const WITHOUT_BODY = [204, 205, 304];

let hooks: Hooks;

/** Comes before the first request. */
export function forwardWith(given: Hooks): void {
  hooks = given;
}

export function varnoFetch(
  path: string,
  { token = sessionToken(), ...request }: ServerRequest = {},
): Promise<Response> {
  const headers = new Headers(request.headers);
  if (token && !headers.has('authorization')) headers.set('authorization', `Bearer ${token}`);
  return hooks.apiSession.fetch(settings.server + path, {
    ...request,
    headers,
    credentials: 'omit',
    // What another site answers must never show as a page of the app's own.
    redirect: 'manual',
    bypassCustomProtocolHandlers: true,
  });
}

/** The server's name for what went wrong. The answer can still be read. */
export async function errorCode(answer: Response): Promise<string | undefined> {
  const code = ((await readJson(answer.clone())) as { error?: { code?: unknown } } | null)?.error?.code;
  return typeof code === 'string' ? code : undefined;
}

/** Answers a page's request for a path under `/api/`. */
export async function forward(request: Request, url: URL, signedOut: () => void): Promise<Response> {
  const pathname = serverPath(url.pathname);
  if (!pathname.startsWith('/api/')) return new Response('Not found', { status: 404 });
  const headers = without(request.headers, NOT_FORWARDED);
  const token = headers.has('authorization') ? undefined : sessionToken();
  if (pathname === '/api/v1/events' && token) headers.set('x-varno-device', hooks.deviceId());
  const method = request.method.toUpperCase();
  const body = ['GET', 'HEAD'].includes(method) ? undefined : await request.arrayBuffer();
  const { signal } = request;
  const answer = await varnoFetch(pathname + url.search, {
    method,
    headers,
    body,
    signal,
    token: token ?? null,
  });

  if (answer.status === 401 && token && pathname.startsWith('/api/v1/')) {
    const code = await errorCode(answer);
    // The person may have signed in again meanwhile.
    if (code !== 'mfa_required' && token === sessionToken()) await saveSession(undefined).finally(signedOut);
  }
  if (answer.ok && method === 'POST' && pathname === '/api/v1/me/active-organization') {
    return answerPage(answer, JSON.stringify(await keepNewToken(answer)));
  }
  return answerPage(answer, answer.body);
}

/**
 * The path as the server gets it. Addresses of the web read `\` as `/`, which those of the private origin do not, and
 * servers read `%61` as `a`: so that no path passes for another one here, it is written in one way only.
 */
const serverPath = (pathname: string): string =>
  new URL(`http://server${pathname}`).pathname.replace(/%[\da-f]{2}/gi, (escaped) => {
    const character = String.fromCharCode(Number.parseInt(escaped.slice(1), 16));
    return /[\w.~-]/.test(character) ? character : escaped;
  });

/** The server gives a new token for another organization. Answers what the page may know. */
async function keepNewToken(answer: Response): Promise<unknown> {
  const switched = (await readJson(answer)) as { access_token?: string } | null;
  if (!switched?.access_token) return switched;
  const { access_token, ...rest } = switched;
  // Who signed out meanwhile stays signed out.
  if (sessionToken()) {
    await saveSession(access_token);
    hooks.afterSwitch();
  }
  return rest;
}

function answerPage(answer: Response, body: RequestInit['body']): Response {
  const { status, statusText } = answer;
  const headers = without(answer.headers, NOT_ANSWERED);
  return new Response(WITHOUT_BODY.includes(status) ? null : body, { status, statusText, headers });
}

/** Signs out on the server, and here whatever the server says. */
export async function signOut(): Promise<void> {
  const headers = { 'x-ketto-request': '1' };
  await varnoFetch('/api/v1/session/logout', { method: 'POST', headers }).catch(() => {});
  await saveSession(undefined);
}

function without(headers: Headers, names: readonly string[]): Headers {
  const copy = new Headers(headers);
  for (const name of names) copy.delete(name);
  return copy;
}

async function readJson(answer: Response): Promise<unknown> {
  try {
    return await answer.json();
  } catch {
    return null;
  }
}
