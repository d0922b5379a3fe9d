/**
 * Where the page runs (a browser, the desktop app or the phone app), and what screens ask for without knowing:
 * signing in again, signing out, opening a path, reporting a problem.
 */
import type { DesktopBridge } from '#shared/desktop-bridge.ts';
import type { SignInIntent } from '#shared/vocabulary/sign-in.ts';
import { apiRequest, signInRedirect } from './api.ts';
import { leaveForGood } from './device/ask-before-leaving.ts';
import { wipeDevice } from './device/wipe-device.ts';
import type { NativeHost } from './host/phone-host.ts';
import { signInInPopup } from './host/sign-in-popup.ts';

declare global {
  interface Window {
    varnoDesktop?: DesktopBridge;
    /** The phone app's own object, there before its pages load. */
    Capacitor?: { isNativePlatform?: () => boolean };
  }
  interface WindowEventMap {
    'varno:navigate': Event;
    'varno:report': CustomEvent<ReportRequest>;
    /** The server no longer knows the session that the app held. */
    'varno:signed-out': Event;
    /** The server answered that the person has to sign in first, or to confirm their sign-in. */
    'varno:sign-in-missing': Event;
    /** Another organization became the active one. `goOn`: does what the person wanted there. */
    'varno:org-switched': CustomEvent<{ goOn: () => void }> | Event;
    /** The phone app came to the front. */
    'varno:app-active': Event;
  }
}

/** Null outside of the desktop app. */
export const varnoDesktop = window.varnoDesktop ?? null;

/** Null outside of the phone app. */
export let nativeHost: NativeHost | null = null;

export function setNativeHost(host: NativeHost): void {
  nativeHost = host;
}

/** Known before `nativeHost` is there. */
export const isNativeApp = (): boolean => window.Capacitor?.isNativePlatform?.() ?? false;

/** Inside the desktop or the phone app, which keep the session and sign in by their own means. */
export const isHosted = (): boolean => Boolean(nativeHost ?? varnoDesktop);

/** Inside a frame of another page. */
export const isFramed = (): boolean => window.parent !== window;

/** Why signing in through an app did not work. Nothing is shown for what the person cancelled. */
export class SignInError extends Error {
  override name = 'SignInError';
  readonly canceled: boolean;

  constructor(message: string, canceled: boolean) {
    super(message);
    this.canceled = canceled;
  }
}

export async function bridgeSignIn(intent: SignInIntent): Promise<void> {
  if (nativeHost) await nativeHost.signIn(intent);
  else {
    const result = await varnoDesktop?.signIn(intent);
    if (result && !result.ok) throw new SignInError(result.message, result.canceled);
  }
}

/** Asks for a new sign-in, after which the page loads anew. A frame always comes back to the start page. */
export function askSignIn(intent: SignInIntent, returnTo?: string): void {
  if (isHosted()) {
    bridgeSignIn(intent).then(
      () => location.reload(),
      () => {},
    );
  } else if (isFramed()) signInInPopup(intent);
  else if (afterSignOut) {
    // The page hears that nobody is signed in before the answer comes, which may be lost, or before it has gone.
    wipeDevice();
    leaveForGood(afterSignOut);
  } else signInRedirect(intent, returnTo);
}

/** Where the person goes who signs out on this page. */
let afterSignOut: string | undefined;
addEventListener('pageshow', ({ persisted }) => {
  // Whoever comes back to it with the browser's button may have signed in again.
  if (persisted) afterSignOut = undefined;
});

/** `then`: where the browser goes instead of telling that the person is signed out. */
export async function signOutFromPage(then?: string): Promise<void> {
  afterSignOut = then ?? '/signed-out';
  const next = await endSession();
  wipeDevice();
  // In a frame the app itself asks to sign in again; the page about it leads to where no frame can go.
  if (next) leaveForGood(then ?? (isFramed() ? '/app' : next));
}

/** Answers where to go then; the phone app goes there itself. */
async function endSession(): Promise<string | undefined> {
  if (nativeHost) {
    await nativeHost.signOut();
    return undefined;
  }
  if (varnoDesktop) {
    await varnoDesktop.signOut();
    return '/app';
  }
  try {
    const { redirectTo } = await apiRequest<{ redirectTo: string }>('POST', '/session/logout');
    return redirectTo;
  } catch {
    return '/signed-out';
  }
}

let askedPath: string | null = null;

/** Opens a path of the app from outside of its screens. The newest one asked for counts. */
export function askNavigate(path: string): void {
  askedPath = path;
  window.dispatchEvent(new Event('varno:navigate'));
}

/** The path that was asked for; it is given once. */
export function takeNavigate(): string | null {
  const path = askedPath;
  askedPath = null;
  return path;
}

/** `screenshot`: a picture to send along. */
export type ReportRequest = { screenshot: Blob | null };

/** Opens the sheet for reporting a problem. */
export function askReport(request: ReportRequest = { screenshot: null }): void {
  window.dispatchEvent(new CustomEvent('varno:report', { detail: request }));
}
