/**
 * What a phone holds beside its session, for the other organizations of its person: a push session, so that it rings and
 * tells of news from there too, and a share session while they send something there. Each opens the routes that name its kind
 * (`side`) and nothing else, and ends with the sign-in that it came from.
 */
import { type Account, memberOf, SESSION_LIFE_MS } from './accounts.ts';
import { fromNow, now } from './clock.ts';
import { get, run, sql, write } from './database.ts';
import { hashOf, newKey } from './keys.ts';
import { forbidden, notFound } from './refusal.ts';

export type SideSession = 'push' | 'share';

/** All of them begin so, and no session's token does. */
export const SIDE_SESSION_PREFIX = 'side_';

export const sideSessionTables = {
  'side sessions of phones': `
  create table sideSessions (
    sessionId text not null references sessions on delete cascade,
    organizationId text not null references organizations on delete cascade,
    kind text not null,                     -- push, share
    tokenHash text not null unique,
    createdAt text not null,
    primary key (sessionId, organizationId, kind)
  ) strict, without rowid;
  create index sideSessionsOfOrganization on sideSessions (organizationId);`,
};

/** Answers its token. An earlier one of the same kind ends: perhaps its answer was lost. */
export function openSideSession(account: Account, organizationId: string, kind: SideSession): string {
  if (!memberOf({ ...account, organizationId })) throw notFound('You are not in that organization.');
  const token = SIDE_SESSION_PREFIX + newKey();
  write(() =>
    run(
      sql`insert into sideSessions (sessionId, organizationId, kind, tokenHash, createdAt)
          values (${account.sessionId}, ${organizationId}, ${kind}, ${hashOf(token)}, ${now()})
          on conflict do update set tokenHash = excluded.tokenHash, createdAt = excluded.createdAt`,
    ),
  );
  return token;
}

/** The person there, with the rights of the sign-in it came from. `kind`: which of them the route lets in. */
export function holderOfSideSession(token: string, kind: SideSession | undefined): Account | undefined {
  const row = get<Omit<Account, 'authenticator'> & { authenticator: number; kind: SideSession }>(
    sql`select sessions.id as sessionId, userId, sideSessions.organizationId, authenticator, kind
        from sideSessions join sessions on sessions.id = sessionId
        where sideSessions.tokenHash = ${hashOf(token)}
          and coalesce(lastSeenAt, sessions.createdAt) > ${fromNow(-SESSION_LIFE_MS)}`,
  );
  if (!row) return undefined;
  const { kind: its, authenticator, ...account } = row;
  if (its !== kind) throw forbidden();
  return { ...account, authenticator: authenticator === 1 };
}
