/** The folder that holds the database and the stored files belongs to one server at a time. */
import { chmodSync, mkdirSync, readdirSync } from 'node:fs';
import { join } from 'node:path';
import type { DatabaseSync } from 'node:sqlite';
import { get, sql } from './database.ts';
import { isNoRoom } from './no-room.ts';
import { lockFile } from './process-lock.ts';

/** Why a server cannot start, in a sentence for the person who started it. */
class Obstacle extends Error {}

const SQLITE = { busy: 5, readOnly: 8, damaged: 11, notOpened: 14, noDatabase: 26 };

let claim: DatabaseSync | undefined;

export function makeFolder(folder: string): void {
  mkdirSync(folder, { recursive: true });
  // Letters, files and keys lie in it: nobody else who uses this computer may look.
  chmodSync(folder, 0o700);
}

/** Keeps other servers away until this one ends. */
export function claimFolder(folder: string): void {
  if (claim) return;
  makeFolder(folder);
  try {
    claim = lockFile(join(folder, 'server.lock'));
  } catch (error) {
    if ((error as { errcode?: number }).errcode !== SQLITE.busy) throw error;
    throw new Obstacle(
      `Another Halvo Varno is running with the data folder ${folder}. Stop it, or choose another folder with VARNO_DATA.`,
    );
  }
}

/** A database that is empty or new beside files that people sent is not theirs, and would have them removed as unknown. */
export function needOwnFiles(folder: string): void {
  if (get(sql`select 1 from files`)) return;
  const path = join(folder, 'files');
  const isEmpty = readdirSync(folder).every((name) => name !== 'files') || readdirSync(path).length === 0;
  if (isEmpty) return;
  throw new Obstacle(
    `The database in ${folder} knows none of the files in ${path}. Put the varno.db that belongs to them back, or move them elsewhere.`,
  );
}

/** Undefined for what is no fault of the folder. */
export function obstacleIn(folder: string, error: unknown): string | undefined {
  if (error instanceof Obstacle) return error.message;
  if (isNoRoom(error)) return `There is no room left on the disk of the data folder ${folder}.`;
  const { code = '', errcode = 0 } = error as { code?: string; errcode?: number };
  const kind = errcode % 256;
  if (kind === SQLITE.damaged || kind === SQLITE.noDatabase) {
    // What the damaged one left beside it would be taken for part of the copy.
    return `The database in ${folder} is damaged. Remove varno.db, varno.db-wal and varno.db-shm there, put a copy of varno.db in their place, and start again.`;
  }
  const isClosed = ['EACCES', 'EPERM', 'EROFS', 'ENOTDIR', 'EEXIST'].includes(code);
  if (!isClosed && kind !== SQLITE.readOnly && kind !== SQLITE.notOpened) return undefined;
  return `Halvo Varno cannot write to its data folder ${folder}. Allow it, or choose another folder with VARNO_DATA.`;
}
