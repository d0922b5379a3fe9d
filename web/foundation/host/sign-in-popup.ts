/**
 * Signing in beside a page that stands in a frame, where the account service does not show. The frame does not get the cookie of
 * that window, but a code from it, for which the server gives the frame one of its own.
 */
import type { Me } from '#shared/records/me.ts';
import type { SignInIntent } from '#shared/vocabulary/sign-in.ts';
import { apiRequest } from '../api.ts';

export const signInWindowName = 'halvo-varno-sign-in';
export const signInPollMs = 2000;
export const signInGiveUpMs = 10 * 60_000;

/** Whether this window is the pop-up, which closes once the person is signed in. */
export const isSignInPopup = (): boolean => window.name === signInWindowName;

type CodeMessage = { type: 'varno:frame-code'; code: string };

let listening: AbortController | undefined;

/**
 * Browsers allow it only straight from a click: nothing may be awaited before. `whenIn`: this page has a session of its own now.
 * Where it shares the window's, nobody tells: it finds out by asking.
 */
export function openSignInPopup(intent: SignInIntent, whenIn: () => void): void {
  listening?.abort();
  listening = new AbortController();
  const { signal } = listening;
  const take = async ({ origin, data }: MessageEvent<Partial<CodeMessage> | null>) => {
    if (signal.aborted || origin !== location.origin || data?.type !== 'varno:frame-code') return;
    if ((await redeem(data.code)) && !signal.aborted) whenIn();
  };
  addEventListener('message', (event) => void take(event), { signal });
  const query = new URLSearchParams({ intent, returnTo: '/app' });
  window.open(`/api/auth/login?${query}`, signInWindowName, 'popup,width=520,height=720');
}

async function redeem(code: string | undefined): Promise<boolean> {
  const headers = { 'content-type': 'application/json', 'x-ketto-request': '1' };
  const body = JSON.stringify({ code });
  // Without a session the page goes on waiting, and its button opens the window again.
  return fetch('/api/auth/frame', { method: 'POST', headers, body }).then(
    ({ ok }) => ok,
    () => false,
  );
}

/** The end of a sign-in in the pop-up: the page that opened it goes on with the same person. */
export async function handOverSignIn(): Promise<void> {
  const opener = window.opener as Window | null;
  if (!opener) return;
  const { code } = await apiRequest<{ code: string }>('POST', '/session/frame-code');
  opener.postMessage({ type: 'varno:frame-code', code } satisfies CodeMessage, location.origin);
}

let polling: ReturnType<typeof setInterval>;

/** Loads the page anew as soon as the person has another session than now. */
export function signInInPopup(intent: SignInIntent): void {
  const sessionBefore = currentSession();
  openSignInPopup(intent, () => location.reload());
  const giveUpAt = Date.now() + signInGiveUpMs;
  clearInterval(polling);
  polling = setInterval(async () => {
    const session = await currentSession();
    const isNew = session !== undefined && session !== (await sessionBefore);
    if (isNew || Date.now() > giveUpAt) clearInterval(polling);
    if (isNew) location.reload();
  }, signInPollMs);
}

async function currentSession(): Promise<string | undefined> {
  try {
    return (await apiRequest<Me>('GET', '/me')).session.id;
  } catch {
    return undefined;
  }
}
