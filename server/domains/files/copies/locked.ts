/** Whether a document can only be opened with a password. Read for nothing but the reason why it is not shown. */
import { type FileHandle, open, readFile } from 'node:fs/promises';
import { strFromU8, unzipSync } from 'fflate';

/** Whatever cannot be read is damaged, and nothing else is known of it. */
export const isLocked = (path: string): Promise<boolean> =>
  hasLock(path).catch((error: unknown) => {
    console.warn(`A document is damaged. ${error}`);
    return false;
  });

async function hasLock(path: string): Promise<boolean> {
  await using file = await open(path);
  const head = await bytesAt(file, 0, 512);
  if (head.toString('latin1', 0, 2) === 'PK') return isLockedOpenDocument(path);
  if (head.toString('hex', 0, 8) !== 'd0cf11e0a1b11ae1') return false;
  // Microsoft's older files are small disks: sectors, a table of which one follows which, and a list of what lies where.
  const size = 2 ** head.readUInt16LE(0x1e);
  // A damaged one may say that a sector takes all memory.
  if (size > LARGEST_SECTOR) return false;
  const sector = (number: number) => bytesAt(file, (number + 1) * size, size);
  const parts = new Map<string, number | undefined>();
  let number = head.readUInt32LE(0x30);
  for (let count = 0; number < LAST_SECTOR && count < MOST_SECTORS; count += 1) {
    const list = await sector(number);
    for (let at = 0; at < size; at += ENTRY_BYTES) {
      const length = Math.max(0, list.readUInt16LE(at + 64) - 2);
      const name = list.toString('utf16le', at, at + Math.min(length, 62));
      // Small parts lie elsewhere.
      const isThere = list.readUInt32LE(at + 120) >= SMALL_BYTES;
      parts.set(name, isThere ? list.readUInt32LE(at + 116) : undefined);
    }
    const table = await sector(head.readUInt32LE(0x4c + 4 * Math.floor((4 * number) / size)));
    number = table.readUInt32LE((4 * number) % size);
  }
  if (parts.has('EncryptedPackage') || parts.has('EncryptedSummary')) return true;
  const text = parts.get('WordDocument');
  if (text !== undefined) return ((await sector(text)).readUInt16LE(0x0a) & 0x0100) !== 0;
  const table = parts.get('Workbook') ?? parts.get('Book');
  return table !== undefined && isLockedWorkbook(await sector(table));
}

const LAST_SECTOR = 0xfffffffa;
const MOST_SECTORS = 100;
const LARGEST_SECTOR = 4096;
const ENTRY_BYTES = 128;
const SMALL_BYTES = 4096;

async function bytesAt(file: FileHandle, start: number, length: number): Promise<Buffer> {
  const { buffer } = await file.read(Buffer.alloc(length), 0, length, start);
  return buffer;
}

/** Its first records are in the clear, and one of them tells how the others are locked. */
function isLockedWorkbook(start: Buffer): boolean {
  const FILE_PASS = 0x2f;
  for (let at = 0; at + 4 <= start.length; at += 4 + start.readUInt16LE(at + 2)) {
    if (start.readUInt16LE(at) === FILE_PASS) return true;
  }
  return false;
}

async function isLockedOpenDocument(path: string): Promise<boolean> {
  const MOST_BYTES = 1_000_000;
  const isList = ({ name, originalSize }: { name: string; originalSize: number }) =>
    name === 'META-INF/manifest.xml' && originalSize < MOST_BYTES;
  const { 'META-INF/manifest.xml': list } = unzipSync(await readFile(path), { filter: isList });
  return list !== undefined && strFromU8(list).includes('encryption-data');
}
