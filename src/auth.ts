/** Signing in, and connecting a mailbox, through the system's browser, which comes back with a link of the app. */
import { createHash, randomBytes } from 'node:crypto';
import { shell } from 'electron';
import type { SignInResult } from '#shared/desktop-bridge.ts';
import type { SignInIntent } from '#shared/vocabulary/sign-in.ts';
import { varnoFetch } from './api.ts';
import { saveSession, sessionToken } from './session.ts';
import { isMac, isWindows, LINK_SCHEME, settings } from './settings.ts';

const WAIT_MS = 10 * 60_000;

/** Over a safe connection the browser first shows a page of the server, which opens the link. */
const REDIRECT =
  settings.signInRedirect ??
  (settings.server.startsWith('https://') ? `${settings.server}/app/desktop-auth` : `${LINK_SCHEME}://auth`);

const DEVICE = isMac ? 'your Mac' : isWindows ? 'your Windows computer' : 'your Linux computer';

const failed = (message: string, canceled = false): SignInResult => ({ ok: false, canceled, message });
const CANCELLED = failed('Signing in was cancelled.', true);
const UNFINISHED = failed('Signing in did not finish. Try again.');
const NO_BROWSER = failed('Your browser could not be opened.');
const NO_SERVER = failed('Could not reach Halvo Varno. Check your connection and try again.');

/** The hosts of the links that the browser comes back with. */
type Way = 'auth' | 'mail-connect';

/** `state` tells the own sign-in's link from any other. A mailbox's state is compared by the server. */
type Wait = { state?: string; end: (link?: URL) => void; link: Promise<URL | undefined> };

const waits = new Map<string, Wait>();

/** Only the newest of its kind waits. */
function startWait(way: Way, state?: string): Wait {
  waits.get(way)?.end();
  const { promise: link, resolve } = Promise.withResolvers<URL | undefined>();
  const end = (found?: URL) => {
    clearTimeout(timer);
    if (waits.get(way) === wait) waits.delete(way);
    resolve(found);
  };
  const timer = setTimeout(end, WAIT_MS);
  const wait = { state, end, link };
  waits.set(way, wait);
  return wait;
}

/** Ends what waits for the browser, as if the person had broken it off there. */
export function cancelSignIn(): void {
  for (const { end } of waits.values()) end();
}

/** Whether the link ended a wait. Anyone can make such a link. */
export function takeAuthLink(link: string): boolean {
  const url = URL.canParse(link) ? new URL(link) : undefined;
  const wait = url?.protocol === `${LINK_SCHEME}:` ? waits.get(url.host) : undefined;
  const state = url?.searchParams.get('state');
  if (!wait || !state || state !== (wait.state ?? state)) return false;
  wait.end(url);
  return true;
}

/** The authorization code flow with PKCE (RFC 7636). */
export async function signIn(intent: SignInIntent = 'login'): Promise<SignInResult> {
  const verifier = randomBytes(32).toString('base64url');
  const state = randomBytes(16).toString('base64url');
  const query = new URLSearchParams({
    redirect_uri: REDIRECT,
    state,
    code_challenge: createHash('sha256').update(verifier).digest('base64url'),
    code_challenge_method: 'S256',
    intent,
    device: DEVICE,
  });
  const wait = startWait('auth', state);
  try {
    await shell.openExternal(`${settings.server}/api/auth/native/start?${query}`);
  } catch {
    wait.end();
    return NO_BROWSER;
  }
  const answer = (await wait.link)?.searchParams;
  if (!answer || answer.get('error')) return CANCELLED;
  return redeem(answer.get('code'), verifier);
}

/** Turns the code into a session that this app holds. */
async function redeem(code: string | null, verifier: string): Promise<SignInResult> {
  const request = {
    method: 'POST',
    headers: { 'content-type': 'application/json' },
    body: JSON.stringify({
      grant_type: 'authorization_code',
      code,
      code_verifier: verifier,
      redirect_uri: REDIRECT,
    }),
    token: null,
  };
  const answer = await varnoFetch('/api/auth/native/token', request).catch(() => undefined);
  if (!answer) return NO_SERVER;
  try {
    const { access_token: token } = (await answer.json()) as { access_token?: string };
    if (!answer.ok || !token) return UNFINISHED;
    const before = sessionToken();
    const saved = saveSession(token);
    if (before && before !== token) endOldSession(before);
    await saved;
    return { ok: true };
  } catch {
    return UNFINISHED;
  }
}

function endOldSession(token: string): void {
  const headers = { 'x-ketto-request': '1' };
  varnoFetch('/api/v1/session/logout', { method: 'POST', headers, token }).catch(() => {});
}

/** The server itself stands in for providers where it knows none, and on one's own computer it needs no certificate. */
const isProviderPage = (address: string) =>
  URL.canParse(address) &&
  (address.startsWith('https://') || new URL(address).origin === new URL(settings.server).origin);

/** Asks for a provider's consent. Answers what the provider said, or nothing when it did not come to that. */
export async function connectMailbox(startUrl: string): Promise<Record<string, string> | null> {
  if (!isProviderPage(startUrl)) return null;
  const wait = startWait('mail-connect');
  // A browser that cannot be opened brings no answer either.
  await shell.openExternal(new URL(startUrl).href).catch(() => wait.end());
  const link = await wait.link;
  return link ? Object.fromEntries(link.searchParams) : null;
}
