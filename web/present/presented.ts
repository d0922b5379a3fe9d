import type { FileInfo } from '#shared/records/files.ts';
import { MINUTE_MS } from '#shared/vocabulary/durations.ts';
import { keptRecord } from '#web/foundation/device/kept-json.ts';
import { keepInTab, readFromTab } from '#web/foundation/device/tab-storage.ts';
import { createStore } from '#web/foundation/store.ts';
import { remember, rememberedFor } from './remembered.ts';

export type PresentedFile = Pick<FileInfo, 'id' | 'name' | 'kind'>;

type Presented = {
  file: PresentedFile;
  /** Takes a copy that somebody drew on where it belongs. */
  saveCopy: (copy: File) => Promise<void>;
};

/** A page that is loaded anew in the middle of a talk is back by then, and goes on with it. */
const BACK_WITHIN_MS = MINUTE_MS;
const LEFT = 'varno.presenting';

/**
 * What the person presents now. It stands beside the screens: the message with the file may be deleted, or another one opened,
 * and the talk goes on.
 */
export const presented = createStore<Presented | null>(leftByReload());

addEventListener('pagehide', () => {
  const { file } = presented.get() ?? {};
  keepInTab(LEFT, file ? JSON.stringify({ file, at: Date.now() }) : null);
});

function leftByReload(): Presented | null {
  const { file, at = 0 } = keptRecord<{ file: PresentedFile; at: number }>(readFromTab(LEFT));
  keepInTab(LEFT, null);
  return file && Date.now() - at <= BACK_WITHIN_MS ? { file, saveCopy: download } : null;
}

async function download(copy: File): Promise<void> {
  const { saveBlob } = await import('#web/files/public/save-blob.ts');
  await saveBlob(copy, copy.name);
}

/** Leads the presenter back, on whichever device of theirs. */
export function goOnPresenting(id: string, file: PresentedFile): void {
  if (rememberedFor(file.id)?.id !== id) remember(file.id, { id, link: null });
  presented.set({ file, saveCopy: download });
}
