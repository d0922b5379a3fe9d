/*
 * Runs the database module against real SQLite, with files in a temporary folder where a database
 * must be opened more than once and in memory elsewhere. The module holds a single connection, so
 * the tests share it and each begins by opening its own. They check which table changes run on
 * opening, which statements stay prepared, and how writes treat the disk and the tasks that follow
 * them.
 */
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { DatabaseSync } from 'node:sqlite';
import { afterAll, afterEach, expect, test, vi } from 'vitest';
import { domains } from '../domains/index.ts';
import { COUNTED_CHANGES } from './counted-changes.ts';
import { all, closeDatabase, get, openDatabase, sql, whenWritten, write, writeLightly } from './database.ts';

const data = mkdtempSync(join(tmpdir(), 'varno-database-'));
afterEach(closeDatabase);
afterAll(() => rmSync(data, { recursive: true }));

const columns = (table: string) =>
  all<{ name: string }>(sql`select name from pragma_table_info(${table})`).map(({ name }) => name);

test('changes that come from two branches are each made once, whichever was there first', () => {
  const first = { notes: 'create table notes (id text);' };
  const mine = { 'colours of notes': 'alter table notes add column colour text;' };
  const theirs = { 'sizes of notes': 'alter table notes add column size integer;' };
  const open = (tables: Record<string, string>) =>
    openDatabase(join(data, 'branches.db'), [{ name: 'notes', tables }]);
  // The first opening makes `id` and `colour`, the second adds only `size`, and the third has
  // nothing left to run: repeating any of these statements would throw, as the table or column is
  // there.
  open({ ...first, ...mine });
  open({ ...first, ...theirs });
  open({ ...first, ...theirs, ...mine });
  expect(columns('notes')).toEqual(['id', 'colour', 'size']);
  expect(() =>
    openDatabase(':memory:', [
      { name: 'notes', tables: first },
      { name: 'pads', tables: first },
    ]),
  ).toThrow('notes and pads both have a change named “notes”.');
});

test('a database from when changes were only counted opens, and gets what it lacks', () => {
  const file = join(data, 'counted.db');
  const counted = Object.entries(COUNTED_CHANGES);
  const changes: Record<string, string> = Object.assign({}, ...domains.map(({ tables }) => tables));
  const old = new DatabaseSync(file);
  old.exec('create table areas (name text primary key, changes integer not null) strict');
  for (const [area, names] of counted) {
    // A count of 0 leaves this area's one change unnamed, so opening has to run it. The other
    // areas' changes are already in the file and must only be recorded under their names.
    const made = area === 'people' ? [] : names;
    for (const name of made) old.exec(changes[name] ?? `There is no change named ${name}.`);
    old.exec(`insert into areas values ('${area}', ${made.length})`);
  }
  old.close();
  // The first opening turns the counts into names and drops `areas`; the second must manage
  // without that table.
  for (const _ of ['first', 'again']) openDatabase(file, domains);
  expect(columns('users')).toContain('emailTextSize');
});

test('only the newest statements stay prepared, however differently people search', () => {
  openDatabase(':memory:', []);
  const prepare = vi.spyOn(DatabaseSync.prototype, 'prepare');
  // The number stands in the text instead of being bound, so each search is a statement of its
  // own.
  const search = (number: number) => all({ text: `select ${number}`, values: [] });
  for (let number = 0; number < 600; number += 1) search(number);
  prepare.mockClear();
  // Of 0 to 599, the last 500 remain: 100 to 599. So 599 and 150 are found, while 50 must be
  // prepared again.
  search(599);
  search(150);
  expect(prepare).not.toHaveBeenCalled();
  search(50);
  expect(prepare).toHaveBeenCalledOnce();
  prepare.mockRestore();
});

test('only a light write does not wait for the disk, whatever comes of it', () => {
  openDatabase(':memory:', []);
  const waits: boolean[] = [];
  // SQLite answers 2 for `full` and 1 for `normal`.
  const look = () => waits.push(get<{ synchronous: number }>(sql`pragma synchronous`)?.synchronous === 2);
  writeLightly(() => {
    look();
    whenWritten(() => write(look));
  });
  expect(() =>
    writeLightly(() => {
      throw new Error('That was nothing.');
    }),
  ).toThrow('That was nothing.');
  // The inner call joins the outer write and so keeps `full`. This would also be false if the
  // failed light write had left `normal` behind.
  write(() => writeLightly(look));
  expect(waits).toEqual([false, true, true]);
});

test('what was written did not fail, though something that follows it does', () => {
  openDatabase(':memory:', []);
  const logged = vi.spyOn(console, 'error').mockImplementation(() => {});
  const follows = vi.fn();
  const answer = write(() => {
    // Registered first, so that its error comes before `follows` has had its turn.
    whenWritten(() => {
      throw new Error('Nobody listens.');
    });
    whenWritten(follows);
    return 'written';
  });
  expect(answer).toBe('written');
  expect([follows, logged].map(({ mock }) => mock.calls.length)).toEqual([1, 1]);
  logged.mockRestore();
});
