import { tmpdir } from 'node:os';
import { expect, test } from 'vitest';
import { runProgram } from './programs.ts';

const shell = (script: string, most: number) =>
  runProgram('sh', ['-c', script], { most, signal: new AbortController().signal, folder: tmpdir() });

test('a program that takes too long ends, with those that it started', async () => {
  // Nobody hears that it is over as long as one of them is left.
  await expect(shell('sleep 60 & wait', 100)).rejects.toThrow('sh was ended.');
});

test('a program may complain a lot and still do its work', async () => {
  await shell("head -c 3000000 /dev/zero | tr '\\0' x >&2", 60_000);
  await expect(shell('echo Torn. >&2; exit 3', 60_000)).rejects.toThrow('sh failed. Torn.');
});
