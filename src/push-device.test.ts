/*
 * Checks that the device id outlives a restart and is made anew when its file is damaged. All
 * starts share one temporary folder as the user's data.
 */
import { mkdtempSync, readFileSync, statSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { beforeEach, expect, it, vi } from 'vitest';

const folder = mkdtempSync(join(tmpdir(), 'varno-device-'));
const file = join(folder, 'device-id');
vi.mock('electron', () => ({ app: { getPath: () => folder } }));

/** The id after a new start of the app. */
async function start(): Promise<string> {
  // The id is held in a module variable, so only a freshly imported module reads the file again.
  vi.resetModules();
  return (await import('./push-device.ts')).deviceId();
}

let id: string;
beforeEach(async () => {
  id = await start();
});

it('keeps its id, which nobody else on the computer can read', async () => {
  expect(id).toMatch(/^[\w-]{43}$/);
  expect(statSync(file).mode & 0o777).toBe(0o600);
  writeFileSync(file, `${id}\n`);
  expect(await start()).toBe(id);
});

it('has a new one when the file is damaged', async () => {
  // An id has 43 characters; with 42 it fails the pattern.
  writeFileSync(file, id.slice(1));
  const next = await start();
  expect(next).toMatch(/^[\w-]{43}$/);
  expect(readFileSync(file, 'utf8')).toBe(next);
});
