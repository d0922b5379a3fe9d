/**
 * What has to happen at a certain time, also when the server stops in between:
 *
 *   const remind = dueJob('remind', ({ ticketId }: { ticketId: string }) => { … });
 *   schedule(remind, at, { ticketId });       // inside of `write`
 *
 * A job and what it writes are one transaction, so it happens once. What cannot be taken back, such as an e-mail,
 * begins with `whenWritten`. Nothing calls a job off: one that is not wanted any more finds that out when it runs.
 */
import { fromNow, now, nowInMs, whenClockMoves } from './clock.ts';
import { get, insert, run, sql, whenWritten, write } from './database.ts';
import type { Domain } from './domain.ts';

type Job<Data> = { name: string; work: (data: Data) => void };
type Row = { id: number; job: string; at: string; data: string; failures: number };

/** Timers stand still while the computer sleeps, so none is trusted for longer. */
const LONGEST_TIMER_MS = 60_000;
const FIRST_RETRY_MS = 60_000;
const LAST_RETRY_MS = 60 * 60_000;

// oxlint-disable-next-line typescript/no-explicit-any -- each job reads the data that was scheduled for it
const known = new Map<string, Job<any>>();
let timer: NodeJS.Timeout | undefined;
let isRunning = false;
let nextAt: number | undefined;

export const jobs: Domain = {
  name: 'jobs',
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
  },
  start: () => {
    isRunning = true;
    lookAhead();
    const forget = whenClockMoves(setTimer);
    return () => {
      isRunning = false;
      forget();
      clearTimeout(timer);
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

function lookAhead(): void {
  const next = get<{ at: string }>(sql`select at from jobs order by at limit 1`);
  nextAt = next && Date.parse(next.at);
  setTimer();
}

function setTimer(): void {
  clearTimeout(timer);
  if (!isRunning || nextAt === undefined) return;
  const wait = Math.max(0, nextAt - nowInMs());
  timer = setTimeout(wait > LONGEST_TIMER_MS ? setTimer : runNext, Math.min(wait, LONGEST_TIMER_MS));
}

/** One job at a time, so that requests get their turn in between. */
function runNext(): void {
  const due = get<Row>(sql`select * from jobs where at <= ${now()} order by at, id limit 1`);
  if (due) {
    try {
      const job = known.get(due.job);
      if (!job) throw new Error('This server does not know it.');
      write(() => {
        run(sql`delete from jobs where id = ${due.id}`);
        return job.work(JSON.parse(due.data));
      });
    } catch (error) {
      console.error(`The job ${due.job} failed and will be tried again.`, error);
      const wait = Math.min(FIRST_RETRY_MS * 2 ** due.failures, LAST_RETRY_MS);
      write(() =>
        run(sql`update jobs set at = ${fromNow(wait)}, failures = failures + 1 where id = ${due.id}`),
      );
    }
  }
  lookAhead();
}
