/** Sessions last as long as somebody uses them. */
import { type Account, accountOfToken, SESSION_LIFE_MS, startSession } from '#server/core/accounts.ts';
import { fromNow, now, nowInMs } from '#server/core/clock.ts';
import { get, run, sql, write } from '#server/core/database.ts';
import { dueJob, schedule } from '#server/core/jobs.ts';
import { cookie } from '#server/core/requests/cookies.ts';
import {
  bearerToken,
  cookieValue,
  FRAME_COOKIE,
  route,
  SESSION_COOKIE,
  sessionToken,
} from '#server/core/routes.ts';
import { frameCookie } from './browser.ts';
import { leave } from './public/leave.ts';

/** Begins a session and answers its token. */
export function beginSession(...session: Parameters<typeof startSession>): string {
  return write(() => {
    const token = startSession(...session);
    const sessionId = accountOfToken(token)?.sessionId ?? '';
    schedule(endUnused, fromNow(SESSION_LIFE_MS), { sessionId });
    return token;
  });
}

/** What a code stands for by which somebody goes on elsewhere. */
export type HandedSession = {
  userId: string;
  organizationId: string | null;
  authenticator: boolean;
  recentAuthUntil?: string | null;
};

/** The other place gets no more than this one has: the person did not prove again who they are. */
export function sessionLike({ sessionId, userId, organizationId, authenticator }: Account): HandedSession {
  const row = get<{ recentAuthUntil: string | null }>(
    sql`select recentAuthUntil from sessions where id = ${sessionId}`,
  );
  return { userId, organizationId, authenticator, recentAuthUntil: row?.recentAuthUntil ?? null };
}

const endUnused = dueJob('end-unused-session', ({ sessionId }: { sessionId: string }) => {
  const session = get<{ usedAt: string }>(
    sql`select coalesce(lastSeenAt, createdAt) as usedAt from sessions where id = ${sessionId}`,
  );
  if (!session) return;
  const until = Date.parse(session.usedAt) + SESSION_LIFE_MS;
  if (until <= nowInMs()) leave(sessionId);
  else schedule(endUnused, new Date(until).toISOString(), { sessionId });
});

/** The browser forgets the session when the server does. */
export const sessionCookie = (token: string) => cookie(SESSION_COOKIE, token, '/', SESSION_LIFE_MS / 1000);

const isInFrame = (request: Request) => cookieValue(request, SESSION_COOKIE) === undefined;

export const frameSessionCookie = (token: string) => frameCookie(FRAME_COOKIE, token, SESSION_LIFE_MS / 1000);

/** For a browser whose session is over. */
export const noSessionCookie = (request: Request) =>
  isInFrame(request) ? frameCookie(FRAME_COOKIE, '', 0) : cookie(SESSION_COOKIE, '', '/', 0);

/** Pages tell now and then that somebody is at work in them. */
export const stayRoute = route('POST', '/push/active', { can: 'everyone', guests: true }, (given) => {
  const { member, request } = given;
  write(() => run(sql`update sessions set lastSeenAt = ${now()} where id = ${member.sessionId}`));
  if (bearerToken(request)) return undefined;
  const token = sessionToken(request) ?? '';
  const headers = { 'set-cookie': isInFrame(request) ? frameSessionCookie(token) : sessionCookie(token) };
  return new Response(null, { status: 204, headers });
});
