import type { FileArrival, FileInfo, LinkArrival, TempLink } from '#shared/records/files.ts';
import { splitFileName } from '#shared/vocabulary/files.ts';
import { apiRequest, sendBytes, uploadFile } from '#web/foundation/api.ts';

export const uploadWholeFile = (file: File, signal: AbortSignal) =>
  uploadFile<FileInfo>('/files', file, { 'X-File-Name': encodedFileName(file.name) }, signal);

export const renameFile = (id: string, name: string) =>
  apiRequest<FileInfo>('PATCH', `/files/${id}`, { name });

export const deleteFile = (id: string) => apiRequest('DELETE', `/files/${id}`);

/** What comes in pieces: a file of a message, or one behind a temporary link. */
export type ArrivalPath = 'file-arrivals' | 'temp-links';
export type Arrival = Partial<FileArrival & LinkArrival> & Pick<FileArrival, 'pieces' | 'received'>;
export type Piece = { bytes: Blob; sha256: string };

export const beginArrival = (path: ArrivalPath, { name, size }: File, { bytes, sha256 }: Piece) =>
  sendBytes<Arrival>('POST', `/${path}`, bytes, {
    'X-File-Name': encodedFileName(name),
    'X-File-Size': String(size),
    'X-Piece-Sha256': sha256,
  });

export const sendPiece = (path: ArrivalPath, id: string, number: number, { bytes, sha256 }: Piece) =>
  sendBytes('PUT', `/${path}/${id}/pieces/${number}`, bytes, { 'X-Piece-Sha256': sha256 });

export const readArrival = (path: ArrivalPath, id: string) => apiRequest<Arrival>('GET', `/${path}/${id}`);

export const finishFile = (id: string) => apiRequest<FileInfo>('POST', `/file-arrivals/${id}/finish`);

/** Also gives a link that no message carries yet another lifetime. */
export const finishLink = (id: string, minutes: number) =>
  apiRequest<TempLink>('POST', `/temp-links/${id}/finish`, { minutes });

export const cancelArrival = (path: ArrivalPath, id: string, options?: { keepalive: boolean }) =>
  apiRequest('DELETE', `/${path}/${id}`, undefined, options);

const MOST_CHARACTERS = 600;

/** Most scripts need several characters for a letter; a name that becomes too long loses the end of its stem. */
export function encodedFileName(name: string): string {
  const { stem, ext } = splitFileName(name);
  const letters = Array.from(stem, encodeURIComponent);
  const room = MOST_CHARACTERS - encodeURIComponent(ext).length;
  let length = letters.join('').length;
  while (length > room) length -= letters.pop()?.length ?? length;
  return letters.join('') + encodeURIComponent(ext);
}
