/** Takes files out of the app: to the share sheet, the gallery, or the system's way to draw on them. */
import { Share } from '@capacitor/share';
import { UserError } from '#web/foundation/ui/errors.ts';
import { translate } from '#web/foundation/words.ts';
import { isIphone, quietly, VarnoMarkup, VarnoSave } from '../native-plugins.ts';
import { webFetch } from '../phone-fetch.ts';
import { fetchBlob } from './fetch-blob.ts';
import { pageAddress, removeFolder, writeFile } from './phone-folder.ts';

/** The folders of what was taken out. */
export const TAKEN_OUT = ['files', 'save', 'markup'] as const;

const LONGEST_NAME = 120;
/** Phones count the name's bytes, of which Chinese takes three for each character, and the time stands before it. */
const MOST_BYTES = 230;

function safeName(name: string): string {
  // oxlint-disable-next-line no-control-regex -- these too
  const harmless = name.replace(/[\\/:*?"<>|\u0000-\u001F]/g, '_');
  const letters = Array.from(harmless).slice(-LONGEST_NAME);
  while (new TextEncoder().encode(letters.join('')).length > MOST_BYTES) letters.shift();
  return letters.join('') || 'file';
}

export async function openFile(address: string, name: string): Promise<void> {
  await offer(await fetchBlob(address), name);
}

export const shareLocal = (file: File): Promise<void> => offer(file, file.name);

async function offer(content: Blob, name: string): Promise<void> {
  const path = await writeFile(`files/${Date.now()}-${safeName(name)}`, content);
  // Whoever closes the sheet has changed their mind.
  await quietly(Share.share({ title: name, files: [path] }));
}

type Saved = { url: string; name: string; mime: string };

/** Answers how many went to the gallery, or nothing when the person chose in the share sheet. */
export async function saveAll(
  files: readonly Saved[],
  onProgress: (done: number, total: number) => void,
): Promise<number | undefined> {
  const folder = `save/${Date.now()}`;
  const written: { path: string; name: string; mime: string }[] = [];
  for (const [index, { url, name, mime }] of files.entries()) {
    onProgress(index, files.length);
    // One after the other, or they would fill the memory.
    const path = await writeFile(`${folder}/${index + 1}-${safeName(name)}`, await fetchBlob(url));
    written.push({ path, name, mime });
  }
  onProgress(files.length, files.length);
  if (!isIphone) {
    const saved = await saveInGallery(written);
    if (saved !== undefined) {
      await removeFolder(folder);
      return saved;
    }
  }
  const title = translate('{n} files', { n: files.length });
  await quietly(Share.share({ title, files: written.map(({ path }) => path) }));
  return undefined;
}

/** Nothing on phones that are too old for it. */
async function saveInGallery(files: Parameters<typeof VarnoSave.toGallery>[0]['files']) {
  try {
    return (await VarnoSave.toGallery({ files })).saved;
  } catch (error) {
    if ((error as { code?: unknown }).code === 'OLD_ANDROID') return undefined;
    throw error;
  }
}

/** Answers the copy that was drawn on, if anything was. */
export async function markUp(address: string, name: string): Promise<File | undefined> {
  const path = await writeFile(`markup/${Date.now()}/${safeName(name)}`, await fetchBlob(address));
  const edited = await VarnoMarkup.edit({ path, name });
  if (!edited.path) return undefined;
  const answer = await webFetch(pageAddress(edited.path)).catch(() => null);
  if (!answer?.ok) throw new UserError(translate('The marked-up copy could not be read.'));
  const copy = await answer.blob();
  return new File([copy], edited.name ?? name, { type: copy.type || 'application/octet-stream' });
}
