/**
 * A small process beside the server, which starts programs for it (`programs.ts`). Starting one copies the tables of all memory that
 * the starting process has: the server would keep everybody waiting for that long. When the server is gone, its programs end too,
 * except those that are to outlive it.
 */
import { type ChildProcess, spawn } from 'node:child_process';
import { constants, setPriority } from 'node:os';

export type Order =
  | {
      id: number;
      name: string;
      parameters: readonly string[];
      folder: string;
      env: NodeJS.ProcessEnv;
      isAwaited: boolean;
      outlives: boolean;
      /** Its output is wanted. */
      isTaken: boolean;
      /** Of memory; null for as much as it likes. */
      mostMb: number | null;
    }
  | { id: number; end: true };

/** `why`: it could not be started. `code`: null where it was ended. */
export type Told =
  | { id: number; output: Uint8Array }
  | { id: number; code: number | null; words: string }
  | { id: number; why: string };

/** How much of a program's complaints is kept: damaged films give reason for millions of them. */
const MOST_WORDS = 2000;

/**
 * Begins as a shell that takes on the limit and then becomes the program. Where memory runs out all the same, the system ends it before
 * it thinks of the server.
 */
const LIMIT = (kb: number) =>
  `ulimit -d ${kb} 2>/dev/null; { echo 1000 >/proc/self/oom_score_adj; } 2>/dev/null; exec "$@"`;

function limited(name: string, parameters: readonly string[], mostMb: number | null): [string, string[]] {
  // Windows has no such shell.
  if (mostMb === null || process.platform === 'win32') return [name, [...parameters]];
  return ['sh', ['-c', LIMIT(mostMb * 1024), 'sh', name, ...parameters]];
}

const running = new Map<number, { child: ChildProcess; outlives: boolean }>();
const tell = (told: Told) => process.connected && process.send?.(told);

function start(order: Exclude<Order, { end: true }>) {
  const { id, name, parameters, folder, env, isAwaited, outlives, isTaken, mostMb } = order;
  const child = spawn(...limited(name, parameters, mostMb), {
    cwd: folder,
    stdio: ['ignore', isTaken ? 'pipe' : 'ignore', 'pipe'],
    // Some programs only start another one that does the work: as a group they end together.
    detached: process.platform !== 'win32',
    env,
  });
  running.set(id, { child, outlives });
  child.stdout?.on('data', (output: Buffer) => tell({ id, output }));
  let words = '';
  child.stderr?.setEncoding('utf8').on('data', (more: string) => {
    words = (words + more).slice(-MOST_WORDS);
  });
  child.on('error', ({ message }) => {
    running.delete(id);
    tell({ id, why: message });
  });
  child.on('close', (code) => {
    running.delete(id);
    tell({ id, code, words });
  });
  // A program that could not be started has no number.
  if (child.pid !== undefined && !isAwaited) setPriority(child.pid, constants.priority.PRIORITY_BELOW_NORMAL);
}

function endGroup({ pid }: ChildProcess): void {
  if (pid === undefined) return;
  try {
    process.kill(process.platform === 'win32' ? pid : -pid, 'SIGKILL');
  } catch {
    // It has just ended by itself.
  }
}

process.on('message', (order: Order) => {
  if (!('end' in order)) {
    start(order);
    return;
  }
  const one = running.get(order.id);
  if (one) endGroup(one.child);
});
process.on('disconnect', () => {
  for (const { child, outlives } of running.values()) if (!outlives) endGroup(child);
  process.exit();
});
