/**
 * What has to happen at a certain time, also when the server stops in between:
 *
 *   const remind = dueJob('remind', ({ ticketId }: { ticketId: string }) => { … });
 *   schedule(remind, at, { ticketId });       // inside of `write`
 *
 * What waits for seconds or minutes is scheduled with `scheduleIn`, so that a clock that is set anew changes nothing.
 *
 * A job and what it writes are one transaction, so it happens once. What cannot be taken back, such as an e-mail,
 * begins with `whenWritten`. Nothing calls a job off: one that is not wanted any more finds that out when it runs.
 */
import { HOUR_MS } from '#shared/vocabulary/durations.ts';
import { waitAfter } from '#shared/wait-after.ts';
import { fromNow, now, nowInMs, steadyInMs, whenClockMoves } from './clock.ts';
import { all, get, insert, run, sql, whenWritten, write } from './database.ts';
import type { Domain } from './domain.ts';
import { passes } from './no-room.ts';

type Job<Data> = { name: string; work: (data: Data) => void };
type Row = { id: number; job: string; at: string; data: string; failures: number; wait: number | null };

/** Timers stand still while the computer sleeps, so none is trusted for longer. */
const LONGEST_TIMER_MS = 60_000;
const FIRST_RETRY_MS = 60_000;
const LAST_RETRY_MS = HOUR_MS;
/** When nothing can be written. */
const REST_MS = 5000;

// oxlint-disable-next-line typescript/no-explicit-any -- each job reads the data that was scheduled for it
const known = new Map<string, Job<any>>();
let timer: NodeJS.Timeout | undefined;
/** By the steady clock. */
let wakesAt = Infinity;
let isRunning = false;
let nextAt: number | undefined;
/**
 * By the steady clock: when the wait of each job is over that waits for so long and not for a time. Thousands can wait at once, so
 * nothing reads them all again for each that comes or is done.
 */
const waitEnds = new Map<number, number>();
let restsUntil = 0;

export const jobs: Domain = {
  name: 'jobs',
  notExported: ['jobs'],
  tables: {
    'due jobs': `
    create table jobs (
      id integer primary key,
      job text not null,
      at text not null,
      data text not null,                   -- as JSON
      failures integer not null default 0
    ) strict;
    create index dueJobs on jobs (at);`,
    'jobs that wait for so long': `
    alter table jobs add column wait integer;     -- in ms, whatever the clock says meanwhile; null: it waits for its time
    create index waitingJobs on jobs (id) where wait is not null;`,
  },
  start: () => {
    isRunning = true;
    readWaits();
    lookAhead();
    const forget = whenClockMoves(setTimer);
    return () => {
      isRunning = false;
      forget();
      clearTimeout(timer);
      waitEnds.clear();
    };
  },
};

/** Names a kind of job, once and for good: jobs that wait in the database are known by that name. */
export function dueJob<Data>(name: string, work: (data: Data) => void): Job<Data> {
  const job = { name, work };
  known.set(name, job);
  return job;
}

/** Part of a write. Times that have passed are due at once. */
export function schedule<Data>({ name }: Job<Data>, at: string, data: Data): void {
  insert('jobs', { job: name, at: new Date(at).toISOString(), data: JSON.stringify(data) });
  whenWritten(lookAhead);
}

/** Part of a write. */
export function scheduleIn<Data>({ name }: Job<Data>, ms: number, data: Data): void {
  insert('jobs', { job: name, at: fromNow(ms), wait: Math.ceil(ms), data: JSON.stringify(data) });
  const added = get<{ id: number }>(sql`select last_insert_rowid() as id`);
  if (added) whenWritten(() => waitFor(added.id, ms));
}

function waitFor(id: number, ms: number): void {
  const end = steadyInMs() + ms;
  waitEnds.set(id, end);
  if (end < wakesAt) setTimer();
}

/**
 * Work that comes again and again, each time after so many milliseconds. Answers what begins it, for the start of its area: however
 * often the server starts, it comes no more often than that.
 */
export function repeatingJob(name: string, next: number | (() => number), work: () => void): () => void {
  const wait = () => scheduleIn(job, typeof next === 'number' ? next : next(), {});
  const job = dueJob(name, () => {
    work();
    wait();
  });
  return () => {
    if (!get(sql`select 1 from jobs where job = ${name}`)) write(wait);
  };
}

function readWaits(): void {
  waitEnds.clear();
  const waiting = all<{ id: number; at: string; wait: number }>(
    sql`select id, at, wait from jobs where wait is not null`,
  );
  for (const { id, at, wait } of waiting) {
    // The clock may have been set back while the server was stopped.
    const left = Math.min(Math.max(0, Date.parse(at) - nowInMs()), wait);
    waitEnds.set(id, steadyInMs() + left);
  }
}

function lookAhead(): void {
  const next = get<{ at: string }>(sql`select at from jobs where wait is null order by at limit 1`);
  nextAt = next && Date.parse(next.at);
  setTimer();
}

/** Whose wait ends first. */
function firstWait(): { id: number; end: number } | undefined {
  let first: { id: number; end: number } | undefined;
  for (const [id, end] of waitEnds) if (!first || end < first.end) first = { id, end };
  return first;
}

function setTimer(): void {
  clearTimeout(timer);
  wakesAt = Infinity;
  if (!isRunning || (nextAt === undefined && waitEnds.size === 0)) return;
  const untilNext = Math.min((nextAt ?? Infinity) - nowInMs(), (firstWait()?.end ?? Infinity) - steadyInMs());
  const wait = Math.max(0, untilNext, restsUntil - steadyInMs());
  wakesAt = steadyInMs() + wait;
  timer = setTimeout(wait > LONGEST_TIMER_MS ? setTimer : runNext, Math.min(wait, LONGEST_TIMER_MS));
}

/** One job at a time, so that requests get their turn in between. */
function runNext(): void {
  const due = nextDue();
  if (due) {
    // Its number may be given again.
    waitEnds.delete(due.id);
    try {
      const job = known.get(due.job);
      if (!job) throw new Error('This server does not know it.');
      write(() => {
        run(sql`delete from jobs where id = ${due.id}`);
        return job.work(JSON.parse(due.data));
      });
    } catch (error) {
      console.error(`The job ${due.job} failed and will be tried again.`, error);
      if (due.wait !== null) waitEnds.set(due.id, steadyInMs());
      if (passes(error)) restsUntil = steadyInMs() + REST_MS;
      else postpone(due);
    }
  }
  lookAhead();
}

function nextDue(): Row | undefined {
  const timed = get<Row>(
    sql`select * from jobs where wait is null and at <= ${now()} order by at, id limit 1`,
  );
  const waited = nextWaited();
  return timed && waited ? (waited.at < timed.at ? waited : timed) : (timed ?? waited);
}

function nextWaited(): Row | undefined {
  for (let first = firstWait(); first && first.end <= steadyInMs(); first = firstWait()) {
    const row = get<Row>(sql`select * from jobs where id = ${first.id} and wait is not null`);
    if (row) return row;
    waitEnds.delete(first.id);
  }
  return undefined;
}

function postpone({ id, failures }: Row): void {
  const wait = waitAfter(failures, FIRST_RETRY_MS, LAST_RETRY_MS);
  try {
    write(() => {
      run(
        sql`update jobs set at = ${fromNow(wait)}, wait = ${wait}, failures = failures + 1 where id = ${id}`,
      );
      whenWritten(() => waitFor(id, wait));
    });
  } catch (error) {
    console.error(error);
    restsUntil = steadyInMs() + REST_MS;
  }
}
