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
/** With what may have happened in the same moment as the last of them: the next page begins before that. */
export const PAGE_AND_MORE = PAGE + 20;

/** Of up to `PAGE_AND_MORE` rows, the latest first, those of one page. */
export function cutPage<Row>(
  found: readonly Row[],
  timeOf: (row: Row) => string,
): { page: readonly Row[]; next: string | null } {
  const last = found[PAGE - 1];
  if (last === undefined) return { page: found, next: null };
  const page = found.filter((row) => timeOf(row) >= timeOf(last));
  const hasMore = page.length < found.length || found.length === PAGE_AND_MORE;
  return { page, next: hasMore ? timeOf(last) : null };
}
