/**
 * What stands in files, and finding them by it. A file is found by whoever may open it, where it went with an e-mail or a message of
 * team chat.
 *
 * reading/   has texts, documents, pictures and scans read, in the queue in which files' other copies are made
 * searching/ the index, kept by indexing.ts; `findFiles` searches it
 * sibbo/     how Sibbo finds files, also those of the CRM, and what it proposes to do with them
 */

import { sql } from '#server/core/database.ts';
import type { Domain } from '#server/core/domain.ts';
import { route } from '#server/core/routes.ts';
import { readableFiles } from '#server/domains/files/public/access.ts';
import type { OpenedFile } from '#shared/records/sibbo.ts';
import { openFoundFileRule } from '#shared/rules/sibbo.ts';
import { keepIndexing } from './searching/indexing.ts';
import { openedFile } from './sibbo/files.ts';
import { searchFiles } from './sibbo/lookup.ts';
import { fileActions } from './sibbo/sending.ts';
import { foundFileTables } from './tables.ts';

export const domain: Domain = {
  name: 'found-files',
  after: ['file-records', 'tickets', 'chat'],
  tables: foundFileTables,
  start: keepIndexing,
  exports: {
    'Words in files': (reader) =>
      sql`select fileId, name, text, pictureText as textInPictures
          from foundFiles join fileRecords on fileRecords.id = fileId join files on files.id = fileId
          where ${readableFiles(reader)} and (text <> '' or pictureText <> '') order by rowKey`,
  },
  notExported: ['changedFiles'],
  sibboLookups: { 'files.search': searchFiles },
  sibboActions: fileActions,
  routes: [
    route(
      'POST',
      '/sibbo/files/open',
      { can: 'everyone', body: openFoundFileRule },
      async ({ member, body }): Promise<OpenedFile> => {
        const file = await openedFile(member, body);
        return { url: `/api/v1/files/${file.id}`, viewable: file.viewable, file };
      },
    ),
  ],
};
