/**
 * Keeps the index of files. The database notes which of them are new, were read or lie elsewhere now; they are looked at soon after, a
 * few at a time, so that nobody waits for it.
 */
import { all, anyOf, get, insert, run, sql, write } from '#server/core/database.ts';
import { isNoRoom } from '#server/core/no-room.ts';
import { kindFromName } from '#shared/vocabulary/files.ts';
import { waitsToBeRead } from '../reading/readers.ts';
import { namePartsOf, sortOf, sortPart, UNREAD, wordsIn } from './parts.ts';
import { partsOfPlaces } from './places.ts';

const AT_ONCE = 20;
const IDLE_MS = 1000;
const BUSY_MS = 20;
/** When nothing can be written. */
const REST_MS = 5000;
/** Whoever searches waits for the newest files, but not for years of them. */
const MOST_BEFORE_SEARCH = 50;

/** Returns what ends it. */
export function keepIndexing(): () => void {
  let timer: NodeJS.Timeout;
  const goOn = () => {
    timer = setTimeout(goOn, indexSome());
  };
  timer = setTimeout(goOn, IDLE_MS);
  return () => clearTimeout(timer);
}

/** Answers how long to wait before the next ones. What could not be written stays noted. */
function indexSome(): number {
  try {
    return indexChanged(AT_ONCE) === AT_ONCE ? BUSY_MS : IDLE_MS;
  } catch (error) {
    console.error('The index of files could not be written; it will be tried again.', error);
    return REST_MS;
  }
}

/** For who is about to search. While the disk is full, they find all but the newest. */
export function indexNewest(): void {
  try {
    indexChanged(MOST_BEFORE_SEARCH);
  } catch (error) {
    if (!isNoRoom(error)) throw error;
  }
}

type Row = {
  rowKey: number;
  fileId: string;
  organizationId: string;
  name: string;
  text: string;
  pictureText: string;
  isWaiting: number;
};

/** The newest ones first. Answers how many there were. */
export function indexChanged(most: number): number {
  if (!get(sql`select 1 from changedFiles limit 1`)) return 0;
  return write(() => {
    const keys = all<{ rowKey: number }>(
      sql`select rowKey from changedFiles order by rowKey desc limit ${most}`,
    ).map(({ rowKey }) => rowKey);
    const rows = all<Row>(
      sql`select rowKey, fileId, organizationId, name, text, pictureText,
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

function indexFile({ rowKey, fileId, organizationId, name, text, pictureText, isWaiting }: Row): void {
  const places = partsOfPlaces(fileId, organizationId);
  // It was taken back, or waits to be sent.
  if (places.length === 0) return;
  const parts = new Set([
    ...places,
    sortPart(sortOf(kindFromName(name))),
    ...(isWaiting ? [UNREAD] : []),
    ...namePartsOf(name),
    ...wordsIn(text),
    ...wordsIn(pictureText),
  ]);
  insert('fileParts', { rowid: rowKey, parts: [...parts].join(' ') });
}
