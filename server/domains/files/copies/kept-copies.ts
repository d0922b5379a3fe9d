/** How a file is shown: copies that this server made of it. They are stored files of their own and go with it. */
import { get, insert, sql } from '#server/core/database.ts';
import { type Content, keepFile, type StoredFile } from '#server/core/files.ts';

export type CopyName = 'thumbnail' | 'view' | 'full' | 'slide' | 'poster' | 'film' | 'pdf';

export type Made = { kind: 'jpeg' | 'webp' | 'mp4' | 'pdf'; content: Content };

export function keepCopy(file: StoredFile, copy: CopyName, { kind, content }: Made): Promise<string> {
  const { organizationId } = file;
  return keepFile(content, { organizationId, name: `${copy}.${kind}` }, ({ id }) => {
    insert('filePictures', { fileId: file.id, size: copy, pictureId: id });
    return id;
  });
}

export const copyOf = (fileId: string, copy: CopyName): StoredFile | undefined =>
  get<StoredFile>(
    sql`select files.* from filePictures join files on files.id = pictureId
        where fileId = ${fileId} and filePictures.size = ${copy}`,
  );
