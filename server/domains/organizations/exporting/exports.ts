/** What Owners ask for: all that they can read, as one ZIP. Nobody else gets it. */
import { randomUUID } from 'node:crypto';
import type { Member } from '#server/core/accounts.ts';
import { fromNow, now } from '#server/core/clock.ts';
import { all, get, insert, run, type Sql, sql, whenWritten, write } from '#server/core/database.ts';
import { contentAnswer } from '#server/core/files.ts';
import { recordOf } from '#server/core/records.ts';
import { notFound, Refusal } from '#server/core/refusal.ts';
import { route } from '#server/core/routes.ts';
import type { DataExport, DataExports } from '#shared/records/organizations.ts';
import { safeFileName } from '#shared/texts/file-names.ts';
import { DAY_MS } from '#shared/vocabulary/durations.ts';
import { EXPORT_LIMITS } from '#shared/vocabulary/organizations.ts';
import { type ExportRow, removeExport, zipOf } from './kept-exports.ts';
import { makeExports, stopMaking } from './making.ts';

const can = 'organization.delete';

/**
 * The download route names no `can` of its own, so the permission has to be part of this
 * condition.
 */
const ownExport = recordOf<ExportRow>(
  sql`exports`,
  (member) => sql`${exportsOf(member)} and ${member.permissions.includes(can)}`,
  'This export is not here any more.',
);

/**
 * Bound to the membership, not the organization: another Owner of the same one does not see it.
 * Rows with removedAt are hidden here, but obstacleFor still counts them.
 */
const exportsOf = ({ membershipId }: Member): Sql =>
  sql`membershipId = ${membershipId} and removedAt is null`;

export const exportRoutes = [
  route('GET', '/exports', { can }, ({ member }): DataExports => {
    const exports = all<DataExport>(
      sql`select id, status, createdAt, expiresAt, sizeBytes, fileCount, skippedCount
          from exports where ${exportsOf(member)} order by createdAt desc`,
    );
    const reason = obstacleFor(member);
    return { exports, canStart: reason === null, reason };
  }),
  route('POST', '/exports', { can }, ({ member }) =>
    write(() => {
      // Looked up again inside the write, since what the list said may be out of date by now.
      const reason = obstacleFor(member);
      if (reason !== null) throw new Refusal(409, 'not_now', reason);
      const { organizationId, membershipId } = member;
      // After a day a removed export no longer counts in obstacleFor, so its row can go. Deleting
      // it sooner would give the person another export that day.
      run(sql`delete from exports where removedAt is not null and createdAt < ${fromNow(-DAY_MS)}`);
      insert('exports', { id: randomUUID(), organizationId, membershipId, createdAt: now() });
      // makeExports looks for its next row in the database, so it has to wait until this one is
      // written. If another is underway it returns at once, and is called again when that one
      // ends.
      whenWritten(makeExports);
    }),
  ),
  route('DELETE', '/exports/:export', { can: 'varno.manage', sees: { export: ownExport } }, (given) =>
    write(() => {
      const { id, status } = given.export;
      // removeExport only marks the row and removes the ZIP. It does not end the process that is
      // still writing.
      if (status === 'queued' || status === 'running') {
        throw new Refusal(409, 'underway', 'This export is still being made.');
      }
      removeExport(id);
    }),
  ),
  route('GET', '/exports/:export/download', { sees: { export: ownExport } }, (given) => {
    const { id, status, organizationId, createdAt } = given.export;
    if (status !== 'ready') throw notFound('This export is not ready.');
    const organization = get<{ name: string }>(
      sql`select name from organizations where id = ${organizationId}`,
    );
    const name = safeFileName(`${organization?.name} ${createdAt.slice(0, 10)}`);
    // Once ready, an export is not made again under its id, so the id can serve as the version.
    return contentAnswer(given.request, { path: zipOf(id), name: `${name}.zip`, version: id });
  }),
];

/** Why the person cannot ask for one now. Those that failed do not count. */
function obstacleFor({ membershipId }: Member): string | null {
  // Without a condition on removedAt: deleting an export does not give back its place in the day.
  // One that is queued or running counts however old it is.
  const lately = all<{ status: DataExport['status'] }>(
    sql`select status from exports
        where membershipId = ${membershipId} and status <> 'failed'
          and (createdAt > ${fromNow(-DAY_MS)} or status in ('queued', 'running'))`,
  );
  // Failed ones are left out above, so whatever is not ready here is queued or running.
  if (lately.some(({ status }) => status !== 'ready')) {
    return 'An export is being made. You can ask for another one when it is ready.';
  }
  if (lately.length < EXPORT_LIMITS.aDay) return null;
  return `You made ${EXPORT_LIMITS.aDay} exports within a day. You can make another one tomorrow.`;
}

/** Part of the write in which somebody deletes the organization. */
export function endExportsOf(organizationId: string): void {
  const exports = all<{ id: string }>(sql`select id from exports where organizationId = ${organizationId}`);
  // Takes the exports of all members. The abort waits for the write, so a write that fails ends
  // nothing. As it comes without the reason STOP, `make` then removes the unfinished ZIP and marks
  // the row as failed, instead of leaving it to begin anew.
  for (const { id } of exports) {
    removeExport(id);
    whenWritten(() => stopMaking(id));
  }
}
