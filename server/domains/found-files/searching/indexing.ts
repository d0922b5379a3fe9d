/** Keeps the index of files. The database notes which of them are new, were read or lie elsewhere now. */
import { all, anyOf, get, insert, run, sql, writeLightly } from '#server/core/database.ts';
import { keepIndex, takeNewest } from '#server/core/keep-index.ts';
import { kindFromName } from '#shared/vocabulary/files.ts';
import { waitsToBeRead } from '../reading/readers.ts';
import { namePartsOf, sortOf, sortPart, UNREAD } from './parts.ts';
import { partsOfPlaces } from './places.ts';

/** Whoever searches waits for the newest files, but not for years of them. */
const MOST_BEFORE_SEARCH = 50;

export const keepIndexing = () => keepIndex({ name: 'files', take: indexChanged, atOnce: 10 });

export const indexNewest = () => takeNewest(indexChanged, MOST_BEFORE_SEARCH);

type Row = {
  rowKey: number;
  fileId: string;
  organizationId: string;
  name: string;
  words: string;
  pictureWords: string;
  isWaiting: number;
};

/** The newest ones first. Answers how many there were. */
export function indexChanged(most: number): number {
  if (!get(sql`select 1 from changedFiles limit 1`)) return 0;
  return writeLightly(() => {
    const keys = all<{ rowKey: number }>(
      sql`select rowKey from changedFiles order by rowKey desc limit ${most}`,
    ).map(({ rowKey }) => rowKey);
    const rows = all<Row>(
      sql`select rowKey, fileId, organizationId, name, words, pictureWords,
            exists (select 1 from fileCopies
              where fileCopies.fileId = files.id and ${waitsToBeRead}) as isWaiting
          from foundFiles join files on files.id = fileId where rowKey in ${anyOf(keys)}`,
    );
    run(sql`delete from fileParts where rowid in ${anyOf(keys)}`);
    run(sql`delete from changedFiles where rowKey in ${anyOf(keys)}`);
    for (const row of rows) indexFile(row);
    return keys.length;
  });
}

function indexFile({ rowKey, fileId, organizationId, name, words, pictureWords, isWaiting }: Row): void {
  const places = partsOfPlaces(fileId, organizationId);
  // It was taken back, or waits to be sent.
  if (places.length === 0) return;
  const parts = [
    ...places,
    sortPart(sortOf(kindFromName(name))),
    ...(isWaiting ? [UNREAD] : []),
    ...namePartsOf(name),
    words,
    pictureWords,
  ];
  insert('fileParts', { rowid: rowKey, parts: parts.join(' ') });
}
