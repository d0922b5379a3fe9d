/** Codes that the team makes and reads out. One lets a member of Halvo Support in, once. */

import { randomInt, randomUUID } from 'node:crypto';
import { fromNow, now } from '#server/core/clock.ts';
import { all, get, insert, run, sql, update, write } from '#server/core/database.ts';
import { schedule } from '#server/core/jobs.ts';
import { emit } from '#server/core/live-events.ts';
import { recordOf } from '#server/core/records.ts';
import { Refusal } from '#server/core/refusal.ts';
import { keyedHash } from '#server/core/secrets.ts';
import type { NewSupportCode, SupportCode } from '#shared/records/support-visits.ts';
import type { SupportCodeRequest } from '#shared/rules/support-visits.ts';
import { DAY_MS, HOUR_MS } from '#shared/vocabulary/durations.ts';
import { SUPPORT_CODE_MS } from '#shared/vocabulary/support-visits.ts';
import { recordEvent } from './record.ts';
import type { Rep } from './staff.ts';
import type { VisitRow } from './tables.ts';
import { endVisit, endWhenDue, isLive, tellOfVisit, visitIn } from './visits.ts';

const MOST_WRONG_TRIES = 5;

const columns = () => sql`id, mode, hours, createdAt, expiresAt,
    case when state = 'waiting' and expiresAt <= ${now()} then 'expired' else state end as state`;

const hashOf = (organizationId: string, code: string) => keyedHash(`support code ${organizationId} ${code}`);

/** The team's pages read again which codes there are. */
const tellOfCodes = (organizationId: string) => emit({ organizationId }, { type: 'support_visit' });

export const codeHere = recordOf<{ organizationId: string; state: string }>(
  sql`supportCodes`,
  ({ organizationId }) => sql`organizationId = ${organizationId}`,
  'This code is not here any more.',
);

export function makeCode(organizationId: string, { mode, hours }: SupportCodeRequest): NewSupportCode {
  const code = String(randomInt(100_000_000)).padStart(8, '0');
  const made = {
    id: randomUUID(),
    mode,
    hours,
    state: 'waiting',
    createdAt: now(),
    expiresAt: fromNow(SUPPORT_CODE_MS),
  } as const;
  write(() => {
    run(
      sql`delete from supportCodes where organizationId = ${organizationId} and expiresAt < ${fromNow(-DAY_MS)}`,
    );
    insert('supportCodes', { ...made, organizationId, codeHash: hashOf(organizationId, code) });
    tellOfCodes(organizationId);
  });
  return { ...made, code, now: now() };
}

/** Those of the last hour: by then each was used, or has run out. */
export const codesOf = (organizationId: string): SupportCode[] =>
  all(
    sql`select ${columns()} from supportCodes
        where organizationId = ${organizationId} and expiresAt > ${fromNow(SUPPORT_CODE_MS - HOUR_MS)}
        order by createdAt desc, id`,
  );

/** Part of a write. */
export function cancelCode({ id, organizationId }: { id: string; organizationId: string }): void {
  if (update('supportCodes', { state: 'cancelled' }, sql`id = ${id} and state = 'waiting'`)) {
    tellOfCodes(organizationId);
    return;
  }
  // Cancelled twice it is cancelled. Whoever it has let in stays until somebody ends the visit.
  if (get(sql`select 1 from supportCodes where id = ${id} and state = 'cancelled'`)) return;
  throw new Refusal(409, 'not_waiting', 'This code does not wait any more, so it cannot be cancelled.');
}

/** Part of a write: nobody else gets in. */
export const cancelAllCodes = (organizationId: string): number =>
  update(
    'supportCodes',
    { state: 'cancelled' },
    sql`organizationId = ${organizationId} and state = 'waiting'`,
  );

const REFUSED = {
  wrong: 'This code does not work here. Check the digits, or ask for a new code.',
  locked: 'Too many wrong codes, so those that waited there are locked. Ask for a new one.',
  ended: 'The visit that this code opened has ended. Ask for a new code.',
};

/** Lets the staff member in. When the answer was lost, the same code leads them to the same visit. */
export function openVisit(rep: Rep, organizationId: string, code: string): VisitRow {
  // Wrong tries have to be counted, so nothing is refused before the write is done.
  const visit = write((): VisitRow | keyof typeof REFUSED => {
    const found = get<SupportCode>(
      sql`select ${columns()} from supportCodes
          where organizationId = ${organizationId} and codeHash = ${hashOf(organizationId, code)}
          order by createdAt desc limit 1`,
    );
    const opened =
      found &&
      get<VisitRow>(
        sql`select * from supportVisits where codeId = ${found.id} and repUserId = ${rep.userId}`,
      );
    if (opened) return isLive(opened) ? opened : 'ended';
    return found?.state === 'waiting' ? begin(rep, organizationId, found) : countWrongTry(organizationId);
  });
  if (typeof visit === 'string') throw new Refusal(422, 'wrong_code', REFUSED[visit], ['code']);
  return visit;
}

function begin(rep: Rep, organizationId: string, { id: codeId, mode, hours }: SupportCode): VisitRow {
  const before = visitIn(organizationId);
  // Their banner tells of one visitor: nobody is there unseen.
  if (before) endVisit(before, before.repUserId === rep.userId ? 'rep' : 'customer');
  const visit: VisitRow = {
    id: randomUUID(),
    organizationId,
    repUserId: rep.userId,
    repFirstName: rep.firstName,
    mode,
    openedAt: now(),
    expiresAt: fromNow(hours * HOUR_MS),
    endedAt: null,
    endedBy: null,
  };
  update('supportCodes', { state: 'used' }, sql`id = ${codeId}`);
  insert('supportVisits', { ...visit, codeId });
  recordEvent(visit, { kind: 'opened', what: 'code' });
  schedule(endWhenDue, visit.expiresAt, { id: visit.id });
  tellOfVisit(visit);
  return visit;
}

function countWrongTry(organizationId: string): 'wrong' | 'locked' {
  const waiting = sql`organizationId = ${organizationId} and state = 'waiting' and expiresAt > ${now()}`;
  run(sql`update supportCodes set wrongTries = wrongTries + 1 where ${waiting}`);
  const locked = update(
    'supportCodes',
    { state: 'locked' },
    sql`${waiting} and wrongTries >= ${MOST_WRONG_TRIES}`,
  );
  if (!locked) return 'wrong';
  tellOfCodes(organizationId);
  return 'locked';
}
