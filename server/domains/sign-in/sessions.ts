/** Sessions last as long as somebody uses them. */
import { accountOfToken, SESSION_LIFE_MS, startSession } from '#server/core/accounts.ts';
import { fromNow, now, nowInMs } from '#server/core/clock.ts';
import { get, run, sql, write } from '#server/core/database.ts';
import { dueJob, schedule } from '#server/core/jobs.ts';
import { bearerToken, route, SESSION_COOKIE, sessionToken } from '#server/core/routes.ts';
import { cookie } from './browser.ts';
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

/** Pages tell now and then that somebody is at work in them. */
export const stayRoute = route('POST', '/push/active', { can: 'everyone', guests: true }, (given) => {
  const { member, request } = given;
  write(() => run(sql`update sessions set lastSeenAt = ${now()} where id = ${member.sessionId}`));
  if (bearerToken(request)) return undefined;
  const headers = { 'set-cookie': sessionCookie(sessionToken(request) ?? '') };
  return new Response(null, { status: 204, headers });
});
