/**
 * One running app for each folder of user data. The first start holds a lock file there; a later one leaves its
 * arguments in the folder, where the first one finds them.
 */
import { randomUUID } from 'node:crypto';
import {
  type FSWatcher,
  linkSync,
  mkdirSync,
  readdirSync,
  readFileSync,
  renameSync,
  rmSync,
  watch,
  writeFileSync,
} from 'node:fs';
import { join } from 'node:path';

type LaterStart = { argv: string[]; workingDirectory: string; additionalData: unknown };

let held: { folder: string; watcher: FSWatcher } | undefined;

/** Answers false when another start holds the lock; that one then gets `here`. */
export function takeLock(
  userData: string,
  here: LaterStart,
  onLaterStart: (start: LaterStart) => void,
): boolean {
  if (held) return true;
  const folder = join(userData, 'running');
  mkdirSync(folder, { recursive: true, mode: 0o700 });
  if (!createLockFile(folder)) {
    const name = join(folder, randomUUID());
    writeFileSync(name, JSON.stringify(here), { mode: 0o600 });
    renameSync(name, `${name}.start`);
    return false;
  }
  const takeStarts = () => {
    for (const name of readdirSync(folder).filter((entry) => entry.endsWith('.start'))) {
      const start = JSON.parse(readFileSync(join(folder, name), 'utf8')) as LaterStart;
      rmSync(join(folder, name));
      onLaterStart(start);
    }
  };
  held = { folder, watcher: watch(folder, takeStarts).unref() };
  takeStarts();
  process.on('exit', releaseLock);
  return true;
}

function releaseLock(): void {
  held?.watcher.close();
  if (held) rmSync(held.folder, { recursive: true, force: true });
  held = undefined;
}

function createLockFile(folder: string): boolean {
  const lock = join(folder, 'lock');
  const mine = join(folder, `${process.pid}.lock`);
  writeFileSync(mine, `${process.pid} ${startOf(process.pid)}`, { mode: 0o600 });
  try {
    // Unlike a file being written, a link is there at once, with all that it says.
    linkSync(mine, lock);
    return true;
  } catch {
    const [pid, start] = readFileSync(lock, 'utf8').split(' ');
    // A start that ended without a chance to clean up holds nothing, even when its number is in use again.
    if (startOf(Number(pid)) === start) return false;
    rmSync(lock, { force: true });
    return createLockFile(folder);
  } finally {
    rmSync(mine, { force: true });
  }
}

/** When a process began, as its system counts; empty when there is no such process. */
function startOf(pid: number): string {
  try {
    if (process.platform !== 'linux') return process.kill(pid, 0) ? 'running' : '';
    const fields = readFileSync(`/proc/${pid}/stat`, 'utf8').split(') ').at(-1)?.split(' ') ?? [];
    return fields[0] === 'Z' ? '' : (fields[19] ?? '');
  } catch {
    return '';
  }
}
