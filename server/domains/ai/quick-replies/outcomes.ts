/**
 * What people did with the replies that they were offered, counted for the whole team: nobody's own use is kept, and never
 * what anyone wrote. Each message makes every reader's page tell of the one before, so the counts are written together.
 */

import { randomUUID } from 'node:crypto';
import type { Member } from '#server/core/accounts.ts';
import { fromNow, now } from '#server/core/clock.ts';
import { all, get, run, sql, write } from '#server/core/database.ts';
import { notFound } from '#server/core/refusal.ts';
import type { QuickReplyReport } from '#shared/records/quick-replies.ts';
import type { QuickReplyOutcome } from '#shared/rules/quick-replies.ts';
import { DAY_MS } from '#shared/vocabulary/durations.ts';
import {
  QUICK_REPLY_PLACES,
  QUICK_REPLY_SOURCES,
  type QuickReplySource,
} from '#shared/vocabulary/quick-replies.ts';

/**
 * One set adds to several rows: one for its place, and one for the kind of each reply in it. So
 * `shown` counts sets in a "place" row but single replies in a "kind" row, and the two must not be
 * summed together. Days are texts like 2027-01-04, which sort as dates do.
 */
export const quickReplyCountTables = {
  'what became of quick replies': `
  create table quickReplyCounts (
    organizationId text not null references organizations on delete cascade,
    day text not null,
    what text not null,                       -- "place chat", or "kind phrase"
    shown integer not null,
    used integer not null,
    dismissed integer not null,
    asIs integer not null,
    light integer not null,
    rewritten integer not null,
    primary key (organizationId, day, what)
  ) strict, without rowid;
  create table quickReplyReaders (            -- how many people there are who saw any
    membershipId text primary key references memberships on delete cascade,
    lastDay text not null
  ) strict, without rowid;`,
};

/** The sets that were shown lately, and to whom. What is told of another one is not believed. */
const shown = new Map<string, string>();
const MOST_SHOWN = 20_000;

/**
 * A Map keeps the order of insertion, so its first key is the oldest set. One goes for each that
 * comes in above the limit, which holds the memory steady. The sets live in this process only and
 * are gone after a restart.
 */
export function newSetId({ membershipId }: Pick<Member, 'membershipId'>): string {
  const id = randomUUID();
  shown.set(id, membershipId);
  const [oldest] = shown.keys();
  if (shown.size > MOST_SHOWN && oldest !== undefined) shown.delete(oldest);
  return id;
}

/**
 * A set that is unknown, already told of or somebody else's gets the same refusal. `takeOutcome`
 * does not look at the owner, so this check has to come before it.
 */
export function shownSet(id: string, { membershipId }: Member): string {
  if (shown.get(id) !== membershipId) throw notFound('These suggestions are not here any more.');
  return id;
}

type Told = { organizationId: string; membershipId: string; outcome: QuickReplyOutcome };
let waiting: Told[] = [];
let timer: NodeJS.Timeout | undefined;
const TOGETHER_MS = 2000;

/** Each set is told of once. */
export function takeOutcome(
  { organizationId, membershipId }: Member,
  setId: string,
  outcome: QuickReplyOutcome,
): void {
  shown.delete(setId);
  waiting.push({ organizationId, membershipId, outcome });
  // The first outcome starts the timer and later ones do not push it back, so a steady stream
  // cannot put off the writing. `unref` keeps the timer from holding the process open.
  timer ??= setTimeout(writeOutcomes, TOGETHER_MS).unref();
}

/**
 * Called by the timer, by the report and through what `start` returns in index.ts, so it clears a
 * timer that may still be pending.
 */
export function writeOutcomes(): void {
  clearTimeout(timer);
  timer = undefined;
  // The list is swapped before the write. If the write fails, this batch is dropped rather than
  // tried again.
  const told = waiting;
  waiting = [];
  if (told.length === 0) return;
  const day = now().slice(0, 10);
  try {
    write(() => {
      for (const one of told) countOutcome(one, day);
    });
  } catch (error) {
    // The disk may be full. A timer calls this: what it throws would end the server, and these are only counts.
    console.error(error);
  }
}

/**
 * With slots saved `m:1` and phrase, `took` 0, `how` light and `ended` used, the place gets shown
 * 1 and used 1, "kind mine" gets shown 1, used 1 and light 1, and "kind phrase" only shown 1. A
 * dismissal counts against the kind of each slot.
 */
function countOutcome({ organizationId, membershipId, outcome }: Told, day: string): void {
  const { place, slots, took, how, ended } = outcome;
  count(organizationId, day, `place ${place}`, ended === 'used', ended === 'dismissed', null);
  slots.forEach(({ kind, ref }, slot) => {
    // The person's own saved replies count apart from the team's.
    const source = kind === 'saved' && ref.startsWith('m:') ? 'mine' : kind;
    count(
      organizationId,
      day,
      `kind ${source}`,
      took === slot,
      ended === 'dismissed',
      took === slot ? how : null,
    );
  });
  // Selecting from `memberships` means that somebody who left while the outcome waited adds no
  // row, instead of breaking the foreign key and with it the whole batch. The last condition
  // spares a write when the person was already seen that day.
  run(
    sql`insert into quickReplyReaders select id, ${day} from memberships where id = ${membershipId}
        on conflict do update set lastDay = excluded.lastDay where lastDay <> excluded.lastDay`,
  );
}

function count(
  organizationId: string,
  day: string,
  what: string,
  used: boolean,
  dismissed: boolean,
  how: QuickReplyOutcome['how'],
): void {
  // An organization deleted meanwhile likewise yields no row. The first outcome of a day inserts
  // `shown` as 1, and later ones add to it. SQLite also needs the `where` of the select, or it
  // could read `on conflict` as part of a join.
  run(
    sql`insert into quickReplyCounts
        select id, ${day}, ${what}, 1, ${used}, ${dismissed}, ${how === 'as_is'}, ${how === 'light'}, ${how === 'rewritten'}
        from organizations where id = ${organizationId}
        on conflict do update set shown = shown + 1, used = used + excluded.used,
          dismissed = dismissed + excluded.dismissed, asIs = asIs + excluded.asIs, light = light + excluded.light,
          rewritten = rewritten + excluded.rewritten`,
  );
}

const REPORTED_DAYS = 30;

type Counts = Record<'shown' | 'used' | 'dismissed' | 'asIs' | 'light' | 'rewritten', number>;
const NONE: Counts = { shown: 0, used: 0, dismissed: 0, asIs: 0, light: 0, rewritten: 0 };

/**
 * Writes what is still waiting first, so that the report includes it.
 */
export function quickReplyReport({ organizationId }: Member): QuickReplyReport {
  writeOutcomes();
  // The comparisons below leave this day itself out: on 31 January it is 1 January, and 2 to 31
  // January make 30 days.
  const since = fromNow(-REPORTED_DAYS * DAY_MS).slice(0, 10);
  const rows = all<Counts & { what: string }>(
    sql`select what, sum(shown) as shown, sum(used) as used, sum(dismissed) as dismissed, sum(asIs) as asIs,
          sum(light) as light, sum(rewritten) as rewritten
        from quickReplyCounts where organizationId = ${organizationId} and day > ${since} group by what`,
  );
  // There is one row for each membership, so a person counts once, however many days they saw
  // replies.
  const readers = get<{ people: number }>(
    sql`select count(*) as people from quickReplyReaders join memberships on memberships.id = membershipId
        where organizationId = ${organizationId} and lastDay > ${since}`,
  );
  // Places and kinds without any rows are reported with zeros rather than left out.
  const countsOf = (what: string): Counts => rows.find((row) => row.what === what) ?? NONE;
  return {
    days: REPORTED_DAYS,
    people: readers?.people ?? 0,
    places: QUICK_REPLY_PLACES.map((place) => {
      const { shown, used, dismissed } = countsOf(`place ${place}`);
      return { place, shown, used, dismissed };
    }),
    kinds: Object.keys(QUICK_REPLY_SOURCES).map((kind) => {
      const { shown, used: taken, asIs, light, rewritten } = countsOf(`kind ${kind}`);
      return { kind: kind as QuickReplySource, shown, taken, asIs, light, rewritten };
    }),
  };
}
