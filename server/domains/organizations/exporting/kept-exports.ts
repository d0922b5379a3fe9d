/**
 * Exports as they are kept. Their ZIPs have a folder of their own, and are no files of the organization: otherwise they would
 * fill its storage, and the next ZIP.
 */

import { mkdir, readdir, rm } from 'node:fs/promises';
import { join } from 'node:path';
import { fromNow, now } from '#server/core/clock.ts';
import { all, sql, update, whenWritten } from '#server/core/database.ts';
import { dueJob, schedule } from '#server/core/jobs.ts';
import { settings } from '#server/core/settings.ts';
import type { DataExport } from '#shared/records/organizations.ts';
import { DAY_MS } from '#shared/vocabulary/durations.ts';
import { EXPORT_LIMITS } from '#shared/vocabulary/organizations.ts';

export const exportTables = {
  'exports of organizations': `
  create table exports (
    id text primary key,                      -- also the name of its ZIP
    organizationId text not null references organizations on delete cascade,
    membershipId text not null references memberships on delete cascade,      -- for whom it is
    status text not null default 'queued',    -- queued, running, failed, ready
    tries integer not null default 0,
    createdAt text not null,
    expiresAt text,
    sizeBytes integer,
    fileCount integer,
    skippedCount integer,
    removedAt text                            -- its ZIP is gone; it still counts for its day
  ) strict;
  create index exportsOfPerson on exports (membershipId, createdAt);`,
};

export type ExportRow = DataExport & { organizationId: string; membershipId: string; tries: number };

const folder = () => join(settings.data, 'exports');
export const zipOf = (id: string) => join(folder(), `${id}.zip`);

/** For when the server starts: makes the folder, and removes what a stop left in it. */
export async function tidyExports(): Promise<void> {
  await mkdir(folder(), { recursive: true });
  const found = await readdir(folder());
  const ready = all<{ id: string }>(sql`select id from exports where status = 'ready' and removedAt is null`);
  const kept = new Set(ready.map(({ id }) => `${id}.zip`));
  await Promise.all(found.filter((name) => !kept.has(name)).map((name) => rm(join(folder(), name))));
}

/** Part of a write. */
export function removeExport(id: string): void {
  update('exports', { removedAt: now() }, sql`id = ${id}`);
  whenWritten(() => void rm(zipOf(id), { force: true }).catch(console.error));
}

const expire = dueJob('expire-export', ({ id }: { id: string }) => removeExport(id));

/** Part of a write. */
export function finishExport(
  id: string,
  made: Pick<DataExport, 'sizeBytes' | 'fileCount' | 'skippedCount'>,
): void {
  const expiresAt = fromNow(EXPORT_LIMITS.days * DAY_MS);
  update('exports', { status: 'ready', expiresAt, ...made }, sql`id = ${id}`);
  schedule(expire, expiresAt, { id });
}
