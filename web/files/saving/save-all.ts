import type { FileInfo } from '#shared/records/files.ts';
import { uniqueFileNames } from '#shared/texts/file-names.ts';
import { nativeHost, varnoDesktop } from '#web/foundation/host.ts';
import { sleep } from '#web/foundation/sleep.ts';
import { translate } from '#web/foundation/words.ts';
import { downloadFile } from '../public/download-file.ts';
import { fileUrl } from '../public/file-addresses.ts';
import { canShareFiles } from '../public/file-groups.ts';
import { asSaveItem, fetchAsFile, fetchStored, type SaveItem } from './fetch-file.ts';
import { mediaWords } from './media-words.ts';
import { writeZip } from './write-zip.ts';

declare global {
  interface Window {
    /** Not in every browser. */
    showDirectoryPicker?: (options: object) => Promise<FileSystemDirectoryHandle>;
  }
}

type Tell = (progress: string) => void;

/** Browsers ask about a page that downloads too much at once. */
const BETWEEN_DOWNLOADS_MS = 250;

/** Takes the files out of the app, as this device does it. Answers what to tell the person then, if anything. */
export async function saveAll(files: readonly FileInfo[], tell: Tell): Promise<string | undefined> {
  tell(translate('Getting them ready…'));
  const items = files.map(asSaveItem);
  if (nativeHost) return saveOnPhone(files, items, tell);
  if (varnoDesktop) {
    // First of all: the system asks for a folder only right after a press.
    const folder = await askForFolder();
    if (folder) {
      await saveInFolder(folder, items, tell);
      return translate('{what} saved in the folder {folder}.', {
        what: mediaWords(files, files.length),
        folder: folder.name,
      });
    }
  }
  const fetched = await fetchAll(items, tell);
  if (varnoDesktop) {
    const archive = await writeZip(fetched.map((blob) => ({ name: blob.name, blob })));
    downloadFile(archive, `${mediaWords(files, files.length)}.zip`);
    return undefined;
  }
  if (await share(fetched)) return undefined;
  for (const [index, name] of uniqueFileNames(fetched.map(({ name }) => name)).entries()) {
    const file = fetched[index];
    if (index > 0) await sleep(BETWEEN_DOWNLOADS_MS);
    if (file) downloadFile(file, name);
  }
  return translate('{what} saved to your downloads.', { what: mediaWords(files, files.length) });
}

const gettingText = (n: number, total: number) => translate('Getting {n} of {total}…', { n, total });

async function saveOnPhone(
  files: readonly FileInfo[],
  items: readonly SaveItem[],
  tell: Tell,
): Promise<string | undefined> {
  const saved = await nativeHost?.saveAll(
    items.map(({ file, name, mime }) => ({ url: fileUrl(file), name, mime })),
    (done, total) => tell(done < total ? gettingText(done + 1, total) : translate('Saving…')),
  );
  // On some phones the person chose in the share sheet where they go.
  if (saved === undefined) return undefined;
  return translate('{what} saved to your Gallery, in the Halvo Varno album.', {
    what: mediaWords(files, saved),
  });
}

/** Nothing where none can be chosen. Whoever cancels ends the whole run. */
async function askForFolder(): Promise<FileSystemDirectoryHandle | undefined> {
  try {
    return await window.showDirectoryPicker?.({ mode: 'readwrite', startIn: 'pictures' });
  } catch (error) {
    if (isCancelled(error)) throw error;
    return undefined;
  }
}

/** Each file goes to the disk as it comes. What the folder has already stays as it is. */
async function saveInFolder(
  folder: FileSystemDirectoryHandle,
  items: readonly SaveItem[],
  tell: Tell,
): Promise<void> {
  const taken: string[] = [];
  for await (const name of folder.keys()) taken.push(name);
  const names = uniqueFileNames(
    items.map(({ name }) => name),
    taken,
  );
  for (const [index, item] of items.entries()) {
    tell(gettingText(index + 1, items.length));
    await saveOne(folder, names[index] ?? item.name, await fetchStored(item));
  }
}

async function saveOne(folder: FileSystemDirectoryHandle, name: string, { body }: Response): Promise<void> {
  const place = await folder.getFileHandle(name, { create: true });
  try {
    await (body ?? new Blob().stream()).pipeTo(await place.createWritable());
  } catch (error) {
    // Half a film, or an empty place that has its name, is worse than none.
    await folder.removeEntry(name).catch(() => {});
    throw error;
  }
}

async function fetchAll(items: readonly SaveItem[], tell: Tell): Promise<File[]> {
  const fetched: File[] = [];
  for (const [index, item] of items.entries()) {
    tell(gettingText(index + 1, items.length));
    fetched.push(await fetchAsFile(item));
  }
  return fetched;
}

/** Through the share sheet of a touch device. False where that is not to be had. */
export async function share(files: File[], title?: string): Promise<boolean> {
  if (!matchMedia('(pointer: coarse)').matches || !canShareFiles() || !navigator.canShare({ files })) {
    return false;
  }
  return offerToShare(files, title);
}

/** False when too much time has passed since the press: the system then shares nothing. */
export async function offerToShare(files: File[], title?: string): Promise<boolean> {
  try {
    await navigator.share({ files, title });
    return true;
  } catch (error) {
    if (error instanceof DOMException && error.name === 'NotAllowedError') return false;
    throw error;
  }
}

/** The person changed their mind: there is nothing to tell. */
export const isCancelled = (error: unknown): boolean =>
  error instanceof DOMException && error.name === 'AbortError';
