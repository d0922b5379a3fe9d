/**
 * What files go with: a ticket's message, a reply that waits, a chat message. Whoever writes such a record says so
 * here, in the same transaction; who may read the files follows from it.
 */
import { now } from '#server/core/clock.ts';
import { all, anyOf, get, run, sql } from '#server/core/database.ts';
import { removeFile } from '#server/core/files.ts';

type Carrier = { id: string } & (
  | { ticketId: string; conversationId?: never }
  | { conversationId: string; ticketId?: never }
);

/** Part of a write. Check the ids that a request brought with `needFiles` first. */
export function carryFiles(fileIds: readonly string[], { id, ticketId, conversationId }: Carrier): void {
  run(
    sql`insert into fileCarriers (fileId, carrierId, organizationId, ticketId, conversationId)
        select id, ${id}, organizationId, ${ticketId}, ${conversationId} from fileRecords where id in ${anyOf(fileIds)}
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

/** Part of a write: removes those of the files that nothing carries. */
export function removeFreeFiles(fileIds: readonly string[]): void {
  const free = sql`select id from fileRecords
      where id in ${anyOf(fileIds)} and not exists (select 1 from fileCarriers where fileId = fileRecords.id)`;
  const pictures = sql`select pictureId as id from filePictures where fileId in (${free})`;
  for (const { id } of all<{ id: string }>(sql`${free} union all ${pictures}`)) removeFile(id);
}
