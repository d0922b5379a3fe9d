/** Where the server serves a stored file. */
import type { FileInfo } from '#shared/records/files.ts';

type Stored = Pick<FileInfo, 'id'>;

/** The file itself; `view`: as it is shown in the page. */
export const fileUrl = ({ id }: Stored, view = false): string =>
  `/api/v1/files/${id}${view ? '?view=1' : ''}`;
export const thumbUrl = ({ id }: Stored): string => `/api/v1/files/${id}?thumb=1`;
export const fullViewUrl = ({ id }: Stored): string => `/api/v1/files/${id}?view=1&full=1`;
export const posterUrl = ({ id }: Stored): string => `/api/v1/files/${id}?poster=1`;

/** What a player plays. */
export function playUrl(file: Pick<FileInfo, 'id' | 'play'>): string {
  const isConverted = file.play?.status === 'ready' && file.play.converted;
  return fileUrl(file, true) + (isConverted ? '&c=1' : '');
}

/** Reads the address of a file as it is shown. `name` tells its converted copy from the original. */
export function parseFileViewUrl(
  address: string,
): { id: string; name: string; converted: boolean } | undefined {
  const [, id, copy] = /^\/api\/v1\/files\/([\da-f-]{36})\?view=1(&c=1)?$/.exec(address) ?? [];
  return id ? { id, name: id + (copy ? '-c' : ''), converted: copy !== undefined } : undefined;
}
