/** Runs the programs that this server has beside it. They get little of the computer, and no time without end. */
import { type ChildProcess, spawn } from 'node:child_process';
import { access } from 'node:fs/promises';
import { constants, setPriority } from 'node:os';
import { delimiter, join } from 'node:path';

const found = new Map<string, boolean>();

/** Whether the computer has it. */
export async function hasProgram(name: string): Promise<boolean> {
  const known = found.get(name);
  if (known !== undefined) return known;
  const ending = process.platform === 'win32' ? '.exe' : '';
  const places = (process.env.PATH ?? '').split(delimiter).map((folder) => join(folder, name + ending));
  const isThere = await Promise.any(places.map((place) => access(place))).then(
    () => true,
    () => false,
  );
  found.set(name, isThere);
  return isThere;
}

/** How much of a program's complaints is kept: damaged films give reason for millions of them. */
const MOST_WORDS = 2000;

type RunOptions = {
  /** Milliseconds. */
  most: number;
  signal: AbortSignal;
  folder: string;
  /** Somebody waits for it, so it gets its full share of the computer. */
  isAwaited?: boolean;
  /** What the program is told through its environment. */
  settings?: Readonly<Record<string, string>>;
  /** Gets what the program puts out. */
  take?: (bytes: Buffer) => void;
};

/** Fails when the program does, when it takes longer than it may, and when `signal` ends it. */
export function runProgram(
  name: string,
  parameters: readonly string[],
  { most, signal, folder, isAwaited = false, settings, take }: RunOptions,
): Promise<void> {
  return new Promise((resolve, reject) => {
    const child = spawn(name, parameters, {
      cwd: folder,
      stdio: ['ignore', take ? 'pipe' : 'ignore', 'pipe'],
      // Some programs only start another one that does the work: as a group they end together.
      detached: process.platform !== 'win32',
      // It finds nothing of ours there, neither settings nor secrets.
      env: { PATH: process.env.PATH, HOME: folder, TMPDIR: folder, LANG: 'C.UTF-8', ...settings },
    });
    const end = () => endGroup(child);
    const timer = setTimeout(end, most);
    signal.addEventListener('abort', end);
    if (take) child.stdout?.on('data', take);
    let words = '';
    child.stderr?.setEncoding('utf8').on('data', (more: string) => {
      words = (words + more).slice(-MOST_WORDS);
    });
    child.on('error', reject);
    child.on('close', (code) => {
      clearTimeout(timer);
      signal.removeEventListener('abort', end);
      if (code === 0) resolve();
      else reject(new Error(`${name} ${code === null ? 'was ended' : 'failed'}. ${words}`));
    });
    // A program that could not be started has no number.
    if (child.pid !== undefined && !isAwaited)
      setPriority(child.pid, constants.priority.PRIORITY_BELOW_NORMAL);
    if (signal.aborted) end();
  });
}

function endGroup({ pid }: ChildProcess): void {
  if (pid === undefined) return;
  try {
    process.kill(process.platform === 'win32' ? pid : -pid, 'SIGKILL');
  } catch {
    // It has just ended by itself.
  }
}
