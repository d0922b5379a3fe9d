/** Signing in through the Halvo Account service, and out again. */
import { randomBytes } from 'node:crypto';
import { accountOfToken, endSession, startSession } from '#server/core/accounts.ts';
import { get, sql } from '#server/core/database.ts';
import type { Domain } from '#server/core/domain.ts';
import { closeStreamsOf } from '#server/core/live-events.ts';
import { accountRoute, openRoute, SESSION_COOKIE, sessionToken } from '#server/core/routes.ts';
import { settings } from '#server/core/settings.ts';
import { redeemCode, signInPage } from '#server/outside/halvo-account/index.ts';

/** Ties the answer of the account service to the browser that asked, and remembers where it was going. */
const SIGN_IN_COOKIE = 'varno_sign_in';

export const signIn: Domain = {
  name: 'sign-in',
  routes: [
    openRoute('GET', '/api/auth/login', (request) => {
      const query = new URL(request.url).searchParams;
      const state = randomBytes(18).toString('base64url');
      const value = `${state}.${encodeURIComponent(ownPath(query.get('returnTo')))}`;
      const page = signInPage(state, query.get('intent') ?? 'login');
      return redirect(page, cookie(SIGN_IN_COOKIE, value, '/api/auth', 600));
    }),
    openRoute('GET', '/api/auth/callback', (request) => {
      const answer = new URL(request.url).searchParams;
      const [, state, returnTo = ''] =
        /^([^.]+)\.(.*)$/.exec(cookieValue(request, SIGN_IN_COOKIE) ?? '') ?? [];
      const signedIn = state && answer.get('state') === state && redeemCode(answer.get('code') ?? '');
      if (!signedIn) return redirect('/sign-in-problem');
      const { userId, authenticator } = signedIn;
      const before = accountOfToken(sessionToken(request) ?? '');
      const again = before?.userId === userId ? before : undefined;
      const token = startSession(
        userId,
        again ? again.organizationId : onlyOrganizationOf(userId),
        authenticator || again?.authenticator,
      );
      if (before) leave(before.sessionId);
      return redirect(
        ownPath(decodeURIComponent(returnTo)),
        cookie(SESSION_COOKIE, token, '/', 60 * 60 * 24 * 30),
        cookie(SIGN_IN_COOKIE, '', '/api/auth', 0),
      );
    }),
    accountRoute('POST', '/session/logout', {}, ({ account }) => {
      leave(account.sessionId);
      const headers = { 'set-cookie': cookie(SESSION_COOKIE, '', '/', 0) };
      return Response.json({ redirectTo: '/signed-out' }, { headers });
    }),
  ],
};

/** Ends a session. Its open pages connect again, and find out who they belong to now. */
function leave(sessionId: string): void {
  endSession(sessionId);
  closeStreamsOf(sessionId);
}

/** A path of this server, so that no link can use the sign-in to lead people elsewhere. */
function ownPath(path: string | null): string {
  return path && /^\/(?![/\\])/.test(path) && !/[\r\n\t]/.test(path) ? path : '/app';
}

function onlyOrganizationOf(userId: string): string | null {
  const row = get<{ organizationId: string; count: number }>(
    sql`select organizationId, count(*) as count from memberships where userId = ${userId}`,
  );
  return row?.count === 1 ? row.organizationId : null;
}

function cookie(name: string, value: string, path: string, seconds: number): string {
  const secure = settings.http2 ? '; Secure' : '';
  return `${name}=${value}; Path=${path}; Max-Age=${seconds}; HttpOnly; SameSite=Lax${secure}`;
}

function cookieValue(request: Request, name: string): string | undefined {
  return new RegExp(`(?:^|; *)${name}=([^;]+)`).exec(request.headers.get('cookie') ?? '')?.[1];
}

function redirect(location: string, ...cookies: string[]): Response {
  const headers = new Headers({ location, 'cache-control': 'no-store' });
  for (const value of cookies) headers.append('set-cookie', value);
  return new Response(null, { status: 303, headers });
}
