/** Who may read a file: whoever sent it while nothing carries it, then whoever reads a record that does. */
import type { Member } from '#server/core/accounts.ts';
import { fromAreas } from '#server/core/areas.ts';
import { all, anyOf, get, joinSql, type Sql, sql } from '#server/core/database.ts';
import type { StoredFile } from '#server/core/files.ts';
import { recordOf } from '#server/core/records.ts';
import { Refusal } from '#server/core/refusal.ts';
import { memberName } from '#server/domains/people/public/members.ts';

/** A condition on the table `fileRecords`. */
export function readableFiles(member: Member): Sql {
  const { organizationId, membershipId } = member;
  const carriers = sql`select 1 from fileCarriers where fileCarriers.fileId = fileRecords.id`;
  const readable = fromAreas('readableFiles').map(
    ([area, condition]) => sql`(fileCarriers.area = ${area} and (${condition(member)}))`,
  );
  return sql`fileRecords.organizationId = ${organizationId} and (
      (uploadedById = ${membershipId} and not exists (${carriers}))
      or exists (${carriers} and (${joinSql([...readable, sql`false`], ' or ')})))`;
}

export const readableFile = recordOf<StoredFile>(
  sql`(select * from fileRecords join files using (id, organizationId)) as fileRecords`,
  readableFiles,
  'That file is not here any more.',
);

/** Deleted, or taken back before it went. */
export const isFileGone = (fileId: string): boolean =>
  get(sql`select 1 from fileRecords where id = ${fileId}`) === undefined;

/** For taking them along. What still arrives is missing. */
export const allReadableFiles = (member: Member): Sql =>
  sql`select id as fileId, name, size, createdAt, ${memberName(sql`uploadedById`)} as sentBy
      from fileRecords join files using (id, organizationId)
      where ${readableFiles(member)} and not exists (select 1 from fileArrivals where fileId = fileRecords.id)
      order by createdAt, id`;

/** Part of every request that names files: nobody sends on what they cannot read. */
export function needFiles(member: Member, fileIds: readonly string[]): void {
  const found = all(
    sql`select id from fileRecords where id in ${anyOf(fileIds)} and ${readableFiles(member)}`,
  );
  if (found.length === new Set(fileIds).size) return;
  throw new Refusal(422, 'no_file', 'A file is not here any more. Attach it again.', ['fileIds']);
}
