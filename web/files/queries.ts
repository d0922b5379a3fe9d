import type { FileInfo } from '#shared/records/files.ts';
import { splitFileName } from '#shared/vocabulary/files.ts';
import { apiRequest, uploadFile } from '#web/foundation/api.ts';
import { appQueryCache } from '#web/foundation/query-cache.ts';

export const uploadWholeFile = (file: File, signal: AbortSignal) =>
  uploadFile<FileInfo>('/files', file, { 'X-File-Name': encodedFileName(file.name) }, signal);

export const renameFile = (id: string, name: string) =>
  apiRequest<FileInfo>('PATCH', `/files/${id}`, { name });

export const deleteFile = (id: string) => apiRequest('DELETE', `/files/${id}`);

export const refreshMessages = (conversationId: string) =>
  void appQueryCache.invalidateQueries({ queryKey: ['varno', 'chat', 'messages', conversationId] });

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
