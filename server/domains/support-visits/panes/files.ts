/** The files that went with e-mails and messages, without their names and what is in them. */
import type { Account } from '#server/core/accounts.ts';
import { all, get, sql } from '#server/core/database.ts';
import type { StoredFile } from '#server/core/files.ts';
import { notFound } from '#server/core/refusal.ts';
import { memberName } from '#server/domains/people/public/members.ts';
import type { VisitFile, VisitPage } from '#shared/records/support-visits.ts';
import { kindFromName } from '#shared/vocabulary/files.ts';
import { shownIds } from '../shown.ts';
import type { VisitRow } from '../tables.ts';
import { areListed } from './conversations.ts';
import { cutPage, PAGE_AND_MORE } from './find.ts';
import { firstNameOrNull } from './harmless.ts';

type Row = Pick<VisitFile, 'id' | 'size' | 'where'> & {
  /** For its kind alone, unless the team shows the file. */
  name: string;
  createdAt: string;
  by: string | null;
  shown: number;
};

const carriedBy = (area: string) =>
  sql`exists (select 1 from fileCarriers where fileId = files.id and area = ${area})`;

/** Those of notes to self, of drafts and of boards are missing. */
const place = sql`case
    when ${carriedBy('tickets')} then 'email'
    when exists (select 1 from fileCarriers join conversations on conversations.id = placeId
      where fileId = files.id and area = 'chat' and ${areListed}) then 'chat'
    when not exists (select 1 from fileCarriers where fileId = files.id) then 'pending' end`;
/** Of what the team shows, wherever that is. */
const placeOfShown = sql`coalesce(${place}, iif(${carriedBy('chat')}, 'chat', 'pending'))`;

/** The latest first. With the first page comes all that the team shows, however old it is. */
export function filesOf({ id, organizationId }: VisitRow, before?: string): VisitPage<VisitFile> {
  const columns = sql`files.id, name, size, createdAt, ${memberName(sql`uploadedById`)} as by`;
  const records = sql`from files cross join fileRecords on fileRecords.id = files.id`;
  const theirs = shownIds(id, 'file');
  const shownFiles = before
    ? []
    : all<Row>(
        // Few are shown, so they are found by their ids.
        sql`select ${columns}, ${placeOfShown} as "where", 1 as shown ${records}
            where files.id in ${theirs} and +files.organizationId = ${organizationId}`,
      );
  const found = all<Row>(
    sql`select ${columns}, ${place} as "where", 0 as shown ${records}
        where files.organizationId = ${organizationId} and createdAt < ${before ?? '9'} and "where" is not null and files.id not in ${theirs}
        order by createdAt desc limit ${PAGE_AND_MORE}`,
  );
  const { page, next } = cutPage(found, ({ createdAt }) => createdAt);
  const listed = [...shownFiles, ...page].toSorted((a, b) => (a.createdAt < b.createdAt ? 1 : -1));
  return {
    data: listed.map(({ name, createdAt, by, shown, ...file }) => ({
      ...file,
      kind: kindFromName(name),
      hidden: !shown,
      byFirstName: firstNameOrNull(by),
      at: createdAt,
      fileName: shown ? name : null,
      contentUrl: shown ? `/api/support/v1/visits/${id}/files/${file.id}/content` : null,
    })),
    next,
  };
}

/** For a path below `/visits/:visit`: a file for as long as the team shows it. */
export function shownFile(id: string, _: Account, { visit = '' }: Record<string, string>): StoredFile {
  const file = get<StoredFile>(
    sql`select * from files where id = ${id} and id in ${shownIds(visit, 'file')}
          and organizationId = (select organizationId from supportVisits where id = ${visit})`,
  );
  if (!file) throw notFound('Nobody shows this file to you at the moment.');
  return file;
}
