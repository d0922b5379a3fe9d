/**
 * Large files come in pieces, so that a lost connection costs one piece at most. Each is written to its place in the file
 * and counts once that is noted: what came torn or damaged is written over by its next try. So neither memory nor disk
 * holds anything twice.
 */
import { createHash } from 'node:crypto';
import { existsSync, rmSync } from 'node:fs';
import { type FileHandle, mkdir, open } from 'node:fs/promises';
import { dirname } from 'node:path';
import { write } from '../database.ts';
import { beginningOf, moveFile, pathOf, syncFolder } from '../files.ts';
import { Refusal } from '../refusal.ts';

type NotAPromise<Result> = Result extends PromiseLike<unknown> ? never : Result;

/**
 * Who writes each file, and what they are just doing. A page that lost its connection sends the piece again, while the
 * server may still wait for the rest of the first one: only the last one goes on.
 */
const writers = new Map<string, { step: Promise<unknown> }>();

/**
 * Keeps the piece that begins at `start`, unless it is not what its sender meant to send. `hold` notes that it is there.
 * Each part of the content is gone once the next one is asked for.
 */
export async function keepPiece<Result>(
  content: AsyncIterable<Uint8Array>,
  { fileId, start, sha256 }: { fileId: string; start: number; sha256: string },
  hold: (size: number) => NotAPromise<Result>,
): Promise<Result> {
  const path = beginningOf(fileId);
  const writer = { step: Promise.resolve(writers.get(fileId)?.step) };
  writers.set(fileId, writer);
  const isAlone = () => writers.get(fileId) === writer;
  const take = <Step>(step: Promise<Step>) => {
    writer.step = step.catch(() => {});
    return step;
  };
  let isKept = false;
  try {
    await writer.step;
    if (!isAlone()) throw cameAgain();
    await using file = await take(openAt(path, start));
    const hash = createHash('sha256');
    let end = start;
    for await (const bytes of content) {
      if (!isAlone()) throw cameAgain();
      hash.update(bytes);
      await take(writeWhole(file, bytes, end));
      end += bytes.length;
      letGo(bytes);
    }
    if (hash.digest('hex') !== sha256) {
      throw new Refusal(409, 'damaged', 'A piece of the file was damaged on its way.');
    }
    if (!isAlone()) throw cameAgain();
    // An earlier try may have been longer.
    await take(file.truncate(end));
    await file.sync();
    if (start === 0) syncFolder(dirname(path));
    if (!isAlone()) throw cameAgain();
    const result = write(() => hold(end - start));
    isKept = true;
    return result;
  } finally {
    if (isAlone()) {
      if (start === 0 && !isKept) rmSync(path, { force: true });
      writers.delete(fileId);
    }
  }
}

const cameAgain = () => new Refusal(409, 'other_piece', 'This piece of the file came once more.');

async function openAt(path: string, start: number): Promise<FileHandle> {
  if (start === 0) {
    await mkdir(dirname(path), { recursive: true });
    return open(path, 'w');
  }
  const file = await open(path, 'r+');
  if ((await file.stat()).size >= start) return file;
  await file.close();
  throw new Error('What came before this piece is gone.');
}

async function writeWhole(file: FileHandle, bytes: Uint8Array, start: number): Promise<void> {
  for (let done = 0; done < bytes.length; ) {
    const { bytesWritten } = await file.write(bytes, done, bytes.length - done, start + done);
    done += bytesWritten;
  }
}

/** Left to the engine, which tidies up late, the memory of what came would be that of half a film. */
function letGo({ buffer, byteLength }: Uint8Array): void {
  if (buffer instanceof ArrayBuffer && buffer.byteLength === byteLength) buffer.transfer(0);
}

/** Puts a file of which all pieces are there in its place. `hold` notes that it is whole. */
export function placeFile(fileId: string, hold: () => void): void {
  write(() => {
    hold();
    // A server that was stopped right after this and before the write's end has done it already.
    if (!existsSync(pathOf(fileId))) moveFile(beginningOf(fileId), pathOf(fileId));
  });
}
