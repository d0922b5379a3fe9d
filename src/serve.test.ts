/*
 * Lays out a small folder tree and checks which of its files, if any, fileToServe picks for a
 * path.
 */
import { mkdirSync, mkdtempSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, it } from 'vitest';
import { fileToServe } from './serve.ts';

const root = mkdtempSync(join(tmpdir(), 'varno-www-'));
const www = join(root, 'www');
mkdirSync(join(www, 'sounds'), { recursive: true });
// Its path begins with that of "www", so only comparing with the separator added keeps it out.
mkdirSync(join(root, 'www-secret'));
for (const file of ['www/index.html', 'www/sounds/tone é.m4a', 'www-secret/key', 'secret']) {
  writeFileSync(join(root, file), '');
}

// "/%" cannot be decoded and is treated as "..", which lies outside. "/%00" can, but stat fails on
// it, and without an extension it gets index.html.
it.each([
  ['/', 'index.html'],
  ['/app/tickets/123', 'index.html'],
  ['/api', 'index.html'],
  ['/sounds', 'index.html'],
  ['/sounds/tone%20%C3%A9.m4a', 'sounds/tone é.m4a'],
  ['/sounds/../index.html', 'index.html'],
  ['/sounds/missing.m4a', undefined],
  ['/../secret', undefined],
  ['/..%2Fsecret', undefined],
  ['/sounds/..%2f..%2Fsecret', undefined],
  ['/..%2Fwww-secret%2Fkey', undefined],
  ['/%', undefined],
  ['/%00', 'index.html'],
])('answers %s with %s', async (path, file) => {
  expect(await fileToServe(www, path)).toBe(file && join(www, file));
});
