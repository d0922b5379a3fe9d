/**
 * Signing in through the Halvo Account service, and out again.
 *
 * account-visit.ts    the way there and back; organizations.ts: where it leads
 * app-sign-in.ts      the same for the desktop and the phone app; frames.ts: for pages in a frame of the CRM
 * approvals.ts        confirming on one device that one signs in on another
 * sessions.ts         how long they last; side-routes.ts: what phones hold beside theirs
 */
import { accountOfToken } from '#server/core/accounts.ts';
import type { Domain } from '#server/core/domain.ts';
import { accountRoute, openRoute, sessionToken } from '#server/core/routes.ts';
import { sideSessionTables } from '#server/core/side-sessions.ts';
import { signInIntentOf } from '#shared/vocabulary/sign-in.ts';
import { accountAnswer, visitAccount, visitIsOver } from './account-visit.ts';
import { appSignInRoutes, FOR_THE_APP, signInApp } from './app-sign-in.ts';
import { approvalRoutes } from './approvals.ts';
import { browserOf, redirect } from './browser.ts';
import { frameRoutes } from './frames.ts';
import { onlyOrganizationOf } from './organizations.ts';
import { leave } from './public/leave.ts';
import { beginSession, noSessionCookie, sessionCookie, stayRoute } from './sessions.ts';
import { sideRoutes } from './side-routes.ts';

export const domain: Domain = {
  name: 'sign-in',
  tables: sideSessionTables,
  notExported: ['sideSessions'],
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
      const token = beginSession(
        userId,
        again ? again.organizationId : onlyOrganizationOf(userId),
        authenticator || again?.authenticator,
        undefined,
        browserOf(request),
      );
      if (before) leave(before.sessionId);
      return redirect(ownPath(returnTo), sessionCookie(token), visitIsOver(request));
    }),
    accountRoute('POST', '/session/logout', {}, ({ account, request }) => {
      leave(account.sessionId);
      const headers = { 'set-cookie': noSessionCookie(request) };
      return Response.json({ redirectTo: '/signed-out' }, { headers });
    }),
    stayRoute,
    ...sideRoutes,
    ...appSignInRoutes,
    ...frameRoutes,
    ...approvalRoutes,
  ],
};

/** A path of this server, so that no link can use the sign-in to lead people elsewhere. */
function ownPath(path: string | null): string {
  return path && /^\/(?![/\\])/.test(path) && !/[\r\n\t]/.test(path) ? path : '/app';
}
