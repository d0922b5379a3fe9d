/**
 * Large files come in pieces, so that a lost connection costs one piece at most. Each waits on the disk until all are
 * there; nothing is ever held in memory.
 */
import { createHash } from 'node:crypto';
import { createReadStream, statSync } from 'node:fs';
import { rm } from 'node:fs/promises';
import { join } from 'node:path';
import { whenWritten, write } from '../database.ts';
import { type Content, moveFile, pathOf, piecesOf, withTemporaryFile } from '../files.ts';
import { Refusal } from '../refusal.ts';

type NotAPromise<Result> = Result extends PromiseLike<unknown> ? never : Result;

/** Keeps one piece, unless it is not what its sender meant to send. `hold` notes that it is there. */
export async function keepPiece<Result>(
  content: Content,
  { fileId, number, sha256 }: { fileId: string; number: number; sha256: string },
  hold: (size: number) => NotAPromise<Result>,
): Promise<Result> {
  const hash = createHash('sha256');
  async function* hashed() {
    for await (const bytes of content) {
      hash.update(bytes);
      yield bytes;
    }
  }
  return withTemporaryFile(hashed(), (path) => {
    if (hash.digest('hex') !== sha256) {
      throw new Refusal(409, 'damaged', 'A piece of the file was damaged on its way.');
    }
    return write(() => {
      const result = hold(statSync(path).size);
      moveFile(path, join(piecesOf(fileId), String(number)));
      return result;
    });
  });
}

/** Makes the file out of so many pieces. `hold` notes that it is whole. */
export function joinPieces<Result>(
  fileId: string,
  count: number,
  hold: () => NotAPromise<Result>,
): Promise<Result> {
  async function* whole() {
    for (let number = 0; number < count; number += 1) {
      yield* createReadStream(join(piecesOf(fileId), String(number)), { highWaterMark: 256 * 1024 });
    }
  }
  return withTemporaryFile(whole(), (path) =>
    write(() => {
      const result = hold();
      moveFile(path, pathOf(fileId));
      removePieces(fileId);
      return result;
    }),
  );
}

/** Part of a write: they are not needed any more. */
export function removePieces(fileId: string): void {
  whenWritten(() => void rm(piecesOf(fileId), { recursive: true, force: true }).catch(console.error));
}
