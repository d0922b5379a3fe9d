/** ZIP archives of files as they are: pictures and videos do not get smaller. */
import { uniqueFileNames } from '#shared/texts/file-names.ts';
import { UserError } from '#web/foundation/ui/errors.ts';
import { translate } from '#web/foundation/words.ts';

const MOST_BYTES = 0xff_ff_ff_ff;
const VERSION = 20;
const NAMES_ARE_UTF8 = 0x08_00;

/** The files are read once, a little at a time, and never copied. */
export async function writeZip(
  entries: readonly { name: string; blob: Blob }[],
  now = new Date(),
): Promise<Blob> {
  const { time, date } = dosDateTime(now);
  const names = uniqueFileNames(entries.map(({ name }) => name)).map((name) =>
    new TextEncoder().encode(name),
  );
  const files: BlobPart[] = [];
  const directory: BlobPart[] = [];
  let offset = 0;
  let directorySize = 0;
  for (const [index, { blob }] of entries.entries()) {
    const name = names[index] ?? new Uint8Array();
    // One after the other leaves the page its time.
    const checksum = await checksumOf(blob);
    /** What both headers of a file say, in the same order. */
    const facts = [
      u16(VERSION, NAMES_ARE_UTF8, 0, time, date),
      u32(checksum, blob.size, blob.size),
      u16(name.length, 0),
    ];
    files.push(u32(0x04_03_4b_50), ...facts, name, blob);
    directory.push(u32(0x02_01_4b_50), u16(VERSION), ...facts, u16(0, 0, 0), u32(0, offset), name);
    offset += 30 + name.length + blob.size;
    directorySize += 46 + name.length;
    if (offset > MOST_BYTES) {
      throw new UserError(
        translate('These files are too large to save as one .zip. Save them one at a time.'),
      );
    }
  }
  const end = [
    u32(0x06_05_4b_50),
    u16(0, 0, entries.length, entries.length),
    u32(directorySize, offset),
    u16(0),
  ];
  return new Blob([...files, ...directory, ...end], { type: 'application/zip' });
}

/** Numbers of two and four bytes, the lowest byte first. */
const u16 = (...values: number[]) => numbers(2, values);
const u32 = (...values: number[]) => numbers(4, values);

function numbers(size: 2 | 4, values: readonly number[]): Uint8Array<ArrayBuffer> {
  const bytes = new Uint8Array(size * values.length);
  const view = new DataView(bytes.buffer);
  values.forEach((value, index) => {
    if (size === 2) view.setUint16(index * 2, value, true);
    else view.setUint32(index * 4, value, true);
  });
  return bytes;
}

/** Little enough for the page to answer in between. */
const PIECE_BYTES = 512 * 1024;

async function checksumOf(blob: Blob): Promise<number> {
  let checksum = 0;
  for (let at = 0; at < blob.size; at += PIECE_BYTES) {
    const piece = await blob.slice(at, at + PIECE_BYTES).arrayBuffer();
    checksum = crc32(new Uint8Array(piece), checksum);
  }
  return checksum;
}

const table = Uint32Array.from({ length: 256 }, (_, byte) => {
  let value = byte;
  for (let bit = 0; bit < 8; bit += 1) value = value & 1 ? (value >>> 1) ^ 0xed_b8_83_20 : value >>> 1;
  return value;
});

/** The checksum of the bytes; `before`: of what came before them. */
export function crc32(bytes: Uint8Array, before = 0): number {
  let value = ~before;
  for (const byte of bytes) value = (value >>> 8) ^ (table[(value ^ byte) & 255] ?? 0);
  return ~value >>> 0;
}

/** As MS-DOS wrote them, which begins in 1980. */
export function dosDateTime(at: Date): { time: number; date: number } {
  const year = Math.max(1980, at.getFullYear());
  return {
    time: at.getHours() * 2048 + at.getMinutes() * 32 + Math.floor(at.getSeconds() / 2),
    date: (year - 1980) * 512 + (at.getMonth() + 1) * 32 + at.getDate(),
  };
}
