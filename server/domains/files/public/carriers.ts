/**
 * What files go with: a ticket's message, a reply that waits, a chat message. Whoever writes such a record says so
 * here, in the same transaction; who may read the files follows from it (`readableFiles` of the record's area).
 */
import { fromAreas } from '#server/core/areas.ts';
import { now } from '#server/core/clock.ts';
import { all, anyOf, get, run, sql } from '#server/core/database.ts';
import { removeFile } from '#server/core/files.ts';

/** A record with files. `placeId`: where it stands. */
type Carrier = { area: string; placeId: string; id: string };

/** Part of a write. Check the ids that a request brought with `needFiles` first. */
export function carryFiles(fileIds: readonly string[], { area, placeId, id }: Carrier): void {
  if (!fromAreas('readableFiles').some(([name]) => name === area)) {
    throw new Error(`Nobody could read these files: ${area} gives no readableFiles.`);
  }
  run(
    sql`insert into fileCarriers (fileId, carrierId, organizationId, area, placeId)
        select id, ${id}, organizationId, ${area}, ${placeId} from fileRecords where id in ${anyOf(fileIds)}
        on conflict do nothing`,
  );
}

export function isCarried(fileId: string): boolean {
  return get(sql`select 1 from fileCarriers where fileId = ${fileId}`) !== undefined;
}

/** Part of a write: the files stay, as after an Undo. Those that nothing else carries are their senders' own again. */
export function releaseFiles(carrierId: string): void {
  run(
    sql`update fileRecords set releasedAt = ${now()}
        where id in (select fileId from fileCarriers where carrierId = ${carrierId})`,
  );
  run(sql`delete from fileCarriers where carrierId = ${carrierId}`);
}

/** Part of a write: the carriers are gone for good, and with them the files that nothing else carries. */
export function dropCarriers(carrierIds: readonly string[]): void {
  const files = all<{ fileId: string }>(
    sql`delete from fileCarriers where carrierId in ${anyOf(carrierIds)} returning fileId`,
  );
  removeFreeFiles(files.map(({ fileId }) => fileId));
}

/** Part of a write: the same for all records that stand in one place. */
export function dropCarriersIn(placeId: string): void {
  const carriers = all<{ id: string }>(
    sql`select distinct carrierId as id from fileCarriers where placeId = ${placeId}`,
  );
  dropCarriers(carriers.map(({ id }) => id));
}

/** Part of a write: removes those of the files that nothing carries. */
export function removeFreeFiles(fileIds: readonly string[]): void {
  const free = sql`select id from fileRecords
      where id in ${anyOf(fileIds)} and not exists (select 1 from fileCarriers where fileId = fileRecords.id)`;
  const pictures = sql`select pictureId as id from filePictures where fileId in (${free})`;
  for (const { id } of all<{ id: string }>(sql`${free} union all ${pictures}`)) removeFile(id);
}
