/** The files that Sibbo speaks of, wherever they lie. */
import type { Member } from '#server/core/accounts.ts';
import { fromNow } from '#server/core/clock.ts';
import { get, sql, write } from '#server/core/database.ts';
import { notFound, Refusal } from '#server/core/refusal.ts';
import { documentContent, documentWithId } from '#server/domains/crm/public/documents.ts';
import { readableFile } from '#server/domains/files/public/access.ts';
import { addFile, fileInfo, noteFiled } from '#server/domains/files/public/records.ts';
import { needStorage } from '#server/domains/files/public/storage.ts';
import type { FileInfo } from '#shared/records/files.ts';
import type { FileOfPlace } from '#shared/rules/sibbo.ts';

/** Later, the document there may be another one. */
const COPIED_FOR_MS = 10 * 60_000;

/** Its name, for whoever may open it. */
export async function nameOfFile(member: Member, { place, fileId }: FileOfPlace): Promise<string> {
  if (place !== 'crm') return readableFile(fileId, member).name;
  const document = await documentWithId(member, fileId);
  if (!document) throw notFound('That file is not in Halvo CRM any more.');
  return document.name;
}

/** The file itself, for whoever may open it. Of a document in the CRM they get a copy, which is theirs alone until they send it. */
export async function openedFile(member: Member, { place, fileId }: FileOfPlace): Promise<FileInfo> {
  if (place !== 'crm') {
    const file = fileInfo(readableFile(fileId, member).id);
    if (file.arriving) throw new Refusal(409, 'arriving', 'This file is still on its way.');
    return file;
  }
  const document = await documentWithId(member, fileId);
  if (!document) throw notFound('That file is not in Halvo CRM any more.');
  const { organizationId, membershipId } = member;
  const earlier = get<{ id: string }>(
    sql`select id from fileRecords
        where organizationId = ${organizationId} and uploadedById = ${membershipId} and crmUrl = ${document.url}
          and exists (select 1 from files where files.id = fileRecords.id and createdAt > ${fromNow(-COPIED_FOR_MS)})
          and not exists (select 1 from fileCarriers where fileId = fileRecords.id)`,
  );
  if (earlier) return fileInfo(earlier.id);
  needStorage(member);
  const content = await documentContent(member, fileId);
  const { id } = await addFile([content], {
    organizationId,
    name: document.name,
    uploadedById: membershipId,
  });
  write(() => noteFiled(id, document.url));
  return fileInfo(id);
}
