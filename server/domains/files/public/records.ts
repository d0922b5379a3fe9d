/** Stored files as pages know them. */
import { fromAreas } from '#server/core/areas.ts';
import { all, anyOf, get, insert, sql, update, write } from '#server/core/database.ts';
import { NothingDraws } from '#server/core/files/pictures.ts';
import { type Content, keepFile, type StoredFile } from '#server/core/files.ts';
import { note, passes } from '#server/core/no-room.ts';
import { notFound } from '#server/core/refusal.ts';
import type { Language } from '#shared/languages.ts';
import type { FileInfo } from '#shared/records/files.ts';
import { AUDIO_KINDS, kindFromName, PICTURE_KINDS, VIDEO_KINDS } from '#shared/vocabulary/files.ts';
import { type FilmRow, lookIntoFilm, playingOf } from '../copies/films.ts';
import { makePictures } from '../copies/pictures.ts';
import { countPages } from '../copies/scans.ts';

export { pictureOf } from '../copies/pictures.ts';

/** Keeps what somebody sent, or what came with an e-mail (`uploadedById` null), and makes what it is shown with. */
export async function addFile(
  content: Content,
  file: { organizationId: string; name: string; uploadedById: string | null },
): Promise<FileInfo> {
  const { uploadedById } = file;
  const id = await keepFile(content, file, (kept) => {
    addRecord(kept, uploadedById);
    return kept.id;
  });
  await prepareToShow(id);
  return fileInfo(id);
}

/** Part of a write: a stored file becomes one that people can open. */
export function addRecord({ id, organizationId, name }: StoredFile, uploadedById: string | null): void {
  insert('fileRecords', { id, organizationId, uploadedById, picturesDue: isShown(name) });
}

const isShown = (name: string) =>
  [...PICTURE_KINDS, ...VIDEO_KINDS, ...AUDIO_KINDS].includes(kindFromName(name));

export function fileInfo(id: string): FileInfo {
  const info = fileInfos([id]).get(id);
  if (!info) throw notFound('That file is not here any more.');
  return info;
}

/** The files that are there, by their ids. */
export function fileInfos(fileIds: readonly string[]): Map<string, FileInfo> {
  if (fileIds.length === 0) return new Map();
  const rows = all<Row>(
    sql`select id, name, size, scan, crmUrl, spoken, pages, received, failed or quiet as failed,
          format, needsCopy, durationMs, fileCopies.state as filmState,
          (select group_concat(filePictures.size) from filePictures where fileId = files.id) as copies
        from fileRecords join files using (id) left join fileArrivals on fileArrivals.fileId = id
          left join films on films.fileId = id
          left join fileCopies on fileCopies.fileId = id and fileCopies.copy = 'film'
        where id in ${anyOf(fileIds)}`,
  );
  return new Map(rows.map((row) => [row.id, asFileInfo(row)]));
}

/** `received` is null once the file is whole. */
type Row = Pick<FileInfo, 'id' | 'name' | 'size' | 'scan'> &
  FilmRow & {
    received: number | null;
    failed: number;
    crmUrl: string | null;
    spoken: Language | null;
    pages: number | null;
    /** Names, separated by commas. */
    copies: string | null;
  };

function asFileInfo({ received, failed, copies, ...row }: Row): FileInfo {
  const { id, name, size, scan } = row;
  const kind = kindFromName(name);
  const kept = copies?.split(',') ?? [];
  const arriving = received !== null && {
    state: failed ? ('failed' as const) : ('arriving' as const),
    received,
  };
  return {
    id,
    name,
    size,
    scan,
    kind,
    viewable: kept.includes('view'),
    ...(arriving && { arriving }),
    ...(row.crmUrl !== null && { crm: { url: row.crmUrl } }),
    ...(row.spoken !== null && { spoken: row.spoken }),
    ...(row.pages !== null && { pages: row.pages }),
    ...playingOf(kind, row, kept),
  };
}

/** Part of a write: what somebody says in it is in this language. */
export function noteSpokenLanguage(fileId: string, spoken: Language): void {
  update('fileRecords', { spoken }, sql`id = ${fileId}`);
}

/** Part of a write: the CRM has a copy, at this address. */
export function noteFiled(fileId: string, crmUrl: string): void {
  update('fileRecords', { crmUrl }, sql`id = ${fileId}`);
  for (const [, tell] of fromAreas('tellOfFile')) tell(fileId, 'filed');
}

/** Once all of a file is here: makes what it is shown with. */
export async function prepareToShow(fileId: string): Promise<void> {
  const file = get<StoredFile>(sql`select * from files where id = ${fileId}`);
  if (!file) return;
  const kind = kindFromName(file.name);
  try {
    if (PICTURE_KINDS.includes(kind)) await makePictures(file);
    if (kind === 'tiff') await countPages(file);
    else if (isShown(file.name)) await lookIntoFilm(file);
  } catch (error) {
    // A damaged picture, or a file that only calls itself one, can be saved like any other.
    console.warn(`A file cannot be shown. ${error}`);
    if (passes(error) || error instanceof NothingDraws) {
      // The next start makes it.
      void note(() => setDue(fileId, true));
      return;
    }
  }
  write(() => setDue(fileId, false));
}

const setDue = (id: string, picturesDue: boolean) =>
  update('fileRecords', { picturesDue }, sql`id = ${id} and picturesDue is not ${picturesDue}`);

/** For when the server starts: the files that it did not get to before it stopped. `onReady` hears of each. */
export async function prepareDueFiles(onReady: (fileId: string) => void): Promise<void> {
  const due = all<{ id: string }>(
    sql`select id from fileRecords where picturesDue and id not in (select fileId from fileArrivals)`,
  );
  for (const { id } of due) {
    // Should it be the one that ended the server, it does so once.
    write(() => setDue(id, false));
    // One after the other, or they would take all the memory.
    await prepareToShow(id);
    onReady(id);
  }
}
