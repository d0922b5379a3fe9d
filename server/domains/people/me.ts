/** The signed-in person, as every page reads them. */
import { type Account, memberOf } from '#server/core/accounts.ts';
import { all, get, sql } from '#server/core/database.ts';
import { livePlace } from '#server/core/live-events.ts';
import { notFound } from '#server/core/refusal.ts';
import { onLoopback, settings } from '#server/core/settings.ts';
import { accountPath } from '#server/outside/halvo-account/visits.ts';
import type { Me, Organization } from '#shared/records/me.ts';

/** `address`: the one of this server that they asked. */
export function meOf(account: Account, address: string): Me {
  const { userId, sessionId, organizationId } = account;
  const row = get<{
    displayName: string;
    email: string;
    appearance: string | null;
    recentAuthUntil: string | null;
  }>(
    sql`select displayName, email, appearance, recentAuthUntil
        from users left join sessions on sessions.id = ${sessionId} where users.id = ${userId}`,
  );
  if (!row) throw notFound();
  // A key of the API has no session. It is for one organization and tells whoever holds it of no other.
  const isKey = sessionId === '';
  const organizations = all<Omit<Organization, 'guest'> & { guest: number }>(
    sql`select organizations.id, name, role, guest from members join organizations on organizations.id = organizationId
        where userId = ${userId} and (not ${isKey} or organizationId = ${organizationId})
        order by members.createdAt, organizations.rowid`,
  ).map(({ guest, ...organization }): Organization => ({ ...organization, guest: guest === 1 }));
  const member = memberOf(account);
  return {
    user: { id: userId, displayName: row.displayName, email: row.email },
    membership: member && {
      id: member.membershipId,
      role: member.role,
      permissions: [...member.permissions],
      liveSince: livePlace(member),
    },
    organization: (member && organizations.find(({ id }) => id === organizationId)) ?? null,
    organizations,
    authenticatorRequired: member?.authenticatorMissing ?? false,
    preferences: { appearance: row.appearance === null ? null : JSON.parse(row.appearance) },
    session: { id: sessionId, recentAuthUntil: row.recentAuthUntil },
    // The whole address, since the pages of the desktop app are not this server's. At this computer it has several names, and their
    // browser is signed in under one; a proxy may ask for it by one that nobody else knows.
    accountUrl: new URL(accountPath, onLoopback() ? address : settings.url).href,
    varnoGuest: member?.guest ?? false,
  };
}
