/**
 * What stands in files, and finding them by it. A file is found by whoever may open it, where it went with an e-mail or a message of
 * team chat.
 *
 * reading/   has texts, documents, pictures and scans read, in the queue in which files' other copies are made
 * finding/   the index, kept by indexing.ts; `findFiles` searches it
 */

import { sql } from '#server/core/database.ts';
import type { Domain } from '#server/core/domain.ts';
import { readableFiles } from '#server/domains/files/public/access.ts';
import { findFile, findFiles } from './finding/find.ts';
import { keepIndexing } from './finding/indexing.ts';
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
  sibboLookups: {
    'files.search': (member, search) => {
      if (search.fileId === undefined) return findFiles(member, search);
      const file = findFile(member, search.fileId);
      return { hits: file ? [file] : [], more: false, unread: 0 };
    },
  },
};
