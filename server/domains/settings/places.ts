/** Places in lists whose order people choose: the `position` of their records, 0 for the first. */
import { get, run, type Sql, sql } from '#server/core/database.ts';
import { Refusal } from '#server/core/refusal.ts';

const LAST_PLACE = 1000;

/** The place of a new record, after all others. Those close up, so that places last however many come and go. */
export function placeAtEnd(table: Sql, organizationId: string): number {
  const ordered = sql`select id as moved, row_number() over (order by position) - 1 as place
      from ${table} where organizationId = ${organizationId}`;
  run(sql`update ${table} set position = place from (${ordered}) where id = moved`);
  const { length = 0 } =
    get<{ length: number }>(
      sql`select count(*) as length from ${table} where organizationId = ${organizationId}`,
    ) ?? {};
  if (length > LAST_PLACE) throw new Refusal(422, 'full', 'The list is full. Remove something first.');
  return length;
}

/**
 * Before a record moves to a place: whatever stands there takes the record's own. Pages move a record with two
 * requests, one for each of the neighbours; either of them is enough, and no two records share a place.
 */
export function freePlace(
  table: Sql,
  organizationId: string,
  id: string,
  position: number | undefined,
): void {
  if (position === undefined) return;
  run(
    sql`update ${table} set position = (select position from ${table} where id = ${id})
        where organizationId = ${organizationId} and position = ${position} and id <> ${id}`,
  );
}
