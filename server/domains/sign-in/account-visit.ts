/** The way to the Halvo Account service and back. */
import { randomBytes } from 'node:crypto';
import { cookie } from '#server/core/requests/cookies.ts';
import { cookieValue } from '#server/core/routes.ts';
import { redeemCode, signInPage } from '#server/outside/halvo-account/visits.ts';
import type { SignInIntent } from '#shared/vocabulary/sign-in.ts';
import { redirect } from './browser.ts';

/**
 * Ties the answer of the account service to the browser that asked, and remembers what it asked for. Each visit has a cookie
 * of its own: people open several pages at once, and sign in on any of them.
 */
const COOKIE = 'varno_sign_in_';
const PATH = '/api/auth';

export function visitAccount(intent: SignInIntent, purpose: string, ...cookies: string[]): Response {
  const state = randomBytes(18).toString('base64url');
  return redirect(
    signInPage(state, intent),
    cookie(COOKIE + state, encodeURIComponent(purpose), PATH, 600),
    ...cookies,
  );
}

/** Who signed in there, and for what; nothing when this browser did not ask. */
export function accountAnswer(request: Request) {
  const purpose = cookieValue(request, cookieOf(request));
  const person = purpose && redeemCode(new URL(request.url).searchParams.get('code') ?? '');
  return person ? { ...person, purpose: decodeURIComponent(purpose) } : undefined;
}

export const visitIsOver = (request: Request) => cookie(cookieOf(request), '', PATH, 0);

function cookieOf(request: Request): string {
  const state = new URL(request.url).searchParams.get('state') ?? '';
  return COOKIE + (/^[\w-]+$/.test(state) ? state : '');
}
