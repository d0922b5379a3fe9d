/** What a server does that cannot work with its data folder: it says why, in a sentence, and leaves all as it is. */
import { execFile } from 'node:child_process';
import { existsSync, mkdirSync, mkdtempSync, rmSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, expect, test, vi } from 'vitest';
import { claimFolder } from './core/data-folder.ts';

/**
 * Cases run at the same time, so each takes a folder of its own below this one, named after its
 * title.
 */
const data = mkdtempSync(join(tmpdir(), 'varno-start-'));
afterAll(() => rmSync(data, { recursive: true }));
vi.setConfig({ testTimeout: 120_000 });

/**
 * Resolves for a failed run too, with the exit code and what was written to stderr. `settings` is
 * spread last and can override the folder and port.
 */
const start = (folder: string, settings: NodeJS.ProcessEnv = {}) =>
  new Promise<{ code: unknown; told: string }>((resolve) => {
    const env = { ...process.env, VARNO_DATA: folder, VARNO_PORT: '0', ...settings };
    // A hung server is killed after 60 seconds, half the test's own limit, so the case fails on
    // its exit code and not as a bare timeout. The script's path is relative and needs the tests
    // to run from the folder above `server`.
    execFile(process.execPath, ['server/main.ts'], { env, timeout: 60_000 }, (error, _, told) =>
      resolve({ code: error?.code, told }),
    );
  });

test.concurrent.each<[what: string, prepare: (folder: string) => string | void, told: string]>([
  ['another server works there', (folder) => claimFolder(folder), 'Another Halvo Varno is running'],
  [
    'it is damaged',
    (folder) => writeFileSync(join(folder, 'varno.db'), 'x'.repeat(9999)),
    // The last two would be taken for part of the copy.
    'Remove varno.db, varno.db-wal and varno.db-shm there, put a copy',
  ],
  ['there can be none', () => '/dev/null/data', 'cannot write to its data folder'],
  [
    'the database is missing beside its files',
    (folder) => {
      mkdirSync(join(folder, 'files'));
      writeFileSync(join(folder, 'files', 'photo'), 'Somebody’s');
    },
    'knows none of the files',
  ],
])('%s', async (what, prepare, sentence) => {
  const folder = join(data, what);
  mkdirSync(folder);
  // A path given back by `prepare` takes the folder's place: nothing can be created below
  // `/dev/null`, as it is no directory.
  const { code, told } = await start(prepare(folder) ?? folder);
  expect(told).toContain(sentence);
  // One line on stderr means a sentence for a person; a stack trace would have more.
  expect([code, told.trim().split('\n').length]).toEqual([1, 1]);
  // This also catches a refusing server that creates `files` in a case that had none, because no
  // photo would be in it.
  if (existsSync(join(folder, 'files'))) expect(existsSync(join(folder, 'files', 'photo'))).toBe(true);
});

test.concurrent('an address at which passwords would travel in the clear is refused', async () => {
  const { code, told } = await start(join(data, 'address'), { VARNO_URL: 'http://varno.example' });
  expect([code, told]).toEqual([1, expect.stringContaining('https://')]);
});
