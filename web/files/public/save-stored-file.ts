import type { FileInfo } from '#shared/records/files.ts';
import { downloadName, fileKind } from '#shared/vocabulary/files.ts';
import { nativeHost } from '#web/foundation/host.ts';
import { pressDownload } from './download-file.ts';
import { fileUrl } from './file-addresses.ts';

/** Saves a stored file without leaving the page. On a phone, where pages cannot save, the app opens it. */
export async function saveStoredFile(file: FileInfo): Promise<void> {
  const name = downloadName(file.name, fileKind(file));
  if (nativeHost) await nativeHost.openFile(fileUrl(file), name);
  else pressDownload(fileUrl(file), name);
}
