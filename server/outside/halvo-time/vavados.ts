/*
 * Reads organizations, and the people in one of them with their time status, from the database.
 * Organizations marked as deleted are left out of the list and of the lookup by id, which throws
 * when it finds none.
 */
import { all, get, sql } from '#server/core/database.ts';
import { notFound } from '#server/core/refusal.ts';
import type { TimeStatus } from '#shared/vocabulary/time-tracker.ts';

export type Vavado = { id: string; name: string; timezone: string };

export const vavados = (): Vavado[] =>
  all(sql`select id, name, timezone from organizations where deletedAt is null order by name`);

export function needVavado(id: string): Vavado {
  const found = get<Vavado>(
    sql`select id, name, timezone from organizations where id = ${id} and deletedAt is null`,
  );
  if (!found) throw notFound();
  return found;
}

type Person = { email: string; name: string; status: TimeStatus; since: string | null };

/**
 * Members without a row in standInTimes stay in the list, as 'off' with since null. Rows there
 * match only if their email is in lower case.
 */
export const peopleOf = (vavadoId: string): Person[] =>
  all(
    sql`select lower(users.email) as email, displayName as name, coalesce(status, 'off') as status, since
        from members join users on users.id = userId
          left join standInTimes on standInTimes.organizationId = members.organizationId
            and standInTimes.email = lower(users.email)
        where members.organizationId = ${vavadoId} and not guest order by displayName`,
  );
