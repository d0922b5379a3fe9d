/** When people are busy, in all the calendars that they have. Nothing of what they do is read for it. */
import type { Member } from '#server/core/accounts.ts';
import { all, anyOf, sql } from '#server/core/database.ts';
import { daysAfter, startOfDay } from '#server/core/days.ts';
import { Refusal } from '#server/core/refusal.ts';
import { linkOf } from '#server/domains/crm/public/link.ts';
import { type BusyTime, crmBusyTimes } from '#server/domains/crm/public/schedule.ts';
import type { EventTimes } from '#shared/records/calendars.ts';
import { calendarsOf } from './connecting.ts';
import * as google from './google.ts';
import * as microsoft from './microsoft.ts';
import type { Span } from './sibbo/free-times.ts';

export type DaySpan = { from: string; to: string; timeZone: string };

export type Busy = {
  membershipId: string;
  busy: Span[];
  /** `none`: they have no calendar here. `unread`: one of them could not be read, and what is on there is missing. */
  calendar: 'read' | 'none' | 'unread';
};

const readers = { google, microsoft };

/** The moments in which something begins and ends. A whole day is one by the clocks of the time zone. */
export const spanOf = ({ start, end, allDay }: EventTimes, timeZone: string): Span =>
  allDay
    ? { start: startOfDay(start, timeZone), end: startOfDay(daysAfter(end, 1), timeZone) }
    : { start: Date.parse(start), end: Date.parse(end) };

/** A whole day has a date and no moment: asked for by moments, those of the day before and after come, too. */
export const isOnDays = (
  { start, end, allDay }: EventTimes,
  { from, to }: Pick<DaySpan, 'from' | 'to'>,
): boolean => !allDay || (start <= to && end >= from);

/** Of the person, who comes first, and of others on their team. */
export async function busyTimes(member: Member, others: readonly string[], days: DaySpan): Promise<Busy[]> {
  const membershipIds = [member.membershipId, ...others];
  const userIds = new Map(
    all<{ id: string; userId: string }>(
      sql`select id, userId from memberships where id in ${anyOf(membershipIds)}`,
    ).map(({ id, userId }) => [id, userId]),
  );
  const inCrm = busyInCrm(
    member,
    others.flatMap((id) => userIds.get(id) ?? []),
    days,
  );
  return Promise.all(
    membershipIds.map(async (membershipId): Promise<Busy> => {
      // Together: the CRM may refuse before a calendar has answered, and a refusal that nobody waits for ends the server.
      const [own, crm] = await Promise.all([busyInOwn(membershipId, days), inCrm]);
      const there = crm.get(userIds.get(membershipId) ?? '');
      const busy = [
        ...own.flatMap((times) => times ?? []),
        ...(there ?? []).map(({ start, end }) => ({ start: Date.parse(start), end: Date.parse(end) })),
      ];
      const isUnread = own.includes(null);
      return {
        membershipId,
        busy,
        calendar: isUnread ? 'unread' : own.length > 0 || there ? 'read' : 'none',
      };
    }),
  );
}

/** By calendar that the person connected; null for one that could not be read. */
function busyInOwn(membershipId: string, { from, to, timeZone }: DaySpan): Promise<(Span[] | null)[]> {
  const [start, end] = [startOfDay(from, timeZone), startOfDay(daysAfter(to, 1), timeZone)];
  return Promise.all(
    calendarsOf(membershipId).map(async (calendar) => {
      try {
        const times = await readers[calendar.provider].busyBetween(calendar, start, end);
        return times.map((event) => spanOf(event, timeZone));
      } catch {
        return null;
      }
    }),
  );
}

/** Whoever does not work there has nothing on there. Without its answer nobody is said to be free. */
async function busyInCrm(
  member: Member,
  others: readonly string[],
  days: DaySpan,
): Promise<Map<string, BusyTime[]>> {
  if (!linkOf(member.organizationId)) return new Map();
  try {
    return await crmBusyTimes(member, days, others);
  } catch (error) {
    if (error instanceof Refusal && error.code === 'not_member') return new Map();
    throw error;
  }
}
