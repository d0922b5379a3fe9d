import { nativeHost } from '#web/foundation/host.ts';
import { downloadFile } from './download-file.ts';

/** Hands over what the page itself made: through the phone's share sheet, or as a download. */
export async function saveBlob(blob: Blob, name: string): Promise<void> {
  if (nativeHost) await nativeHost.shareLocal(new File([blob], name, { type: blob.type }));
  else downloadFile(blob, name);
}
