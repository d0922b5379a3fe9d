/**
 * What the AI engine works on for longer. It stands in a table of its own, and goes on after the server has stopped:
 *
 *   const summary = engineWork('summary of a ticket', async ({ ticketId }: { ticketId: string }, { ask }) => {
 *     const { text } = await ask(summaryTask, recordOf(ticketId));
 *     return () => ({ text });
 *   });
 *
 * The work reads, asks, and returns what happens in the write in which the answers count: only there it changes anything,
 * and only then they are charged. Meanwhile much may have changed, so that part looks again.
 *
 *   answerOf(summary, { ticketId }, { member, key: body.clientKey })    // a route whose page waits; these go first
 *   answerOf(phrases, record, { member, key, isOffered: true })         // nobody pressed anything
 *   startWork(filing, { ticketId }, { organizationId })                 // part of a write; nobody waits
 */
import { AsyncLocalStorage } from 'node:async_hooks';
import { randomUUID } from 'node:crypto';
import { type Member, memberById } from '#server/core/accounts.ts';
import { fromNow, now, nowInMs, whenClockMoves } from '#server/core/clock.ts';
import {
  all,
  anyOf,
  attempt,
  get,
  insert,
  run,
  sql,
  update,
  whenWritten,
  write,
} from '#server/core/database.ts';
import { note, onceThereIsRoom } from '#server/core/no-room.ts';
import { notFound, Refusal } from '#server/core/refusal.ts';
import { nextTurn } from '#server/core/turns.ts';
import { waitAfter } from '#shared/wait-after.ts';
import { inEnglish } from '#shared/words.ts';
import { charge, needAllowance } from '../allowance.ts';
import { ask } from '../asking.ts';
import type { Urgency } from '../places.ts';
import { needQimo, needQimoOn } from './access.ts';
import type { EngineTask } from './engine-task.ts';

export type AtWork = {
  organizationId: string;
  /** For whom, with the rights that they have now; null where the team has it done by itself. */
  member: Member | null;
  ask: <Input, Reply>(task: EngineTask<Input, Reply>, record: NoInfer<Input>) => Promise<Reply>;
};

type EngineWork<Data, Result> = {
  name: string;
  work: (data: Data, at: AtWork) => Promise<() => Result>;
  /** Part of a write: there will be no answer. */
  fail: ((data: Data, why: Refusal) => void) | undefined;
};

export const workTables = {
  'what the AI engine works on': `
  create table engineWork (
    id text primary key,
    organizationId text not null references organizations on delete cascade,
    membershipId text references memberships on delete cascade,      -- for whom; null: for the team
    work text not null,
    key text,                                 -- by which whoever asks again finds it
    data text not null,                       -- as JSON
    waitedFor integer not null,               -- a page waits for the answer
    failures integer not null default 0,
    notBefore text,
    doneAt text,                              -- then its result stays for a while, in case that the page never got it
    result text                               -- as JSON
  ) strict;
  create unique index askedWork on engineWork (membershipId, work, key) where key is not null;
  create table engineUse (
    organizationId text not null references organizations on delete cascade,
    month text not null,
    tokens integer not null,
    primary key (organizationId, month)
  ) strict, without rowid;`,
  'the next work of the AI engine is found at once': `
  create index waitingWork on engineWork (waitedFor) where doneAt is null;`,
};

type Row = {
  id: string;
  organizationId: string;
  membershipId: string | null;
  work: string;
  data: string;
  waitedFor: (typeof WAITED_FOR)[Urgency];
  failures: number;
};

/** Whether a page waits for the answer, and whether somebody asked for it. */
const WAITED_FOR = { later: 0, pressed: 1, offered: 2 } as const;
const URGENCIES = ['later', 'pressed', 'offered'] as const;
/** How much the engine gets at once, and how much of it can be one organization's. */
const MOST: Record<Urgency, { all: number; ofOne: number }> = {
  pressed: { all: 24, ofOne: 8 },
  offered: { all: 8, ofOne: 4 },
  later: { all: 8, ofOne: 4 },
};
/** A page that lost its answer asks again within minutes. */
const KEPT_MS = 15 * 60_000;
/** While the engine is away. Whoever waits is told at once. */
const FIRST_RETRY_MS = 30_000;
const MOST_FAILURES = 6;

// oxlint-disable-next-line typescript/no-explicit-any -- each work reads the data with which it was begun
const known = new Map<string, EngineWork<any, any>>();
const running = new Map<string, Row & { stopping: AbortController }>();
const waiting = new Map<string, PromiseWithResolvers<unknown>>();
/** The request that begins a work has nothing to do with what comes of it. */
const apart = AsyncLocalStorage.snapshot();
let isStopped = false;
let timer: NodeJS.Timeout | undefined;

/** Names a kind of work, once and for good: what waits in the database is known by that name. */
export function engineWork<Data, Result>(
  name: string,
  work: EngineWork<Data, Result>['work'],
  fail?: EngineWork<Data, Result>['fail'],
): EngineWork<Data, Result> {
  const named = { name, work, fail };
  known.set(name, named);
  return named;
}

type Waiter = {
  member: Member;
  key?: string | null | undefined;
  /** Nobody asked for it: it waits behind all that somebody did, and only for what the person looks at now. */
  isOffered?: boolean;
};

/** Waits for the answer. Whoever asks again under the same key gets the same one, and it is charged once. */
export async function answerOf<Data, Result>(
  { name }: EngineWork<Data, Result>,
  data: NoInfer<Data>,
  { member, key = null, isOffered = false }: Waiter,
): Promise<Result> {
  needQimo(member);
  const { organizationId, membershipId } = member;
  const { id, doneAt, result } = write(() => {
    const same = get<{ id: string; doneAt: string | null; result: string | null }>(
      sql`select id, doneAt, result from engineWork
          where membershipId = ${membershipId} and work = ${name} and key = ${key}`,
    );
    if (isOffered) callOffOffers(membershipId, name, key);
    const waitedFor = WAITED_FOR[isOffered ? 'offered' : 'pressed'];
    const whose = { organizationId, membershipId, key, waitedFor };
    return same ?? { id: add(name, data, whose), doneAt: null, result: null };
  });
  if (doneAt !== null) return (result === null ? undefined : JSON.parse(result)) as Result;
  const answer = waiting.get(id) ?? Promise.withResolvers<unknown>();
  waiting.set(id, answer);
  return (await answer.promise) as Result;
}

/** Part of a write: it is done when there is time for it. Answers its id. */
export const startWork = <Data>(
  { name }: EngineWork<Data, unknown>,
  data: NoInfer<Data>,
  { organizationId, membershipId = null }: { organizationId: string; membershipId?: string | null },
): string => add(name, data, { organizationId, membershipId, waitedFor: WAITED_FOR.later });

/** Part of a write: nobody wants it any more. What the engine answers still is left alone. */
export function callOff(id: string): void {
  run(sql`delete from engineWork where id = ${id}`);
  whenWritten(() => running.get(id)?.stopping.abort());
}

/** The person has gone on to something else. */
function callOffOffers(membershipId: string, work: string, besides: string | null): void {
  const offers = all<{ id: string }>(
    sql`select id from engineWork where membershipId = ${membershipId} and work = ${work} and key is not ${besides}
          and waitedFor = ${WAITED_FOR.offered} and doneAt is null`,
  );
  for (const { id } of offers) {
    callOff(id);
    whenWritten(() => waiting.get(id)?.reject(calledOff()));
  }
}

/** Part of a write: none of an organization's work is wanted any more, or none of one kind, and whoever waits hears why. */
export function callOffAll(organizationId: string, why: Refusal, kind?: { name: string }): void {
  const rows = all<Row>(
    sql`select * from engineWork
        where organizationId = ${organizationId} and doneAt is null and work = coalesce(${kind?.name}, work) order by rowid`,
  );
  for (const { id, work, data } of rows) {
    callOff(id);
    attempt(() => known.get(work)?.fail?.(JSON.parse(data), why));
    whenWritten(() => waiting.get(id)?.reject(why));
  }
}

/** Whether it still waits or is being done. */
export const isUnderway = (id: string): boolean =>
  get(sql`select 1 from engineWork where id = ${id} and doneAt is null`) !== undefined;

type Whose = Pick<Row, 'organizationId' | 'membershipId' | 'waitedFor'> & { key?: string | null };

function add(work: string, data: unknown, whose: Whose): string {
  const id = randomUUID();
  insert('engineWork', { id, work, data: JSON.stringify(data), ...whose });
  whenWritten(begin);
  return id;
}

/** Goes on with what the server had not done when it stopped. */
export function goOnWorking(): () => void {
  isStopped = false;
  forgetOldAnswers();
  begin();
  const forget = whenClockMoves(begin);
  const tidying = setInterval(forgetOldAnswers, KEPT_MS).unref();
  return () => {
    isStopped = true;
    forget();
    clearTimeout(timer);
    clearInterval(tidying);
  };
}

/** They tell what stands in people's e-mails. */
function forgetOldAnswers(): void {
  try {
    write(() => run(sql`delete from engineWork where doneAt < ${fromNow(-KEPT_MS)}`));
  } catch (error) {
    // The disk may be full.
    console.error(error);
  }
}

/** Resolves once nothing is being worked on. */
export async function allWorked(): Promise<void> {
  while (running.size > 0) {
    // Each may begin the next.
    await nextTurn();
  }
}

function begin(): void {
  if (isStopped) return;
  for (let row = next(); row; row = next()) {
    const { id } = row;
    const stopping = new AbortController();
    running.set(id, { ...row, stopping });
    void apart(workOn, row, stopping.signal)
      .catch(console.error)
      .finally(() => {
        running.delete(id);
        begin();
      });
  }
  const later = get<{ at: string | null }>(
    sql`select min(notBefore) as at from engineWork where doneAt is null and notBefore > ${now()}`,
  );
  clearTimeout(timer);
  if (later?.at) timer = setTimeout(begin, Date.parse(later.at) - nowInMs() + 10).unref();
}

/** What somebody waits for goes first, and nobody's hundred drafts are in everybody's way. */
const next = (): Row | undefined => nextOf('pressed') ?? nextOf('offered') ?? nextOf('later');

function nextOf(urgency: Urgency): Row | undefined {
  const most = MOST[urgency];
  const waitedFor = WAITED_FOR[urgency];
  const rows = [...running.values()].filter((row) => row.waitedFor === waitedFor);
  if (rows.length >= most.all) return undefined;
  const full = [...Map.groupBy(rows, ({ organizationId }) => organizationId)]
    .filter(([, { length }]) => length >= most.ofOne)
    .map(([organizationId]) => organizationId);
  return get<Row>(
    sql`select * from engineWork
        where doneAt is null and waitedFor = ${waitedFor} and id not in ${anyOf(rows.map(({ id }) => id))}
          and organizationId not in ${anyOf(full)} and (notBefore is null or notBefore <= ${now()})
        order by rowid limit 1`,
  );
}

async function workOn(row: Row, wanted: AbortSignal): Promise<void> {
  const { id, organizationId, membershipId, waitedFor } = row;
  const work = known.get(row.work);
  const data: unknown = JSON.parse(row.data);
  await nextTurn();
  try {
    if (!isWanted(id)) throw calledOff();
    if (!work) throw new Error(`This server does not know the work “${row.work}”.`);
    const member = memberById(membershipId) ?? null;
    if (membershipId !== null && !member) throw notFound('They have left the team.');
    if (member) needQimo(member);
    else needQimoOn(organizationId);
    let spent = 0;
    const finish = await work.work(data, {
      organizationId,
      member,
      ask: async (task, record) => {
        needAllowance(organizationId);
        const how = { urgency: URGENCIES[waitedFor], wanted };
        const { reply, tokens } = await ask(task, record, how);
        spent += tokens;
        return reply;
      },
    });
    const result = await onceThereIsRoom(() =>
      write(() => {
        if (!isWanted(id)) throw calledOff();
        const result: unknown = finish();
        charge(organizationId, spent);
        const done = { doneAt: now(), result: result === undefined ? null : JSON.stringify(result) };
        if (waitedFor) update('engineWork', done, sql`id = ${id}`);
        else callOff(id);
        return result;
      }),
    );
    waiting.get(id)?.resolve(result);
  } catch (error) {
    // The next start does it.
    if (isStopped) return;
    if (!(error instanceof Refusal)) console.error(`The work “${row.work}” failed.`, error);
    const why =
      error instanceof Refusal ? error : new Refusal(500, 'internal', inEnglish('Something went wrong.'));
    const isLater = why.code === 'engine_unavailable' && !waitedFor && row.failures < MOST_FAILURES;
    // While the disk is full, it would begin at once again, and ask the engine once more.
    await note(() => {
      if (isLater) postpone(row);
      // Whoever asks again begins it anew.
      else if (run(sql`delete from engineWork where id = ${id}`) > 0) attempt(() => work?.fail?.(data, why));
    });
    if (!isLater) waiting.get(id)?.reject(why);
  } finally {
    waiting.delete(id);
  }
}

const isWanted = (id: string): boolean => get(sql`select 1 from engineWork where id = ${id}`) !== undefined;
const calledOff = () => notFound('Nobody wants it any more.');

/** Part of a write. */
function postpone({ id, failures }: Row): void {
  const notBefore = fromNow(waitAfter(failures, FIRST_RETRY_MS));
  update('engineWork', { failures: failures + 1, notBefore }, sql`id = ${id}`);
}
