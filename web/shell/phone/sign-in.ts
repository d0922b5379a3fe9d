/** Signing in, signing out and the consents of mail providers, which happen on web pages in a browser inside the app. */
import { App } from '@capacitor/app';
import { Browser } from '@capacitor/browser';
import { sha256 } from '@noble/hashes/sha2.js';
import type { SignInIntent } from '#shared/vocabulary/sign-in.ts';
import { LONG_PATIENCE_MS } from '#web/foundation/api.ts';
import { DEFAULT_SERVER_URL } from '#web/foundation/build-settings.ts';
import { isDeviceOf } from '#web/foundation/device/wipe-device.ts';
import { SignInError } from '#web/foundation/host.ts';
import { UserError } from '#web/foundation/ui/errors.ts';
import { translate } from '#web/foundation/words.ts';
import { clearPhoneFiles } from './kept/clear-files.ts';
import { endOf, isIphone, VarnoAuth } from './native-plugins.ts';
import { hasArrived, sendToServer, webFetch } from './phone-fetch.ts';
import { tearDownPush } from './push/push.ts';
import { forgetPushSessions } from './push/push-sessions.ts';
import { heldToken, holdToken } from './session.ts';
import { readMe } from './tell-phone.ts';

const SIGNED_IN = `${DEFAULT_SERVER_URL}/app/auth`;
/**
 * Where the browser returns after a consent. Both addresses serve as prefixes in `openInBrowser`,
 * so the query behind them does not matter there.
 */
const CONSENTED = `${DEFAULT_SERVER_URL}/app/mail-connect`;
/** Android tells that its browser was closed before it tells which address was opened. */
const CLOSED_MS = 1500;

/**
 * The second argument comes back as `canceled`, by which `askConsent` tells a person who gave up
 * from a failure.
 */
const cancelled = () => new SignInError(translate('Signing in was cancelled.'), true);
const unfinished = () => new SignInError(translate('Signing in did not finish. Try again.'), false);
type Finish = { connected: unknown; again?: boolean } | { connectError: string };

const unreachable = () => translate('Could not reach Halvo Varno. Check your connection and try again.');

/**
 * The verifier stays here while the browser gets only its SHA-256 hash; `exchange` then sends the
 * verifier itself along with the code. A code alone, picked up on its way back, is therefore not
 * enough for a token.
 */
export async function signIn(intent: SignInIntent = 'login'): Promise<void> {
  const [verifier, state] = [randomText(32), randomText(16)];
  const query = new URLSearchParams({
    redirect_uri: SIGNED_IN,
    state,
    code_challenge: asText(sha256(new TextEncoder().encode(verifier))),
    code_challenge_method: 'S256',
    intent,
    device: isIphone ? 'your iPhone' : 'your Android phone',
  });
  const start = `${DEFAULT_SERVER_URL}/api/auth/native/start?${query}`;
  const { searchParams } = await openAuthPage(start, SIGNED_IN, true);
  // Comes before the other parameters are read: an answer that belongs to another attempt must
  // neither cancel this one nor supply its code.
  if (searchParams.get('state') !== state) throw unfinished();
  // Whatever the error says, it counts as cancelled.
  if (searchParams.has('error')) throw cancelled();
  const token = await exchange(searchParams.get('code') ?? '', verifier);
  const before = heldToken();
  // Awaited before the new token is held, so that clearing cannot sweep away what the new session
  // starts to keep. Signing in anew with the same token clears nothing.
  if (before && before !== token) await leaveTo(token, before);
  await holdToken(token);
}

/**
 * Only a request without an answer is reported as unreachable. A body that is not JSON is read as
 * an empty object and ends as unfinished, like a refusal or a missing token.
 */
async function exchange(code: string, code_verifier: string): Promise<string> {
  const grant = { grant_type: 'authorization_code', code, code_verifier, redirect_uri: SIGNED_IN };
  const answer = await webFetch(`${DEFAULT_SERVER_URL}/api/auth/native/token`, {
    method: 'POST',
    credentials: 'omit',
    headers: { 'Content-Type': 'application/json' },
    body: JSON.stringify(grant),
  }).catch(() => null);
  if (!answer) throw new SignInError(unreachable(), false);
  const { access_token } = (await answer.json().catch(() => ({}))) as { access_token?: string };
  if (!answer.ok || !access_token) throw unfinished();
  return access_token;
}

/** What the phone keeps goes with its person. Without an answer nobody knows who it is. */
async function leaveTo(token: string, before: string): Promise<void> {
  // The new token is passed along because the phone still holds the old one at this point.
  const me = await readMe(token);
  if (!me || !isDeviceOf(me.user.id)) await Promise.all([forgetPushSessions(), clearPhoneFiles()]);
  // Nobody waits for this logout. It names the old token itself, since `signIn` replaces the held
  // one right after.
  void hasArrived(sendToServer('/session/logout', { method: 'POST', token: before }));
}

/** Whatever the server says, nobody is signed in on the phone afterwards. */
export async function signOut(): Promise<void> {
  // Goes first, while the token is still held; its result is ignored, so a missing network does
  // not keep anybody signed in.
  await hasArrived(sendToServer('/session/logout', { method: 'POST' }));
  await tearDownPush();
  await holdToken(null);
  await clearPhoneFiles();
  // Loads the pages anew, which drops what the modules hold in memory, and leaves no way back to
  // the page before.
  location.replace('/app');
}

const unconnected = () => new UserError(translate('Connecting did not finish. Try again.'));

/** What the provider said, as it came back; nothing when the person closed the browser. */
export async function askConsent(startUrl: string): Promise<Record<string, string> | undefined> {
  try {
    const back = await openAuthPage(startUrl, CONSENTED, false);
    // If a parameter comes twice, the last one stays.
    return Object.fromEntries(back.searchParams);
  } catch (error) {
    // Only closing the browser is answered quietly; every other failure becomes an error for the
    // person.
    if (error instanceof SignInError && error.canceled) return undefined;
    throw unconnected();
  }
}

/** Answers the query for the mailboxes page, or nothing when the person closed the browser. */
export async function connectMailbox(startUrl: string): Promise<Record<string, string> | undefined> {
  // An error from the provider does not end it here: its parameters are sent on like any others,
  // and the server's answer decides.
  const body = await askConsent(startUrl);
  if (!body) return undefined;
  const sent = { method: 'POST', body, patience: LONG_PATIENCE_MS } as const;
  const answer = await sendToServer('/mail-connect/finish', sent).catch(() => null);
  if (!answer) throw new UserError(unreachable());
  if (!answer.ok) throw unconnected();
  const finish = (await answer.json()) as Finish;
  // A refusal in an ok answer is returned for the page to show, not thrown.
  if (!('connected' in finish)) return { connect_error: finish.connectError };
  // Values of a query are text: `{ connected: 7, again: true }` becomes `{ connected: '7', again:
  // '1' }`, and without `again` that key is left out.
  return { connected: String(finish.connected), ...(finish.again === true && { again: '1' }) };
}

/** Answers the address below `returnAddress` to which the pages led. `isPrivate`: they know nothing of other visits. */
async function openAuthPage(address: string, returnAddress: string, isPrivate: boolean): Promise<URL> {
  try {
    // The `await` keeps a rejection inside this `try`. `isPrivate` has an effect on iPhones only.
    if (!isIphone) return await openInBrowser(address, returnAddress);
    const { url } = await VarnoAuth.signIn({ url: address, redirect: returnAddress, private: isPrivate });
    return new URL(url);
  } catch (error) {
    if (error instanceof SignInError) throw error;
    // The plugin's own code for closing is the only one that counts as cancelled; an address that
    // cannot be parsed ends as unfinished too.
    throw (error as { code?: unknown } | null)?.code === 'canceled' ? cancelled() : unfinished();
  }
}

/**
 * Three things can settle the promise: the return address opens, the browser was closed, or it
 * could not open. The first one wins and later ones change nothing.
 */
async function openInBrowser(address: string, returnAddress: string): Promise<URL> {
  const { promise, resolve, reject } = Promise.withResolvers<URL>();
  let closing: ReturnType<typeof setTimeout> | undefined;
  // Listening starts before the browser opens, so an early answer is not missed. Addresses that do
  // not begin with `returnAddress` are passed over.
  const ends = [
    endOf(App.addListener('appUrlOpen', ({ url }) => url.startsWith(returnAddress) && resolve(new URL(url)))),
    endOf(
      Browser.addListener('browserFinished', () => {
        // Closing only starts a wait: if the address arrives 200 ms later, it still wins. A second
        // event does not start another timer.
        closing ??= setTimeout(() => reject(cancelled()), CLOSED_MS);
      }),
    ),
  ];
  Browser.open({ url: address }).catch(() =>
    reject(new SignInError(translate('The sign-in page could not open.'), false)),
  );
  try {
    return await promise;
  } finally {
    // Runs on success and failure alike; a listener left behind would still hear the addresses of
    // later visits.
    clearTimeout(closing);
    for (const end of ends) end();
  }
}

/**
 * 32 bytes give 43 characters and 16 give 22, once the padding is gone.
 */
const randomText = (bytes: number) => asText(crypto.getRandomValues(new Uint8Array(bytes)));

/**
 * Base64 that fits into an address: `+` and `/` are swapped, and `=` has no entry in the table, so
 * it is dropped. The bytes 251 and 255 give `+/8=` and end as `-_8`.
 */
const asText = (bytes: Uint8Array) =>
  btoa(String.fromCharCode(...bytes)).replace(/[+/=]/g, (sign) => ({ '+': '-', '/': '_' })[sign] ?? '');
