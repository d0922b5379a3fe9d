/**
 * A full disk is nobody's fault and passes, and so does another program that holds the database, such as one that copies it:
 * whoever was there to write is told, and what can wait waits.
 */
import { setTimeout } from 'node:timers/promises';
import { isLocked, write } from './database.ts';

/** The other one is told by a database that is being opened: what it shares with other processes has no place. */
const SQLITE_NO_ROOM: readonly (number | undefined)[] = [13, 4874];
const RETRY_MS = 5000;
const NO_ROOM = 'There is no room left on the disk. This goes on once there is some.';
const HELD = 'Another program holds the database. This goes on once it lets go.';

export function isNoRoom(error: unknown): boolean {
  const { code, errcode } = (error ?? {}) as { code?: string; errcode?: number };
  return code === 'ENOSPC' || code === 'EDQUOT' || SQLITE_NO_ROOM.includes(errcode);
}

/** Nothing can be written at the moment, whatever it is. */
export const passes = (error: unknown): boolean => isNoRoom(error) || isLocked(error);

/** Tries until it can be written. */
export async function onceThereIsRoom<Result>(work: () => Result | Promise<Result>): Promise<Result> {
  for (let isTold = false; ; isTold = true) {
    try {
      return await work();
    } catch (error) {
      if (!passes(error)) throw error;
      if (!isTold) console.error(isNoRoom(error) ? NO_ROOM : HELD);
    }
    await setTimeout(RETRY_MS);
  }
}

/** A write of what has happened already: it must not get lost. */
export const note = (work: () => void): Promise<void> => onceThereIsRoom(() => write(work));
