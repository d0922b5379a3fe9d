/** What the app keeps of files on the phone, all of it in its cache folder: the system may clear that at any time. */
import { Capacitor } from '@capacitor/core';
import { Directory, type FileInfo, Filesystem } from '@capacitor/filesystem';
import { dataAddress } from '#web/foundation/data-address.ts';
import { quietly } from '../native-plugins.ts';

const place = (path: string) => ({ path, directory: Directory.Cache });

/** A multiple of three bytes, so that the pieces make one text. */
const PIECE_BYTES = 12 * 1024 * 1024;

/** Answers the file's path on the phone, for its own programs. */
export async function writeFile(path: string, content: Blob): Promise<string> {
  const first = await inBase64(content.slice(0, PIECE_BYTES));
  const { uri } = await Filesystem.writeFile({ ...place(path), data: first, recursive: true });
  for (let from = PIECE_BYTES; from < content.size; from += PIECE_BYTES) {
    // A long film never fits into memory.
    const data = await inBase64(content.slice(from, from + PIECE_BYTES));
    await Filesystem.appendFile({ ...place(path), data });
  }
  return uri;
}

async function inBase64(bytes: Blob): Promise<string> {
  const address = await dataAddress(bytes);
  return address.slice(address.indexOf(',') + 1);
}

/** The address under which pages load a file of the phone. */
export const pageAddress = (path: string): string => Capacitor.convertFileSrc(path);

/** The same for a file of the app's; fails when it is not there any more. */
export async function addressOf(path: string): Promise<string> {
  const { uri } = await Filesystem.stat(place(path));
  return pageAddress(uri);
}

/** Nothing where the folder is not there yet. */
export async function filesIn(folder: string): Promise<FileInfo[]> {
  const listed = await Filesystem.readdir(place(folder)).catch(() => null);
  return listed?.files.filter(({ type }) => type === 'file') ?? [];
}

export const removeFile = (path: string): Promise<void> => quietly(Filesystem.deleteFile(place(path)));

export const removeFolder = (path: string): Promise<void> =>
  quietly(Filesystem.rmdir({ ...place(path), recursive: true }));

export const moveFile = (from: string, to: string): Promise<void> =>
  Filesystem.rename({ from, to, directory: Directory.Cache, toDirectory: Directory.Cache });

/** Downloads straight to the phone, past the page's memory. Answers how many bytes came. */
export async function download(url: string, path: string, headers: Record<string, string>): Promise<number> {
  await Filesystem.downloadFile({ ...place(path), url, headers, recursive: true });
  return (await Filesystem.stat(place(path))).size;
}

/** A part of a file of the phone's. */
export async function readPart(
  path: string,
  offset: number,
  length: number,
): Promise<Uint8Array<ArrayBuffer>> {
  const { data } = await Filesystem.readFile({ path, offset, length });
  return typeof data === 'string' ? bytesOf(data) : new Uint8Array(await data.arrayBuffer());
}

/** `Uint8Array.from` takes a hundred times as long: the page would stand still for a second at each piece of a photo. */
export function bytesOf(base64: string): Uint8Array<ArrayBuffer> {
  const text = atob(base64);
  const bytes = new Uint8Array(text.length);
  for (let place = 0; place < text.length; place += 1) bytes[place] = text.charCodeAt(place);
  return bytes;
}
