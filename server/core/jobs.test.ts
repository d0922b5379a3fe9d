/*
 * Plays several lives of a server on one database file and checks that jobs come when they are
 * due, in order, and again after a failure. `run` opens the database, starts the jobs and takes
 * both down again, so rows that one life leaves are there for the next, also across tests. `done`
 * collects what the jobs did; the tests share it, so each but the first empties it before it
 * begins.
 */
import { mkdtempSync, rmSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { afterAll, expect, test, vi } from 'vitest';
import { HOUR_MS } from '#shared/vocabulary/durations.ts';
import { fromNow, moveClock, now } from './clock.ts';
import { all, run as change, closeDatabase, openDatabase, sql, whenWritten, write } from './database.ts';
import { dueJob, jobs, schedule, scheduleIn } from './jobs.ts';

const data = mkdtempSync(join(tmpdir(), 'varno-jobs-'));
afterAll(() => rmSync(data, { recursive: true }));

const done: string[] = [];
let fails = false;
/**
 * The text is noted before the error, and no rollback reaches this array, so a failed attempt
 * counts too: 'hard' appears twice below.
 */
const note = dueJob('note', ({ text }: { text: string }) => {
  done.push(text);
  if (fails) throw new Error('Not now.');
});
const at = (ms: number, text: string) => write(() => schedule(note, fromNow(ms), { text }));

/** A server's life, from its start to its stop. */
async function run(work: () => void | Promise<void>): Promise<void> {
  openDatabase(join(data, 'varno.db'), [jobs]);
  const stop = jobs.start?.();
  await work();
  // The jobs stop first, or their timer could still fire on a closed database.
  stop?.();
  closeDatabase();
}

test('jobs are done once, in their order, whenever the server runs', async () => {
  await run(async () => {
    at(2 * HOUR_MS, 'third');
    at(HOUR_MS, 'first');
    at(-1, 'at once');
    await expect.poll(() => done).toEqual(['at once']);
  });
  moveClock(HOUR_MS);
  await run(async () => {
    await expect.poll(() => done).toEqual(['at once', 'first']);
    at(60_000, 'second');
    // Two hours have now passed: 'second', due after an hour and a minute, and 'third' are both
    // due, and their times decide the order.
    moveClock(HOUR_MS);
    await expect.poll(() => done).toEqual(['at once', 'first', 'second', 'third']);
  });
});

test('a wait of seconds stays one when the clock is set back, also while the server is stopped', async () => {
  done.length = 0;
  const clock = vi.spyOn(Date, 'now');
  const real = Date.now();
  await run(async () => {
    // The column `wait` takes whole numbers alone, as the table is strict, so this also checks
    // that 199.5 is stored as 200.
    write(() => scheduleIn(note, 199.5, { text: 'soon' }));
    clock.mockImplementation(() => real - HOUR_MS);
    await expect.poll(() => done).toEqual(['soon']);
    write(() => scheduleIn(note, 200, { text: 'soon after' }));
  });
  // By this clock the job seems an hour and 200 ms away; `readWaits` cuts that down to the stored
  // wait of 200 ms.
  clock.mockImplementation(() => real - 2 * HOUR_MS);
  await run(() => expect.poll(() => done).toEqual(['soon', 'soon after']));
  clock.mockRestore();
});

test('a full disk ends nothing: what is due is done once there is room', async () => {
  const told = vi.spyOn(console, 'error').mockImplementation(() => {});
  done.length = 0;
  const keep = dueJob('keep', ({ size }: { size: number }) => {
    schedule(note, fromNow(HOUR_MS), { text: 'x'.repeat(size) });
    whenWritten(() => done.push('kept'));
  });
  const mostPages = (pages: number) => all({ text: `pragma max_page_count = ${pages}`, values: [] });
  await run(async () => {
    // SQLite does not go below the pages already there, so the file just cannot grow: the small
    // row of the job fits, its million characters do not.
    mostPages(1);
    write(() => schedule(keep, now(), { size: 1_000_000 }));
    await expect.poll(() => told.mock.calls.length).toBe(1);
    mostPages(10_000);
    // A full disk costs a rest of 5000 ms, while the retries of other failures begin at 60,000, so
    // this step is enough only for the former.
    moveClock(5000);
    await expect.poll(() => done).toEqual(['kept']);
  });
  told.mockRestore();
});

test('a wait that is over while the disk is full is not forgotten', async () => {
  const told = vi.spyOn(console, 'error').mockImplementation(() => {});
  done.length = 0;
  let isFull = true;
  const store = dueJob('store', () => {
    if (isFull) throw Object.assign(new Error('database or disk is full'), { errcode: 13 });
    whenWritten(() => done.push('stored'));
  });
  await run(async () => {
    // `runNext` takes a wait out of `waitEnds` before the work begins. The failure has to put it
    // back, or the row would lie there until the next start.
    write(() => scheduleIn(store, 1, {}));
    await expect.poll(() => told.mock.calls.length).toBe(1);
    isFull = false;
    moveClock(5000);
    await expect.poll(() => done).toEqual(['stored']);
  });
  told.mockRestore();
});

test('a job that fails is tried again later, and holds up no other', async () => {
  const told = vi.spyOn(console, 'error').mockImplementation(() => {});
  done.length = 0;
  fails = true;
  await run(async () => {
    at(-2, 'hard');
    await expect.poll(() => told.mock.calls.length).toBe(1);
    fails = false;
    at(-1, 'easy');
    await expect.poll(() => done).toEqual(['hard', 'easy']);
    moveClock(60_000);
    await expect.poll(() => done).toEqual(['hard', 'easy', 'hard']);
  });
});

test('however many jobs wait, the next one comes', async () => {
  done.length = 0;
  const many = sql`with recursive many (n) as (select 1 union all select n + 1 from many where n < 130000)
      insert into jobs (job, at, wait, data) select 'note', ${fromNow(HOUR_MS)}, ${HOUR_MS}, '{}' from many`;
  // These rows go in past `scheduleIn`, so this life knows nothing of their waits. The next one
  // reads all 130,000 at its start and still has to find the shortest.
  await run(() => void write(() => change(many)));
  await run(async () => {
    write(() => scheduleIn(note, 1, { text: 'soon' }));
    await expect.poll(() => done).toEqual(['soon']);
  });
});
