/** Has exports made, one after the other, each in a process of its own: nobody at work notices. */
import { rm, statfs } from 'node:fs/promises';
import { resolve } from 'node:path';
import { memberById } from '#server/core/accounts.ts';
import { fromAreas } from '#server/core/areas.ts';
import { databaseFile, get, sql, update } from '#server/core/database.ts';
import { inProcess } from '#server/core/files/own-process.ts';
import { note } from '#server/core/no-room.ts';
import { settings } from '#server/core/settings.ts';
import { allReadableFiles } from '#server/domains/files/public/access.ts';
import { storageOf } from '#server/domains/files/public/storage.ts';
import { type ExportRow, finishExport, tidyExports, zipOf } from './kept-exports.ts';
import type { ExportPlan, MadeExport } from './write-export.ts';

/** One that brings the server down each time is given up. */
const MOST_TRIES = 3;
/** What is left for everybody's work, also when the ZIP is there. */
const ROOM_BYTES = 512 * 1024 * 1024;

/** Why one is ended that goes on when the server is back. */
const STOP = new Error('The server stops.');

let isOpen = false;
let underway: { id: string; ending: AbortController } | undefined;

/** Those that the last stop of the server cut off begin anew. */
export function startMakingExports(): () => void {
  isOpen = true;
  tidyExports().then(makeExports, console.error);
  return () => {
    isOpen = false;
    underway?.ending.abort(STOP);
  };
}

export function makeExports(): void {
  if (!isOpen || underway) return;
  const next = get<ExportRow>(
    sql`select * from exports where status in ('queued', 'running') and removedAt is null
        order by createdAt limit 1`,
  );
  if (!next) return;
  underway = { id: next.id, ending: new AbortController() };
  make(next, underway.ending.signal)
    .catch(console.error)
    .finally(() => {
      underway = undefined;
      makeExports();
    });
}

/** Its organization is deleted. */
export function stopMaking(id: string): void {
  if (underway?.id === id) underway.ending.abort();
}

async function make(row: ExportRow, ending: AbortSignal): Promise<void> {
  const { id, tries } = row;
  const isThis = sql`id = ${id}`;
  try {
    if (tries >= MOST_TRIES) throw new Error(`It was begun ${tries} times.`);
    await note(() => update('exports', { status: 'running', tries: tries + 1 }, isThis));
    await needRoom(row);
    const program = new URL('export-process.ts', import.meta.url);
    const made = await inProcess<MadeExport>(program, planFor(row), { signal: ending });
    await note(() => finishExport(id, made));
  } catch (error) {
    if (ending.reason === STOP) return;
    console.error(`The export ${id} could not be made.`, error);
    await rm(zipOf(id), { force: true });
    await note(() => update('exports', { status: 'failed' }, isThis));
  }
}

/** A disk that an export has filled would take nobody's words any more. */
async function needRoom({ organizationId }: ExportRow): Promise<void> {
  const { bavail, bsize } = await statfs(settings.data);
  if (bavail * bsize < storageOf({ organizationId }).usedBytes + ROOM_BYTES) {
    throw new Error('There is not enough room on the disk.');
  }
}

/** With the rights that its reader has now. */
function planFor({ id, membershipId }: ExportRow): ExportPlan {
  const reader = memberById(membershipId);
  if (!reader?.permissions.includes('organization.delete'))
    throw new Error('Who asked for it is no Owner any more.');
  const about = get<ExportPlan['about']>(
    sql`select organizations.name as organization, displayName as reader
        from members join users on users.id = userId join organizations on organizations.id = organizationId
        where members.id = ${membershipId}`,
  );
  return {
    database: databaseFile(),
    data: resolve(settings.data),
    target: resolve(zipOf(id)),
    about: about ?? { organization: '', reader: '' },
    sheets: fromAreas('exports').flatMap(([, sheets]) =>
      Object.entries(sheets).map(([name, rowsFor]) => ({ name, rows: rowsFor(reader) })),
    ),
    files: allReadableFiles(reader),
  };
}
