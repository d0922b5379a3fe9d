import type { FileInfo } from '#shared/records/files.ts';
import { createStore } from '#web/foundation/store.ts';

/**
 * What the person presents now. It stands beside the screens: the message with the file may be deleted, or another one opened,
 * and the talk goes on.
 */
export const presented = createStore<{
  file: Pick<FileInfo, 'id' | 'name' | 'kind'>;
  /** Takes a copy that somebody drew on where it belongs. */
  saveCopy: (copy: File) => Promise<void>;
} | null>(null);
