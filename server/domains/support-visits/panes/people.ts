/*
 * Lists the members of an organization with the number of devices each is signed in on, and the
 * devices of a single member. Both rest on the same condition for sessions, of this organization
 * and used within the session lifetime, so the number and the list follow one rule.
 */
import { SESSION_LIFE_MS } from '#server/core/accounts.ts';
import { fromNow } from '#server/core/clock.ts';
import { all, type Sql, sql } from '#server/core/database.ts';
import type { VisitDevice, VisitPerson } from '#shared/records/support-visits.ts';
import { firstNameOf } from './harmless.ts';

/**
 * A session that has no last use yet counts from when it began; a null time would fail the
 * comparison and leave it out.
 */
const usedAt = sql`coalesce(sessions.lastSeenAt, sessions.createdAt)`;

/** A condition on the table `sessions`: somebody is at work in this organization with it. */
export const atWorkIn = (organizationId: string): Sql =>
  sql`sessions.organizationId = ${organizationId} and ${usedAt} > ${fromNow(-SESSION_LIFE_MS)}`;

/**
 * Sessions are counted per user before the join, so each member stays one row, and the left join
 * keeps those without a session, with 0 devices.
 */
export const peopleOf = (organizationId: string): VisitPerson[] =>
  all<Omit<VisitPerson, 'firstName' | 'status'> & { name: string }>(
    sql`select members.id as membershipId, displayName as name, role, members.createdAt as joinedAt,
          coalesce(devices, 0) as devices
        from members join users on users.id = members.userId
          left join (select userId, count(*) as devices from sessions where ${atWorkIn(organizationId)} group by userId)
            as used on used.userId = members.userId
        where members.organizationId = ${organizationId} order by displayName collate nocase, members.id`,
  ).map(({ name, ...person }) => ({ ...person, firstName: firstNameOf(name), status: 'active' }));

/** Where the person is signed in to work here, the one that was used last first. */
export const devicesOf = (organizationId: string, membershipId: string): VisitDevice[] =>
  all(
    sql`select sessions.id as sessionId, coalesce(device, '') as label, coalesce(deviceKind, 'browser') as kind,
          ${usedAt} as lastSeenAt
        from sessions join members on members.userId = sessions.userId
        where members.id = ${membershipId} and ${atWorkIn(organizationId)} order by lastSeenAt desc, sessions.id`,
  );
