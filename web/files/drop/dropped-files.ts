import { canBeRead } from '../uploads/send-whole.ts';
import { isFolder, NOTHING_LEFT_OUT, type Walked, walkEntries } from './folder-walk.ts';

/** Everything that was dropped, with what is in the folders. Ask at once: the browser forgets it after the event. */
export async function droppedFiles(data: DataTransfer): Promise<Partial<Walked> & Pick<Walked, 'files'>> {
  const files = [...data.files];
  const entries = [...data.items]
    .filter(({ kind }) => kind === 'file')
    .map((item) => item.webkitGetAsEntry?.() ?? null);
  const known = entries.filter((entry) => entry !== null);
  if (known.length === entries.length && known.some(isFolder)) return walkEntries(known);

  const whichAreFolders = await Promise.all(files.map(isFolderAsFile));
  const folders = whichAreFolders.filter(Boolean).length;
  if (folders === 0) return { files };
  return {
    files: files.filter((_, index) => !whichAreFolders[index]),
    note: { ...NOTHING_LEFT_OUT, folders, folderOnly: true },
  };
}

/** Some browsers pass a folder as if it were a small file. */
const isFolderAsFile = async (file: File) => !file.type && file.size <= 4096 && !(await canBeRead(file));
