/** How a check-in comes to be written: for whoever asks, a few times a day, or by itself. */
import type { Member } from '#server/core/accounts.ts';
import { get, sql, update, write } from '#server/core/database.ts';
import { mondayOf } from '#server/core/days.ts';
import { forbidden, Refusal } from '#server/core/refusal.ts';
import { languageOf } from '#server/domains/people/public/language.ts';
import { hasQimo, needQimo } from '#server/domains/qimo/public/access.ts';
import { engineWork, startWork } from '#server/domains/qimo/public/work.ts';
import { startOfToday, todayOf } from '#server/domains/settings/public/vavado-settings.ts';
import { LANGUAGE_NAMES } from '#shared/languages.ts';
import type { QimoCheckinList } from '#shared/records/qimo-reviews.ts';
import { CHECKINS_A_DAY } from '#shared/vocabulary/qimo-reviews.ts';
import { checkinTask } from './checkin-task.ts';
import {
  addCheckin,
  checkinsFor,
  failCheckin,
  finishCheckin,
  type NewCheckin,
  readsCheckins,
} from './checkins.ts';
import { weekRecord } from './week-record.ts';

/**
 * Holds no counts: the record is made when the work runs, so it tells how the inbox stands then,
 * not at the time of asking.
 */
type Writing = { checkinId: string; language: string };

const writing = engineWork(
  'weekly check-in',
  async ({ checkinId, language }: Writing, { organizationId, ask }) => {
    // With no engine set up the answer holds plain counts, so the steps after this are the same
    // for both.
    const reply = await ask(checkinTask, weekRecord(organizationId, language));
    // Handed back as a function instead of run here, so that the slow wait for the engine is over
    // before the database write begins.
    return () => finishCheckin(checkinId, reply);
  },
  ({ checkinId }, why) => failCheckin(checkinId, why.message),
);

/** Part of a write. `reader`: in whose language, by their membership. */
export function beginCheckin(checkin: NewCheckin, reader: string | undefined): void {
  const { organizationId, requestedById } = checkin;
  // The row comes first because the work needs its id; the work's id is then put on the row. Both
  // belong to one write, so no reader finds a check-in that lacks its `workId` and would pass for
  // failed.
  const checkinId = addCheckin(checkin);
  const workId = startWork(
    writing,
    { checkinId, language: languageNameOf(reader) },
    { organizationId, membershipId: requestedById ?? null },
  );
  update('checkins', { workId }, sql`id = ${checkinId}`);
}

/** Its name in English, as the engine knows it. */
export const languageNameOf = (membershipId: string | undefined): string =>
  LANGUAGE_NAMES[languageOf(membershipId)].english;

/**
 * The GET route asks for no permission, so this check is what keeps out guests and members of
 * other roles.
 */
export function listFor(member: Member): QimoCheckinList {
  if (!readsCheckins(member)) throw forbidden();
  return {
    checkins: checkinsFor(member),
    canCheckIn: member.permissions.includes('ticket.work') && hasQimo(member),
    leftToday: leftToday(member),
  };
}

/**
 * Counts what this member asked for since the organization's day began. Failed ones are free, and
 * weekly ones have no `requestedById`, so they use up nobody's share.
 */
function leftToday({ organizationId, membershipId }: Member): number {
  const today = startOfToday(organizationId);
  const asked = get<{ n: number }>(
    sql`select count(*) as n from checkins
        where organizationId = ${organizationId} and requestedById = ${membershipId} and createdAt >= ${today}
          and status <> 'failed'`,
  );
  return Math.max(0, CHECKINS_A_DAY - (asked?.n ?? 0));
}

/**
 * The order matters: role first, then whether Qimo may be used, then one in progress, then the
 * limit. One in progress may be a colleague's or the weekly one, and it is returned even to a
 * member with none left today.
 */
export function askForCheckin(member: Member): QimoCheckinList {
  const before = listFor(member);
  needQimo(member);
  // It comes again when its answer was lost.
  if (before.checkins.some(({ status }) => status === 'writing')) return before;
  if (before.leftToday === 0) {
    throw new Refusal(429, 'too_many', `You have asked for ${CHECKINS_A_DAY} check-ins today.`);
  }
  const { organizationId, membershipId } = member;
  // The Monday of the current week, while the weekly job stores the Monday before. Several may
  // share it, as the unique index covers weekly ones alone.
  const week = mondayOf(todayOf(organizationId));
  write(() =>
    beginCheckin({ organizationId, trigger: 'asked', week, requestedById: membershipId }, membershipId),
  );
  // Read anew, so that the answer holds the new row and the lowered number for today.
  return listFor(member);
}
