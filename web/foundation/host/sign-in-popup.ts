/** Signing in beside a page that stands in a frame, where the account service does not show. */
import type { Me } from '#shared/records/me.ts';
import type { SignInIntent } from '#shared/vocabulary/sign-in.ts';
import { apiRequest } from '../api.ts';

export const signInWindowName = 'halvo-varno-sign-in';
export const signInPollMs = 2000;
export const signInGiveUpMs = 10 * 60_000;

/** Whether this window is the pop-up, which closes once the person is signed in. */
export const isSignInPopup = (): boolean => window.name === signInWindowName;

/** Browsers allow it only straight from a click: nothing may be awaited before. */
export function openSignInPopup(intent: SignInIntent): void {
  const query = new URLSearchParams({ intent, returnTo: '/app' });
  window.open(`/api/auth/login?${query}`, signInWindowName, 'popup,width=520,height=720');
}

let polling: ReturnType<typeof setInterval>;

/** Loads the page anew as soon as the person has another session than now. */
export function signInInPopup(intent: SignInIntent): void {
  const sessionBefore = currentSession();
  openSignInPopup(intent);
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
