/** Runs the programs that this server has beside it. They get little of the computer, and neither time nor memory without end. */
import { access } from 'node:fs/promises';
import { delimiter, join } from 'node:path';
import { helperProcess } from './helper-process.ts';
import type { Order, Told } from './program-starter.ts';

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

/** Ordinary documents and films take a third of it; a file made for it takes all that there is. */
const MOST_MB = 1500;

type RunOptions = {
  /** Milliseconds. */
  most: number;
  signal: AbortSignal;
  folder: string;
  /** Somebody waits for it, so it gets its full share of the computer. */
  isAwaited?: boolean;
  /** It goes on when this server is gone, ends by itself, and takes the memory that it needs. */
  outlives?: boolean;
  /** What the program is told through its environment. */
  settings?: Readonly<Record<string, string>>;
  /** Gets what the program puts out. */
  take?: (bytes: Uint8Array) => void;
};

type Running = { hear: (told: Told) => void; fail: (error: Error) => void };
const running = new Map<number, Running>();
let lastId = 0;

const starter = helperProcess<Order, Told>(new URL('program-starter.ts', import.meta.url), {
  hear: (told) => running.get(told.id)?.hear(told),
  whenLost: () => {
    for (const { fail } of running.values()) fail(new Error('Whoever starts programs is gone.'));
  },
});

/** Fails when the program does, when it takes longer than it may, and when `signal` ends it. */
export function runProgram(
  name: string,
  parameters: readonly string[],
  { most, signal, folder, isAwaited = false, outlives = false, settings, take }: RunOptions,
): Promise<void> {
  return new Promise((resolve, reject) => {
    lastId += 1;
    const id = lastId;
    const end = () => starter.order({ id, end: true });
    const timer = setTimeout(end, most);
    signal.addEventListener('abort', end);
    const finish = (error?: Error) => {
      running.delete(id);
      clearTimeout(timer);
      signal.removeEventListener('abort', end);
      if (running.size === 0) starter.rest();
      if (error) reject(error);
      else resolve();
    };
    running.set(id, {
      fail: finish,
      hear: (told) => {
        if ('output' in told) take?.(told.output);
        else if ('why' in told) finish(new Error(told.why));
        else if (told.code === 0) finish();
        else finish(new Error(`${name} ${told.code === null ? 'was ended' : 'failed'}. ${told.words}`));
      },
    });
    // It finds nothing of ours there, neither settings nor secrets.
    const env = { PATH: process.env.PATH, HOME: folder, TMPDIR: folder, LANG: 'C.UTF-8', ...settings };
    const mostMb = outlives ? null : MOST_MB;
    const isTaken = take !== undefined;
    starter.order({ id, name, parameters, folder, env, isAwaited, outlives, isTaken, mostMb });
    if (signal.aborted) end();
  });
}
