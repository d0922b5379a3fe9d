/*
 * Reads organizations and their people from the server's own tables, and adds the status kept for
 * each person by the clock page. Deleted organizations are passed over in the list and in the
 * lookup alike. needOrganization is the gate for ids from addresses, forms and links: it returns a
 * row or throws notFound, so callers need no check of their own.
 */
import { all, get, sql } from '#server/core/database.ts';
import { notFound } from '#server/core/refusal.ts';
import type { TimeStatus } from '#shared/vocabulary/time-tracker.ts';

export type Organization = { id: string; name: string; timezone: string };

export const organizations = (): Organization[] =>
  all(sql`select id, name, timezone from organizations where deletedAt is null order by name`);

export function needOrganization(id: string): Organization {
  const found = get<Organization>(
    sql`select id, name, timezone from organizations where id = ${id} and deletedAt is null`,
  );
  if (!found) throw notFound();
  return found;
}

type Person = { email: string; name: string; status: TimeStatus; since: string | null };

/**
 * The left join keeps members who never used the clock: they come out as off, with since null.
 * Emails are lowered on both sides, and the clock form sends back the lowered one, so its rows
 * match again here.
 */
export const peopleOf = (organizationId: string): Person[] =>
  all(
    sql`select lower(users.email) as email, displayName as name, coalesce(status, 'off') as status, since
        from members join users on users.id = userId
          left join standInTimes on standInTimes.organizationId = members.organizationId
            and standInTimes.email = lower(users.email)
        where members.organizationId = ${organizationId} and not guest order by displayName`,
  );
