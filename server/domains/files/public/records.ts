/** Stored files as pages know them. */
import { all, anyOf, get, insert, sql, update, write } from '#server/core/database.ts';
import { type Content, keepFile, pathOf, type StoredFile } from '#server/core/files.ts';
import { isNoRoom } from '#server/core/no-room.ts';
import { shownPicture } from '#server/core/pictures.ts';
import { notFound } from '#server/core/refusal.ts';
import type { FileInfo } from '#shared/records/files.ts';
import { AUDIO_KINDS, kindFromName, PICTURE_KINDS } from '#shared/vocabulary/files.ts';

/** How large pictures are shown: the longest side in pixels. Few people look so closely that they need the last. */
const PICTURE_SIZES = { thumbnail: 480, view: 2560, full: 16_383 };
type PictureSize = keyof typeof PICTURE_SIZES;

/** Keeps what somebody sent, or what came with an e-mail (`uploadedById` null), and makes its pictures. */
export async function addFile(
  content: Content,
  file: { organizationId: string; name: string; uploadedById: string | null },
): Promise<FileInfo> {
  const { uploadedById } = file;
  const id = await keepFile(content, file, (kept) => {
    addRecord(kept, uploadedById);
    return kept.id;
  });
  await makePictures(id);
  return fileInfo(id);
}

/** Part of a write: a stored file becomes one that people can open. */
export function addRecord({ id, organizationId, name }: StoredFile, uploadedById: string | null): void {
  insert('fileRecords', { id, organizationId, uploadedById, picturesDue: isPicture(name) });
}

const isPicture = (name: string) => PICTURE_KINDS.includes(kindFromName(name));

export function fileInfo(id: string): FileInfo {
  const info = fileInfos([id]).get(id);
  if (!info) throw notFound('That file is not here any more.');
  return info;
}

/** The files that are there, by their ids. */
export function fileInfos(fileIds: readonly string[]): Map<string, FileInfo> {
  if (fileIds.length === 0) return new Map();
  const rows = all<Row>(
    sql`select id, name, size, scan, received, failed or quiet as failed,
          exists (select 1 from filePictures where fileId = files.id and filePictures.size = 'view') as viewable
        from fileRecords join files using (id) left join fileArrivals on fileArrivals.fileId = id
        where id in ${anyOf(fileIds)}`,
  );
  return new Map(rows.map((row) => [row.id, asFileInfo(row)]));
}

/** `received` is null once the file is whole. */
type Row = Pick<FileInfo, 'id' | 'name' | 'size' | 'scan'> & {
  viewable: number;
  received: number | null;
  failed: number;
};

function asFileInfo({ received, failed, viewable, ...file }: Row): FileInfo {
  const kind = kindFromName(file.name);
  const arriving = received !== null && {
    state: failed ? ('failed' as const) : ('arriving' as const),
    received,
  };
  const info: FileInfo = { ...file, kind, viewable: viewable === 1, ...(arriving && { arriving }) };
  if (AUDIO_KINDS.includes(kind)) return { ...info, playable: 'audio' };
  if (kind !== 'mp4' && kind !== 'mov') return info;
  return { ...info, playable: 'video', play: { status: 'ready', converted: false, poster: false } };
}

/** A damaged picture, or a file that only calls itself one, gets none and can be saved like any other. */
export async function makePictures(fileId: string): Promise<void> {
  const file = get<StoredFile>(sql`select * from files where id = ${fileId}`);
  if (!file || !isPicture(file.name)) return;
  try {
    // One after the other, or a few uploads would take all the memory.
    await makePicture(file.id, file.organizationId, 'thumbnail');
    await makePicture(file.id, file.organizationId, 'view');
  } catch (error) {
    console.warn(`A file cannot be shown as a picture. ${error}`);
    if (isNoRoom(error)) return;
  }
  noteTried(fileId);
}

const noteTried = (id: string) => write(() => update('fileRecords', { picturesDue: false }, sql`id = ${id}`));

/** For when the server starts: the pictures that it did not get to before it stopped. `onMade` hears of each file. */
export async function makeDuePictures(onMade: (fileId: string) => void): Promise<void> {
  const due = all<{ id: string }>(
    sql`select id from fileRecords where picturesDue and id not in (select fileId from fileArrivals)`,
  );
  for (const { id } of due) {
    // Should it be the one that ended the server, it does so once.
    noteTried(id);
    // oxlint-disable-next-line no-await-in-loop -- one after the other, or they would take all the memory
    await makePictures(id);
    onMade(id);
  }
}

async function makePicture(fileId: string, organizationId: string, size: PictureSize): Promise<void> {
  if (get(sql`select 1 from filePictures where fileId = ${fileId} and filePictures.size = ${size}`)) return;
  const picture = await shownPicture(pathOf(fileId), PICTURE_SIZES[size]);
  if (!picture) return;
  await keepFile([picture.content], { organizationId, name: `${size}.${picture.kind}` }, ({ id }) =>
    insert('filePictures', { fileId, size, pictureId: id }),
  );
}

/** The picture of a file that is `viewable`. */
export async function pictureOf(file: StoredFile, size: PictureSize): Promise<StoredFile | undefined> {
  const kept = () =>
    get<StoredFile>(
      sql`select files.* from filePictures join files on files.id = pictureId
          where fileId = ${file.id} and filePictures.size = ${size}`,
    );
  if (size === 'full' && !kept()) {
    await makePicture(file.id, file.organizationId, size).catch((error: unknown) => {
      // Another request may have made it meanwhile.
      if (!kept()) throw error;
    });
  }
  return kept();
}
