/**
 * Signing in inside another website's page, such as the CRM's. Browsers keep the cookies of a frame there apart from those of
 * the window in which the person signs in, so that window hands the frame a code, for which it gets a session of its own.
 */
import { z } from 'zod';
import { accountOfToken } from '#server/core/accounts.ts';
import { oneTimeValues } from '#server/core/one-time.ts';
import { Refusal } from '#server/core/refusal.ts';
import { MAX_STRANGER_BYTES, readJson } from '#server/core/requests/bodies.ts';
import {
  accountRoute,
  checked,
  cookieValue,
  openRoute,
  refuseOtherSites,
  SESSION_COOKIE,
  sessionToken,
} from '#server/core/routes.ts';
import { browserOf } from './browser.ts';
import { leave } from './public/leave.ts';
import { beginSession, frameSessionCookie, type HandedSession, sessionLike } from './sessions.ts';

/** It goes from one window to the other. */
const codes = oneTimeValues<HandedSession>(60_000, ({ userId }) => userId);

const codeRule = z.object({ code: z.string() });

export const frameRoutes = [
  accountRoute('POST', '/session/frame-code', {}, ({ account }) => ({
    code: codes.keep(sessionLike(account)),
  })),

  openRoute('POST', '/api/auth/frame', async (request) => {
    refuseOtherSites(request);
    const { code } = checked(codeRule, await readJson(request, MAX_STRANGER_BYTES));
    const session = codes.take(code);
    if (!session) throw new Refusal(400, 'expired', 'That took too long. Sign in again.');
    const before = accountOfToken(sessionToken(request) ?? '');
    // The page around belongs to the same site: the frame has the window's own session already.
    if (before && cookieValue(request, SESSION_COOKIE)) return undefined;
    const { userId, authenticator, recentAuthUntil } = session;
    const { organizationId } = before?.userId === userId ? before : session;
    const token = beginSession(userId, organizationId, authenticator, recentAuthUntil, browserOf(request));
    if (before) leave(before.sessionId);
    return new Response(null, { status: 204, headers: { 'set-cookie': frameSessionCookie(token) } });
  }),
];
