import { get, sql } from '#server/core/database.ts';

/** Where a sign-in leads without asking. */
export function onlyOrganizationOf(userId: string): string | null {
  const row = get<{ organizationId: string; count: number }>(
    sql`select organizationId, count(*) as count from members where userId = ${userId}`,
  );
  return row?.count === 1 ? row.organizationId : null;
}

/** Where the person is at work, on whatever device. */
export function lastOrganizationOf(userId: string): string | null {
  const row = get<{ organizationId: string | null }>(
    sql`select organizationId from sessions where userId = ${userId}
        order by coalesce(lastSeenAt, createdAt) desc, rowid desc limit 1`,
  );
  return row?.organizationId ?? onlyOrganizationOf(userId);
}
