/** Signing in through the Halvo Account service, and out again. */
import { accountOfToken, endSession, startSession } from '#server/core/accounts.ts';
import { write } from '#server/core/database.ts';
import type { Domain } from '#server/core/domain.ts';
import { closeStreamsOf } from '#server/core/event-streams.ts';
import { accountRoute, openRoute, SESSION_COOKIE, sessionToken } from '#server/core/routes.ts';
import { dropPushDevices } from '#server/domains/live/public/push-devices.ts';
import { signInIntentOf } from '#shared/vocabulary/sign-in.ts';
import { accountAnswer, visitAccount, visitIsOver } from './account-visit.ts';
import { appSignInRoutes, FOR_THE_APP, signInApp } from './app-sign-in.ts';
import { cookie, redirect } from './browser.ts';
import { onlyOrganizationOf } from './organizations.ts';

export const domain: Domain = {
  name: 'sign-in',
  routes: [
    openRoute('GET', '/api/auth/login', (request) => {
      const query = new URL(request.url).searchParams;
      return visitAccount(signInIntentOf(query.get('intent')), ownPath(query.get('returnTo')));
    }),
    openRoute('GET', '/api/auth/callback', (request) => {
      const person = accountAnswer(request);
      if (!person) return redirect('/sign-in-problem');
      if (person.purpose === FOR_THE_APP) return signInApp(request, person);
      const { userId, authenticator, purpose: returnTo } = person;
      const before = accountOfToken(sessionToken(request) ?? '');
      const again = before?.userId === userId ? before : undefined;
      const token = startSession(
        userId,
        again ? again.organizationId : onlyOrganizationOf(userId),
        authenticator || again?.authenticator,
      );
      if (before) leave(before.sessionId);
      return redirect(
        ownPath(returnTo),
        cookie(SESSION_COOKIE, token, '/', 60 * 60 * 24 * 30),
        visitIsOver(),
      );
    }),
    accountRoute('POST', '/session/logout', {}, ({ account }) => {
      leave(account.sessionId);
      const headers = { 'set-cookie': cookie(SESSION_COOKIE, '', '/', 0) };
      return Response.json({ redirectTo: '/signed-out' }, { headers });
    }),
    ...appSignInRoutes,
  ],
};

/** Ends a session. Its open pages connect again, and find out who they belong to now. */
function leave(sessionId: string): void {
  write(() => {
    dropPushDevices(sessionId);
    endSession(sessionId);
  });
  closeStreamsOf(sessionId);
}

/** A path of this server, so that no link can use the sign-in to lead people elsewhere. */
function ownPath(path: string | null): string {
  return path && /^\/(?![/\\])/.test(path) && !/[\r\n\t]/.test(path) ? path : '/app';
}
