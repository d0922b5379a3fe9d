import { fileInfos } from '#server/domains/files/public/records.ts';
import type { NewAttachment } from './messages.ts';

/** Stored files as a message takes them along. Those that are gone are left out. */
export function attachmentsFrom(fileIds: readonly string[]): NewAttachment[] {
  const files = fileInfos(fileIds);
  return fileIds.flatMap((fileId) => {
    const file = files.get(fileId);
    return file ? [{ fileId, name: file.name, size: file.size }] : [];
  });
}
