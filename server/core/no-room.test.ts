/*
 * Checks that work which fails for a held database or a full disk is tried again until it
 * succeeds. The first test holds a real database file through a second connection; the others only
 * reject once with the error codes in question.
 */
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { DatabaseSync } from 'node:sqlite';
import { expect, test, vi } from 'vitest';
import { all, closeDatabase, get, openDatabase, run, sql, write } from './database.ts';
import { note, onceThereIsRoom } from './no-room.ts';

const pause = vi.hoisted(() => vi.fn());
// The rest between tries ends at once, so no test waits the real 5000 ms.
vi.mock('node:timers/promises', () => ({ setTimeout: pause }));

test('another program that holds the database costs no words, and makes everybody wait only once', async () => {
  const folder = mkdtempSync(join(tmpdir(), 'varno-held-'));
  const file = join(folder, 'varno.db');
  openDatabase(file, [{ name: 'notes', tables: { notes: 'create table notes (text text) strict;' } }]);
  const waitsFor = () => get<{ timeout: number }>(sql`pragma busy_timeout`)?.timeout;
  const usual = waitsFor();
  // Longer than the 1000 ms allowed below: had `note` waited this long for the lock again, the
  // test would fail.
  get(sql`pragma busy_timeout = 1500`);
  const told = vi.spyOn(console, 'error').mockImplementation(() => {});
  const other = new DatabaseSync(file);
  other.exec('begin immediate');

  const say = (text: string) => () => run(sql`insert into notes values (${text})`);
  expect(() => write(say('typed'))).toThrow('database is locked');
  const start = performance.now();
  // The lock goes during the first rest, so the second try gets through and one rest is enough.
  pause.mockImplementationOnce(() => other.exec('rollback'));
  await note(say('sent'));
  expect(performance.now() - start).toBeLessThan(1000);
  expect(pause).toHaveBeenCalledOnce();
  expect(all(sql`select text from notes`)).toEqual([{ text: 'sent' }]);
  expect(waitsFor()).toBe(usual);

  told.mockRestore();
  other.close();
  closeDatabase();
  rmSync(folder, { recursive: true });
});

test.each([
  ['a write', { errcode: 13 }],
  // As the database tells it that has just been opened.
  ['a start', { errcode: 4874 }],
  ['a file', { code: 'ENOSPC' }],
])('%s on a full disk waits for room', async (_, told) => {
  const silent = vi.spyOn(console, 'error').mockImplementation(() => {});
  // Only the first call rejects, so two calls mean one failure and one success.
  const work = vi.fn().mockRejectedValueOnce(Object.assign(new Error('disk I/O error'), told));
  await onceThereIsRoom(work);
  expect(work).toHaveBeenCalledTimes(2);
  silent.mockRestore();
});
