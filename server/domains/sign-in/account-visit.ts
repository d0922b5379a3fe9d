/** The way to the Halvo Account service and back. */
import { randomBytes } from 'node:crypto';
import { cookieValue } from '#server/core/routes.ts';
import { redeemCode, signInPage } from '#server/outside/halvo-account/index.ts';
import type { SignInIntent } from '#shared/vocabulary/sign-in.ts';
import { cookie, redirect } from './browser.ts';

/** Ties the answer of the account service to the browser that asked, and remembers what it asked for. */
const COOKIE = 'varno_sign_in';
const PATH = '/api/auth';

export function visitAccount(intent: SignInIntent, purpose: string, ...cookies: string[]): Response {
  const state = randomBytes(18).toString('base64url');
  const value = `${state}.${encodeURIComponent(purpose)}`;
  return redirect(signInPage(state, intent), cookie(COOKIE, value, PATH, 600), ...cookies);
}

/** Who signed in there, and for what; nothing when this browser did not ask. */
export function accountAnswer(request: Request) {
  const answer = new URL(request.url).searchParams;
  const [, state, purpose = ''] = /^([^.]+)\.(.*)$/.exec(cookieValue(request, COOKIE) ?? '') ?? [];
  const person = state && answer.get('state') === state && redeemCode(answer.get('code') ?? '');
  return person ? { ...person, purpose: decodeURIComponent(purpose) } : undefined;
}

export const visitIsOver = () => cookie(COOKIE, '', PATH, 0);
