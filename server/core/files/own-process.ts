/**
 * For long work that would keep everybody waiting, or takes much memory: a process of its own gives all of it back. What it is asked
 * and what it answers go as JSON.
 *
 *   const made = await inProcess<Made>(new URL('make-process.ts', import.meta.url), { name }, { signal });
 *
 * and in that file `await answerTask(({ name }: Task) => make(name));`
 */
import { readFileSync, writeFileSync } from 'node:fs';
import { readFile, writeFile } from 'node:fs/promises';
import { join } from 'node:path';
import { fileURLToPath } from 'node:url';
import { DAY_MS } from '#shared/vocabulary/durations.ts';
import { withTemporaryFolder } from '../files.ts';
import { runProgram } from './programs.ts';

/** In the folder in which it runs, so that paths which it is given have to be whole. */
const TASK = 'task.json';
const ANSWER = 'answer.json';

type Options = {
  signal: AbortSignal;
  /** Milliseconds. */
  most?: number;
  mostMb?: number;
  /** Others wait for it, so it gets its full share of the computer. */
  isAwaited?: boolean;
};

export const inProcess = <Answer>(
  file: URL,
  task: object,
  { mostMb = 256, most = DAY_MS, ...options }: Options,
): Promise<Answer> =>
  withTemporaryFolder(async (folder) => {
    await writeFile(join(folder, TASK), JSON.stringify(task));
    const flags = [`--max-old-space-size=${mostMb}`, '--max-semi-space-size=2'];
    const { NODE_COMPILE_CACHE = '' } = process.env;
    const settings = { NODE_COMPILE_CACHE, MALLOC_ARENA_MAX: '2' };
    await runProgram(process.execPath, [...flags, fileURLToPath(file)], {
      most,
      folder,
      settings,
      ...options,
    });
    return JSON.parse(await readFile(join(folder, ANSWER), 'utf8')) as Answer;
  });

/** All that such a file does. */
export async function answerTask<Task>(work: (task: Task) => unknown): Promise<void> {
  try {
    const answer = await work(JSON.parse(readFileSync(TASK, 'utf8')) as Task);
    writeFileSync(ANSWER, JSON.stringify(answer ?? null));
  } catch (error) {
    // Whoever asked tells why.
    console.error(error instanceof Error ? error.message : error);
    process.exitCode = 1;
  }
}
