/** A full disk is nobody's fault and passes: whoever was there to write is told, and what can wait waits. */
import { setTimeout } from 'node:timers/promises';
import { write } from './database.ts';

const SQLITE_FULL = 13;
const RETRY_MS = 5000;

export function isNoRoom(error: unknown): boolean {
  const { code, errcode } = (error ?? {}) as { code?: string; errcode?: number };
  return code === 'ENOSPC' || code === 'EDQUOT' || errcode === SQLITE_FULL;
}

/** Tries until there is room. */
export async function onceThereIsRoom<Result>(work: () => Result | Promise<Result>): Promise<Result> {
  for (let isTold = false; ; isTold = true) {
    try {
      return await work();
    } catch (error) {
      if (!isNoRoom(error)) throw error;
      if (!isTold) console.error('There is no room left on the disk. This goes on once there is some.');
    }
    await setTimeout(RETRY_MS);
  }
}

/** A write of what has happened already: it must not get lost. */
export const note = (work: () => void): Promise<void> => onceThereIsRoom(() => write(work));
