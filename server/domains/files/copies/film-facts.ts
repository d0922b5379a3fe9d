/** What is inside of a film, whatever its name says. */
import { type FileHandle, open } from 'node:fs/promises';

type FilmFacts = {
  /** The container, as `ffmpeg` calls it. */
  format: string;
  /** It is more than a sound. */
  hasPictures: boolean;
  /** Browsers cannot play it as it is. */
  needsCopy: boolean;
  durationMs: number | null;
};

/** The pictures inside an MP4 that browsers know. Phones also write others. */
const PLAYABLE_PICTURES = ['avc1', 'avc3', 'av01', 'vp09'];
/** The same for what one hears: of other kinds, such as Dolby's, the film would play without a sound. */
const PLAYABLE_SOUNDS = ['mp4a', 'Opus', 'fLaC', '.mp3'];

/** Nothing when it is no film that we know. */
export async function filmFacts(path: string): Promise<FilmFacts | undefined> {
  const file = await open(path);
  try {
    const start = Buffer.alloc(400);
    await file.read(start, 0, start.length, 0);
    const format = formatOf(start);
    if (format === 'mov') return await movieFacts(file);
    return format === undefined
      ? undefined
      : { format, hasPictures: true, needsCopy: true, durationMs: null };
  } finally {
    await file.close();
  }
}

function formatOf(start: Buffer): string | undefined {
  const isHex = (hex: string, at = 0) => start.subarray(at, at + hex.length / 2).toString('hex') === hex;
  const text = (at: number) => start.toString('latin1', at, at + 4);
  if (['ftyp', 'moov', 'mdat', 'wide', 'free', 'skip'].includes(text(4))) return 'mov';
  if (isHex('1a45dfa3')) return 'matroska';
  if (text(0) === 'RIFF' && text(8) === 'AVI ') return 'avi';
  if (isHex('3026b2758e66cf11')) return 'asf';
  if (text(0).startsWith('FLV')) return 'flv';
  if (isHex('000001ba')) return 'mpeg';
  if (isHex('000001b3')) return 'mpegvideo';
  // Every packet begins with the same letter; those of cameras have four more bytes before it.
  const isStream = [188, 192].some((size) => start[size - 188] === 0x47 && start[2 * size - 188] === 0x47);
  return isStream ? 'mpegts' : undefined;
}

type Box = { type: string; start: number; end: number };

/** The parts of an MP4 between two places. */
async function* boxesIn(file: FileHandle, from: number, to: number): AsyncGenerator<Box> {
  const head = Buffer.alloc(16);
  for (let at = from; at + 8 <= to; ) {
    const { bytesRead } = await file.read(head, 0, 16, at);
    if (bytesRead < 8) return;
    const short = head.readUInt32BE(0);
    const size = short === 1 ? Number(head.readBigUInt64BE(8)) : short || to - at;
    if (size < 8) return;
    yield { type: head.toString('latin1', 4, 8), start: at + (short === 1 ? 16 : 8), end: at + size };
    at += size;
  }
}

async function boxAt(file: FileHandle, inside: Box, ...path: readonly string[]): Promise<Box | undefined> {
  let found: Box | undefined = inside;
  for (const type of path) {
    const around: Box = found;
    found = undefined;
    for await (const box of boxesIn(file, around.start, around.end)) if (box.type === type) found ??= box;
    if (!found) return undefined;
  }
  return found;
}

async function movieFacts(file: FileHandle): Promise<FilmFacts | undefined> {
  const { size } = await file.stat();
  const moov = await boxAt(file, { type: '', start: 0, end: size }, 'moov');
  if (!moov) return undefined;
  const pictures: string[] = [];
  const sounds: string[] = [];
  for await (const track of boxesIn(file, moov.start, moov.end)) {
    if (track.type !== 'trak') continue;
    const kind = await bytesOf(file, await boxAt(file, track, 'mdia', 'hdlr'), 12);
    const description = await bytesOf(file, await boxAt(file, track, 'mdia', 'minf', 'stbl', 'stsd'), 16);
    const found = { vide: pictures, soun: sounds }[kind?.toString('latin1', 8, 12) ?? ''];
    found?.push(description?.toString('latin1', 12, 16) ?? '');
  }
  return {
    format: 'mov',
    hasPictures: pictures.length > 0,
    needsCopy:
      pictures.some((kind) => !PLAYABLE_PICTURES.includes(kind)) ||
      // Browsers take the first one that they know.
      (sounds.length > 0 && !sounds.some((kind) => PLAYABLE_SOUNDS.includes(kind))),
    durationMs: await lengthOf(file, moov),
  };
}

async function lengthOf(file: FileHandle, moov: Box): Promise<number | null> {
  const head = await bytesOf(file, await boxAt(file, moov, 'mvhd'), 32);
  if (!head) return null;
  const isLong = head[0] === 1;
  const unitsInSecond = head.readUInt32BE(isLong ? 20 : 12);
  const units = isLong ? Number(head.readBigUInt64BE(24)) : head.readUInt32BE(16);
  return unitsInSecond > 0 && units > 0 ? Math.round((units / unitsInSecond) * 1000) : null;
}

async function bytesOf(file: FileHandle, box: Box | undefined, length: number): Promise<Buffer | undefined> {
  if (!box || box.end - box.start < length) return undefined;
  const bytes = Buffer.alloc(length);
  await file.read(bytes, 0, length, box.start);
  return bytes;
}
