/** People, organizations, memberships and sessions: who a request comes from. */

import { randomUUID } from 'node:crypto';
import { DAY_MS } from '#shared/vocabulary/durations.ts';
import type { MemberRole, Permission } from '#shared/vocabulary/membership.ts';
import { fromNow, now } from './clock.ts';
import { get, insert, run, sql, write } from './database.ts';
import { hashOf, newKey } from './keys.ts';
import { permissionsOf } from './permissions.ts';
import { Refusal } from './refusal.ts';

export const accounts = {
  name: 'accounts',
  notExported: ['sessions'],
  tables: {
    'people, organizations, memberships and sessions': `
    create table users (
      id text primary key,
      displayName text not null,
      email text not null unique,
      appearance text,          -- AppearancePrefs as JSON
      language text,            -- the person's choice; null follows the device
      deviceLanguage text,      -- what their device speaks, for texts the server writes to them
      createdAt text not null
    ) strict;
    create table organizations (
      id text primary key,
      name text not null,
      timezone text not null default 'Europe/London',
      authenticatorRequired integer not null default 0,   -- of Owners and Administrators
      createdAt text not null
    ) strict;
    create table memberships (
      id text primary key,
      organizationId text not null references organizations,
      userId text not null references users,
      role text not null,
      guest integer not null default 0,
      nickname text,
      createdAt text not null,
      unique (organizationId, userId)
    ) strict;
    create index membershipsOfUser on memberships (userId);
    create table sessions (
      id text primary key,
      tokenHash text not null unique,
      userId text not null references users,
      organizationId text references organizations,
      recentAuthUntil text,
      authenticator integer not null default 0,           -- signed in with an authenticator app
      createdAt text not null
    ) strict;`,
    'when a session was last used': `alter table sessions add column lastSeenAt text; -- when the person last did something on a page`,
    // Whoever leaves keeps their membership's row, and so their name on everything they wrote. Statements that ask who is
    // on the team read the view.
    'members and former members': `
    alter table memberships add column leftAt text;
    create view members as select * from memberships where leftAt is null;`,
    'deleted organizations': `alter table organizations add column deletedAt text; -- nobody is in it any more, and it is about to be erased`,
    'the devices of sessions': `
    alter table sessions add column device text;        -- as people know it; null: from before that was noted
    alter table sessions add column deviceKind text;    -- app, browser`,
    // Apps get another token with each organization. Until they use it, the old one goes on in the old organization.
    'former tokens of sessions': `
    alter table sessions add column formerTokenHash text;
    alter table sessions add column formerOrganizationId text;
    create unique index formerTokens on sessions (formerTokenHash) where formerTokenHash is not null;`,
  },
};

export const signedOut = () => new Refusal(401, 'signed_out', 'You are signed out. Sign in again.');

/** A signed-in person; the organization is missing until one is chosen. */
export type Account = {
  sessionId: string;
  userId: string;
  organizationId: string | null;
  /** They confirmed this sign-in with an authenticator app. */
  authenticator: boolean;
};

/** A person at work in an organization. */
export type Member = Account & {
  organizationId: string;
  membershipId: string;
  role: MemberRole;
  guest: boolean;
  permissions: readonly Permission[];
  /** The organization asks for an authenticator app, which this sign-in did not use. */
  authenticatorMissing: boolean;
};

/** Where a session is used: a name by which its person knows it, such as "Chrome on Windows". */
export type Device = { kind: 'app' | 'browser'; name: string };

const RECENT_SIGN_IN_MS = 15 * 60_000;
/** A session is over once nobody has used it for so long. */
export const SESSION_LIFE_MS = 30 * DAY_MS;

/** Begins a session and answers its token, which only the caller ever sees: the database keeps a hash. */
export function startSession(
  userId: string,
  organizationId: string | null,
  authenticator = false,
  recentAuthUntil: string | null = fromNow(RECENT_SIGN_IN_MS),
  device?: Device,
): string {
  const token = newKey();
  write(() => {
    if (!get(sql`select 1 from users where id = ${userId}`)) throw signedOut();
    insert('sessions', {
      id: randomUUID(),
      tokenHash: hashOf(token),
      userId,
      organizationId,
      recentAuthUntil,
      authenticator,
      createdAt: now(),
      device: device?.name,
      deviceKind: device?.kind,
    });
  });
  return token;
}

export function accountOfToken(token: string): Account | undefined {
  const hash = hashOf(token);
  const row = get<Omit<Account, 'authenticator'> & { authenticator: number }>(
    sql`select id as sessionId, userId, authenticator,
          case tokenHash when ${hash} then organizationId else formerOrganizationId end as organizationId
        from sessions where (tokenHash = ${hash} or formerTokenHash = ${hash})
          and coalesce(lastSeenAt, createdAt) > ${fromNow(-SESSION_LIFE_MS)}`,
  );
  return row && { ...row, authenticator: row.authenticator === 1 };
}

/**
 * Part of a write: the session goes on in another organization. An app that gives its token gets a new one for it: what it
 * sent with the old one still happens where it was written, and it can go on with that one when this answer is lost.
 */
export function moveSession(
  { sessionId, organizationId: before }: Account,
  organizationId: string,
  appToken?: string,
): string | undefined {
  if (appToken === undefined) {
    // Also for an app that still holds its former token.
    run(
      sql`update sessions set organizationId = ${organizationId}, formerOrganizationId = ${organizationId}
          where id = ${sessionId}`,
    );
    return undefined;
  }
  const token = newKey();
  run(
    sql`update sessions set organizationId = ${organizationId}, tokenHash = ${hashOf(token)},
          formerTokenHash = ${hashOf(appToken)}, formerOrganizationId = ${before} where id = ${sessionId}`,
  );
  return token;
}

export function endSession(sessionId: string): void {
  write(() => run(sql`delete from sessions where id = ${sessionId}`));
}

/** The person as a member of the session's organization, or nothing when they are not, or no longer. */
export function memberOf(account: Account): Member | undefined {
  const row = get<{ id: string; role: MemberRole; guest: number; authenticatorRequired: number }>(
    sql`select members.id, role, guest, authenticatorRequired
        from members join organizations on organizations.id = organizationId
        where organizationId = ${account.organizationId} and userId = ${account.userId}`,
  );
  if (!row || !account.organizationId) return undefined;
  const guest = row.guest === 1;
  const inCharge = row.role === 'owner' || row.role === 'admin';
  return {
    ...account,
    organizationId: account.organizationId,
    membershipId: row.id,
    role: row.role,
    guest,
    permissions: permissionsOf(row.role, guest),
    authenticatorMissing: row.authenticatorRequired === 1 && inCharge && !account.authenticator,
  };
}

/** Somebody in whose name the server acts, with the rights that they have now; nothing once they have left. */
export function memberById(membershipId: string | null): Member | undefined {
  const person = get<{ userId: string; organizationId: string }>(
    sql`select userId, organizationId from members where id = ${membershipId}`,
  );
  return person && memberOf({ ...person, sessionId: '', authenticator: false });
}
