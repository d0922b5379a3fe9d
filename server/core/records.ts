/**
 * Who reaches a record whose id stands in a path. An area names each of its kinds once, in its `public/` folder where
 * others need it too, and routes declare it:
 *
 *     export const readablePoll = recordOf<PollRow>(sql`polls`, readablePolls, 'This poll is not here any more.');
 *     route('GET', '/polls/:poll', { sees: { poll: readablePoll } }, ({ poll }) => …)
 */
import type { Member } from './accounts.ts';
import { get, type Sql, sql } from './database.ts';
import { notFound } from './refusal.ts';

/** A condition on a table: the records of the person's organization. */
export const ofOrganization = ({ organizationId }: Member): Sql => sql`organizationId = ${organizationId}`;

/**
 * The row of `table` with the id, where `which` lets the person reach it. For everyone else it does not exist. `path`
 * has the other values of the path: what belongs to a ticket says so with `ticketId = ${path.ticket}`.
 */
export function recordOf<Row extends object>(
  table: Sql,
  which: (member: Member, path: Readonly<Record<string, string>>) => Sql,
  missing?: string,
): (id: string, member: Member, path?: Readonly<Record<string, string>>) => Row & { id: string } {
  return (id, member, path = {}) => {
    const row = get<Row & { id: string }>(
      sql`select * from ${table} where id = ${id} and ${which(member, path)}`,
    );
    if (!row) throw notFound(missing);
    return row;
  };
}
