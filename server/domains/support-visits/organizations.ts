/*
 * Looks up in one query the organizations that an e-mail address belongs to as more than a guest,
 * each with its number of members, guests included, and whether a support visit to it is still
 * open and has not expired.
 */
import { now } from '#server/core/clock.ts';
import { all, sql } from '#server/core/database.ts';
import type { VavadoMatch } from '#shared/records/support-visits.ts';

/** The organizations on whose team somebody is. Guests cannot let anybody in. */
export function organizationsOf(email: string): VavadoMatch[] {
  const rows = all<Omit<VavadoMatch, 'liveVisit'> & { liveVisit: number }>(
    sql`select organizations.id as organizationId, organizations.name, role, organizations.createdAt,
          (select count(*) from members as people where people.organizationId = organizations.id) as people,
          exists (select 1 from supportVisits where supportVisits.organizationId = organizations.id
            and endedAt is null and expiresAt > ${now()}) as liveVisit
        from users join members on userId = users.id join organizations on organizations.id = members.organizationId
        where email = ${email} and not guest and deletedAt is null order by organizations.name, organizations.id`,
  );
  // SQLite answers `exists` with 0 or 1, so 1 becomes true here.
  return rows.map((row) => ({ ...row, liveVisit: row.liveVisit === 1 }));
}
