/*
 * Runs real processes through `runProgram` and the starter behind it, and checks how they end: by
 * time, by failure, at the memory limit, and with the server that asked for them.
 */
import { spawn } from 'node:child_process';
import { existsSync, mkdtempSync, readFileSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, test, vi } from 'vitest';
import { runProgram } from './programs.ts';

const shell = (script: string, most: number) =>
  runProgram('sh', ['-c', script], { most, signal: new AbortController().signal, folder: tmpdir() });

test('a program that takes too long ends, with those that it started', async () => {
  // Nobody hears that it is over as long as one of them is left.
  await expect(shell('sleep 60 & wait', 100)).rejects.toThrow('sh was ended.');
});

test('a program may complain a lot and still do its work', async () => {
  // The starter has to go on reading all 3 MB, though it keeps just the last 2000 characters: a
  // full pipe would hold the program up until its time is over.
  await shell("head -c 3000000 /dev/zero | tr '\\0' x >&2", 60_000);
  await expect(shell('echo Torn. >&2; exit 3', 60_000)).rejects.toThrow('sh failed. Torn.');
});

test.skipIf(process.platform !== 'linux')('no program takes all the memory that there is', async () => {
  const options = { most: 60_000, signal: new AbortController().signal, folder: tmpdir() };
  const take = (bytes: number) =>
    runProgram(process.execPath, ['--eval', `Buffer.alloc(${bytes}, 1)`], options);
  await take(1e8);
  // The limit of 1500 MB is 1,572,864,000 bytes, so 1.6e9 cannot fit.
  await expect(take(1.6e9)).rejects.toThrow('MEMORY_ALLOCATION');
});

test('when the server is killed, so are its programs', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'varno-programs-'));
  const script = `import { runProgram } from '${new URL('programs.ts', import.meta.url)}';
    const options = { most: 60_000, signal: new AbortController().signal, folder: '${folder}' };
    await runProgram('sh', ['-c', 'echo $$ > number; sleep 60'], options);`;
  const server = spawn(process.execPath, ['--input-type=module', '--eval', script], { stdio: 'inherit' });
  const file = join(folder, 'number');
  // A file that exists but is still empty gives `Number('')`, which is 0, so the wait goes on
  // until the shell has written its number.
  const number = await vi.waitUntil(() => existsSync(file) && Number(readFileSync(file, 'utf8')), 10_000);
  expect(process.kill(number, 0)).toBe(true);
  // SIGKILL leaves the server no chance to clean up; the starter has to notice by its
  // `disconnect`.
  server.kill('SIGKILL');
  await vi.waitFor(() => expect(() => process.kill(number, 0)).toThrow('ESRCH'), 10_000);
  rmSync(folder, { recursive: true });
});
