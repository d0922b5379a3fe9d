/**
 * What servers elsewhere have to learn: the events of a team's apps, how tickets stand for the CRM, answers for the time tracker.
 * It waits in the database, written together with what it tells, and so goes also when the server stops in between.
 *
 *   const ticketNews = outgoingKind<{ ticketId: string }>('crm-ticket', {
 *     send: ({ receiverId, data }) => …,      // answers the status that it got
 *     retryAfter: untilItArrives,
 *   });
 *   sendOut(ticketNews, { organizationId, receiverId: link.id, data: { ticketId }, about: ticketId });  // inside of `write`
 *
 * Each receiver gets a few at a time, so a slow one keeps nobody else waiting. `send` reads what there is to tell at that
 * moment. What was underway when the server stopped goes again, under the same id.
 */

import { randomUUID } from 'node:crypto';
import { setTimeout } from 'node:timers/promises';
import { MINUTE_MS } from '#shared/vocabulary/durations.ts';
import { fromNow, now, nowInMs, whenClockMoves } from './clock.ts';
import { all, anyOf, get, insert, run, sql, update, whenWritten } from './database.ts';
import type { Domain } from './domain.ts';
import { note } from './no-room.ts';
import { Unreachable } from './outside.ts';
import { nextTurn } from './turns.ts';

export type Outgoing<Data> = {
  /** The same on every try, so that the receiver knows what it has already. */
  id: string;
  organizationId: string;
  receiverId: string;
  data: Data;
  /** When it happened. */
  at: string;
};

type Kind<Data> = {
  name: string;
  /**
   * Answers the receiver's status: with 2xx it has arrived. Nothing, when there is nothing to tell any more, or the receiver
   * will never want it. Whatever it throws counts as a try without an answer.
   */
  send: (what: Outgoing<Data>) => Promise<number | undefined>;
  /** How many ms to wait after so many tries; nothing: it is given up. */
  retryAfter: (tries: number) => number | undefined;
  /** After each try, for pages that show what became of it. */
  tell?: (organizationId: string) => void;
  /** How many of the latest stay for people to see what became of them. By default none does. */
  keeps?: number;
};

type Row = {
  rowKey: number;
  id: string;
  kind: string;
  organizationId: string;
  receiverId: string;
  about: string | null;
  data: string;
  at: string;
  tries: number;
};

const AT_ONCE = 4;
/** Of many that are due one after the other, each looks for all. */
const BETWEEN_LOOKS_MS = 500;
/** Timers stand still while the computer sleeps, so none is trusted for longer. */
const LONGEST_TIMER_MS = 60_000;

// oxlint-disable-next-line typescript/no-explicit-any -- each kind reads the data that was written for it
const known = new Map<string, Kind<any>>();
/** By receiver: the ids that are being sent, each with what it is about. */
const underway = new Map<string, Map<string, string | null>>();
let isRunning = false;
let timer: NodeJS.Timeout | undefined;

export const outgoing: Domain = {
  name: 'outgoing',
  notExported: ['outgoing'],
  tables: {
    'what waits for servers elsewhere': `
    create table outgoing (
      rowKey integer primary key,
      id text not null unique,
      kind text not null,
      organizationId text not null references organizations,
      receiverId text not null,
      about text,                            -- a newer one of the kind about the same takes its place
      data text not null,                    -- as JSON
      at text not null,
      nextAt text,                           -- of the next try; null: there is none
      tries integer not null default 0,
      arrived integer not null default 0,
      lastStatus integer                     -- null: the last try got no answer
    ) strict;
    create index dueOutgoing on outgoing (nextAt) where nextAt is not null;
    create index outgoingOfReceiver on outgoing (receiverId, nextAt);
    create index outgoingAbout on outgoing (receiverId, about) where about is not null;
    create index outgoingOfOrganization on outgoing (organizationId);`,
  },
  start: () => {
    isRunning = true;
    lookForDue();
    const forget = whenClockMoves(lookForDue);
    return () => {
      isRunning = false;
      forget();
      clearTimeout(timer);
    };
  },
  atEnd: {
    organization: ({ organizationId }) =>
      void run(sql`delete from outgoing where organizationId = ${organizationId}`),
  },
};

/** Names a kind, once and for good: what waits in the database is known by that name. */
export function outgoingKind<Data>(name: string, ways: Omit<Kind<Data>, 'name'>): Kind<Data> {
  const kind = { name, ...ways };
  known.set(name, kind);
  return kind;
}

/** For what must not get lost: it is tried again and again, in the end every hour. */
export const untilItArrives = (tries: number): number => ([1, 5, 15, 30][tries - 1] ?? 60) * MINUTE_MS;

/**
 * Part of a write. `about`: what it tells of, where only the newest counts. Those that still wait are dropped then, and none
 * overtakes another.
 */
export function sendOut<Data>(
  { name: kind }: Kind<Data>,
  what: { organizationId: string; receiverId: string; data: Data; about?: string; at?: string },
): void {
  const { data, about, receiverId, at = now(), organizationId } = what;
  if (about !== undefined) {
    const sending = anyOf([...(underway.get(receiverId)?.keys() ?? [])]);
    run(
      sql`delete from outgoing where receiverId = ${receiverId} and about = ${about} and kind = ${kind}
            and nextAt is not null and id not in ${sending}`,
    );
  }
  insert('outgoing', {
    id: randomUUID(),
    kind,
    organizationId,
    receiverId,
    about,
    data: JSON.stringify(data),
    at,
    nextAt: now(),
  });
  whenWritten(() => sendNext(receiverId));
}

/** Part of a write: the receiver answers again, so whatever waits for its next try goes now. */
export function hurryOutgoing(receiverId: string): void {
  update('outgoing', { nextAt: now() }, sql`receiverId = ${receiverId} and nextAt > ${now()}`);
  whenWritten(() => sendNext(receiverId));
}

/** Part of a write: the receiver is gone, and what waits for it is dropped. */
export function dropOutgoing(receiverId: string): void {
  run(sql`delete from outgoing where receiverId = ${receiverId}`);
}

type PastOutgoing<Data> = {
  id: string;
  data: Data;
  at: string;
  /** Another try will come. */
  waits: boolean;
  arrived: boolean;
  tries: number;
  lastStatus: number | null;
};

/** What became of the latest, the newest first. */
export function latestOutgoing<Data>(receiverId: string, most: number): PastOutgoing<Data>[] {
  const rows = all<{
    id: string;
    data: string;
    at: string;
    nextAt: string | null;
    arrived: number;
    tries: number;
    lastStatus: number | null;
  }>(
    sql`select id, data, at, nextAt, arrived, tries, lastStatus from outgoing
        where receiverId = ${receiverId} order by rowKey desc limit ${most}`,
  );
  return rows.map(({ data, nextAt, arrived, ...row }) => ({
    ...row,
    data: JSON.parse(data) as Data,
    waits: nextAt !== null,
    arrived: arrived === 1,
  }));
}

function lookForDue(): void {
  const receivers = all<{ receiverId: string }>(
    sql`select distinct receiverId from outgoing where nextAt <= ${now()}`,
  );
  for (const { receiverId } of receivers) sendNext(receiverId);
  setTimer();
}

function setTimer(): void {
  clearTimeout(timer);
  if (!isRunning) return;
  const next = get<{ at: string | null }>(
    sql`select min(nextAt) as at from outgoing where nextAt > ${now()}`,
  );
  if (!next?.at) return;
  const wait = Math.max(BETWEEN_LOOKS_MS, Date.parse(next.at) - nowInMs());
  timer = globalThis.setTimeout(lookForDue, Math.min(wait, LONGEST_TIMER_MS));
}

function sendNext(receiverId: string): void {
  const sending = underway.get(receiverId) ?? new Map<string, string | null>();
  if (!isRunning || sending.size >= AT_ONCE) return;
  const subjects = [...sending.values()].filter((about) => about !== null);
  const due = all<Row>(
    sql`select * from outgoing where receiverId = ${receiverId} and nextAt <= ${now()}
          and id not in ${anyOf([...sending.keys()])} and (about is null or about not in ${anyOf(subjects)})
        order by nextAt, rowKey limit ${AT_ONCE - sending.size}`,
  );
  if (due.length > 0) underway.set(receiverId, sending);
  for (const row of due) {
    sending.set(row.id, row.about);
    void sendRow(row).finally(() => {
      sending.delete(row.id);
      if (sending.size === 0) underway.delete(receiverId);
      sendNext(receiverId);
    });
  }
}

async function sendRow({ rowKey, kind: name, data, tries, ...row }: Row): Promise<void> {
  const { send, retryAfter = untilItArrives, keeps = 0, tell } = known.get(name) ?? {};
  let status: number | null | undefined;
  try {
    if (!send) throw new Error(`This server does not know what ${name} is.`);
    await nextTurn();
    status = await send({ ...row, data: JSON.parse(data) });
  } catch (error) {
    if (!(error instanceof Unreachable)) console.error(error);
    status = null;
  }
  const arrived = typeof status === 'number' && status >= 200 && status < 300;
  const wait = arrived ? undefined : retryAfter(tries + 1);
  const where = sql`rowKey = ${rowKey} and id = ${row.id}`;
  try {
    await note(() => {
      if (status === undefined || (wait === undefined && keeps === 0)) {
        run(sql`delete from outgoing where ${where}`);
        return;
      }
      const nextAt = wait === undefined ? null : fromNow(wait);
      update('outgoing', { nextAt, arrived, tries: tries + 1, lastStatus: status }, where);
      if (wait === undefined) forgetOldest(row.receiverId, keeps);
    });
  } catch (error) {
    // It is still due: without a rest it would be sent again and again.
    console.error(error);
    await setTimeout(MINUTE_MS, undefined, { ref: false });
  }
  tell?.(row.organizationId);
  if (wait !== undefined) setTimer();
}

/** Of those that are over. */
function forgetOldest(receiverId: string, keeps: number): void {
  run(
    sql`delete from outgoing where receiverId = ${receiverId} and nextAt is null and rowKey <=
          (select rowKey from outgoing where receiverId = ${receiverId} and nextAt is null
            order by rowKey desc limit 1 offset ${keeps})`,
  );
}
