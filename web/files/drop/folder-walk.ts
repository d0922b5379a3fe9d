import { KNOWN_EXTENSIONS } from '#shared/vocabulary/files.ts';

/** What did not come along when folders were dropped. */
export type DropNote = {
  /** Files of the system, and files of kinds that are not kept. */
  leftOut: { hidden: number; kind: number };
  folders: number;
  /** Files beyond the limit. */
  overLimit: number;
  /** The browser could not look into the folders. */
  folderOnly: boolean;
};

export const NOTHING_LEFT_OUT: DropNote = {
  leftOut: { hidden: 0, kind: 0 },
  folders: 0,
  overLimit: 0,
  folderOnly: false,
};

export type Walked = { files: File[]; note: DropNote };

const MOST_FILES = 100;
const MOST_ENTRIES = 10_000;

const isHidden = (name: string) =>
  name.startsWith('.') || ['__MACOSX', 'Thumbs.db', 'desktop.ini'].includes(name);

function isKnownKind(name: string): boolean {
  const dot = name.lastIndexOf('.');
  return dot > 0 && KNOWN_EXTENSIONS.has(name.slice(dot + 1).toLowerCase());
}

/** All files of dropped folders, as deep as they go. What lies beside the folders is taken whatever it is. */
export async function walkEntries(entries: readonly FileSystemEntry[], most = MOST_FILES): Promise<Walked> {
  const files: File[] = [];
  const note = structuredClone(NOTHING_LEFT_OUT);
  let visited = 0;

  async function takeFile(entry: FileSystemFileEntry, isInside: boolean) {
    if (isInside && !isKnownKind(entry.name)) note.leftOut.kind += 1;
    else if (files.length === most) note.overLimit += 1;
    else files.push(await new Promise<File>((resolve, reject) => entry.file(resolve, reject)));
  }

  async function takeFolder(entry: FileSystemDirectoryEntry) {
    const inside = await entriesOf(entry);
    note.folders += 1;
    await walk(inside, true);
  }

  async function walk(some: readonly FileSystemEntry[], isInside: boolean) {
    for (const entry of some) {
      visited += 1;
      if (visited > MOST_ENTRIES) return;
      if (isInside && isHidden(entry.name)) {
        note.leftOut.hidden += 1;
        continue;
      }
      try {
        // One after the other: files keep the order in which the person sees them.
        await (isFolder(entry) ? takeFolder(entry) : takeFile(entry as FileSystemFileEntry, isInside));
      } catch {
        // What cannot be read stays out.
      }
    }
  }

  await walk(entries, false);
  return { files, note };
}

export const isFolder = (entry: FileSystemEntry): entry is FileSystemDirectoryEntry => entry.isDirectory;

/** A folder gives its entries in stretches, and an empty one at the end. */
async function entriesOf(folder: FileSystemDirectoryEntry): Promise<FileSystemEntry[]> {
  const reader = folder.createReader();
  const all: FileSystemEntry[] = [];
  for (;;) {
    // The reader has one answer at a time.
    const some = await new Promise<FileSystemEntry[]>((resolve, reject) =>
      reader.readEntries(resolve, reject),
    );
    if (some.length === 0) return all;
    all.push(...some);
  }
}
