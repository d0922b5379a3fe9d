import type { Account } from '#server/core/accounts.ts';
import { get, type Sql, sql } from '#server/core/database.ts';
import { notFound } from '#server/core/refusal.ts';
import type { Finder } from '#server/core/routes.ts';

/** A record of the organization that is visited, for a path below `/visits/:visit`. */
export const inVisit =
  (table: Sql, which: Sql = sql`true`): Finder<{ id: string }, Account> =>
  (id, _, { visit = '' }) => {
    const found = get<{ id: string }>(
      sql`select id from ${table} where id = ${id} and ${which}
            and organizationId = (select organizationId from supportVisits where id = ${visit})`,
    );
    if (!found) throw notFound();
    return found;
  };

/** So many of a list come at a time. */
export const PAGE = 50;
