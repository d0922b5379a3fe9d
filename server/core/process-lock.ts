import { existsSync } from 'node:fs';
import { DatabaseSync } from 'node:sqlite';

/**
 * Holds the file until this process ends, in whatever way: the system itself lets go of it then. Fails where another one has it, and
 * goes on trying for `patience` ms before that.
 */
export function lockFile(file: string, patience = 0): DatabaseSync {
  const lock = new DatabaseSync(file, { timeout: patience });
  try {
    lock.exec('begin exclusive');
    return lock;
  } catch (error) {
    lock.close();
    throw error;
  }
}

/** Whether another process holds it. */
export function isFileLocked(file: string): boolean {
  if (!existsSync(file)) return false;
  try {
    lockFile(file).close();
    return false;
  } catch {
    return true;
  }
}
