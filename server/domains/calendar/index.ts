/**
 * People's own calendars, which only they can use.
 *
 * connecting.ts  a calendar is connected and forgotten again
 * google.ts      its events at Google
 * microsoft.ts   its events at Microsoft, which are only read
 * for-sibbo.ts   which there are, with those in the CRM
 * busy-times.ts  when several people are busy, and nothing of what they do
 * sibbo/         what Sibbo finds in calendars, and the appointments that it books
 */
import { randomUUID } from 'node:crypto';
import type { Member } from '#server/core/accounts.ts';
import { nowInMs } from '#server/core/clock.ts';
import { all, anyOf, sql } from '#server/core/database.ts';
import { dayAt, daysAfter, startOfDay } from '#server/core/days.ts';
import type { Domain } from '#server/core/domain.ts';
import { Refusal } from '#server/core/refusal.ts';
import { route } from '#server/core/routes.ts';
import { needToWriteIn, postText } from '#server/domains/chat/public/post-text.ts';
import { languageOf } from '#server/domains/people/public/language.ts';
import { needMembers } from '#server/domains/people/public/members.ts';
import { timezoneOf } from '#server/domains/settings/public/vavado-settings.ts';
import { inOrder } from '#shared/at-most.ts';
import type { CalendarEvent } from '#shared/records/calendars.ts';
import {
  calendarEventListQuery,
  type NewCalendarEvent,
  newCalendarEventRule,
} from '#shared/rules/calendars.ts';
import { isIsoDate } from '#shared/vocabulary/approvals.ts';
import type { CalendarRange } from '#shared/vocabulary/calendars.ts';
import { wordKey } from '#shared/words.ts';
import { isOnDays } from './busy-times.ts';
import { type Calendar, calendarOf, connectingRoutes, disconnectAllOf } from './connecting.ts';
import { calendarsForSibbo } from './for-sibbo.ts';
import { eventsBetween, makeEvent } from './google.ts';
import { booking } from './sibbo/booking.ts';
import { calendarLookups } from './sibbo/looking-up.ts';

/**
 * The guard shared by eventsIn and addEvent: without a connected calendar it throws a 409 before
 * Google is asked for anything, so both can go on with a calendar that is surely there.
 */
function needCalendar(member: Member): Calendar {
  const calendar = calendarOf(member);
  if (calendar) return calendar;
  throw new Refusal(409, 'not_connected', 'Connect your Google Calendar first.');
}

/** From which day on, and for how many. */
const RANGES: Record<CalendarRange, [from: number, days: number]> = {
  today: [0, 1],
  tomorrow: [1, 1],
  week: [0, 7],
};

/**
 * The range becomes whole days in `timeZone`, these become moments to ask Google with, and the
 * answer is sifted by day again. For `week` on 2027-03-25 that is from the start of the 25th to
 * the start of 1 April, and the days kept are the 25th to the 31st.
 */
async function eventsIn(member: Member, range: CalendarRange, timeZone: string): Promise<CalendarEvent[]> {
  const [from, days] = RANGES[range];
  const first = daysAfter(dayAt(nowInMs(), timeZone), from);
  // Both ends are worked out as starts of days, not by adding 24 hours: a day on which the clocks
  // change has 23 or 25 of them.
  const [start, end] = [first, daysAfter(first, days)].map((day) => startOfDay(day, timeZone));
  const events = await eventsBetween(needCalendar(member), start ?? 0, end ?? 0);
  // Here `to` is the last day itself, hence one less: for `today` both ends are the same day.
  return events.filter((event) => isOnDays(event, { from: first, to: daysAfter(first, days - 1) }));
}

/** Everything is checked before the event is made: invitations cannot be taken back. */
async function addEvent(member: Member, event: NewCalendarEvent): Promise<CalendarEvent> {
  const { organizationId, membershipId } = member;
  // Without a key from the client a random one of 32 hex digits is used, so such a request can
  // never be recognised as a repeat. `insteadOf` and `shareIn` are taken out here so that they do
  // not travel to Google within `rest`.
  const { clientKey = randomUUID().replaceAll('-', ''), insteadOf, shareIn, ...rest } = event;
  const { start, end, allDay } = rest;
  const calendar = needCalendar(member);
  // Dates written as year, month and day sort as text, and an event of one day may begin and end
  // on the same date. With times the end has to be later, and a time that cannot be parsed gives
  // NaN, which fails the comparison and is refused as well.
  const isInOrder = allDay
    ? isIsoDate(start) && isIsoDate(end) && start <= end
    : Date.parse(start) < Date.parse(end);
  if (!isInOrder) throw new Refusal(422, 'invalid', 'The event has to end after it begins.', ['end']);
  const timeZone = event.timeZone ?? timezoneOf(organizationId);
  // The day itself is not used. A zone that this call cannot work with fails here, before anybody
  // is invited.
  dayAt(nowInMs(), timeZone);
  // Somebody named twice is invited once, and the maker is not invited to their own event.
  const invited = [...new Set(event.invite)].filter((id) => id !== membershipId);
  needMembers(organizationId, invited, 'invite');
  // The message is posted once the event exists, when a refusal would come too late, so the right
  // to write there is checked now.
  if (shareIn) needToWriteIn(member, shareIn);

  // A changed attempt keeps the id of the first one. If A was sent and then B with `insteadOf`
  // [A], both work on id A, which makes them wait for each other and lets the second change the
  // event instead of adding another.
  const id = insteadOf[0] ?? clientKey;
  return inTurn(id, async () => {
    const invite = addressesOf(invited);
    const wanted = { ...rest, id, timeZone, description: event.description, invite };
    // The last argument tells whether an earlier attempt may already have made this event. If
    // making it throws, the line below is not reached and nothing is announced.
    const made = await makeEvent(calendar, wanted, insteadOf.length > 0);
    if (shareIn) postText(member, shareIn, announcement(member, made, timeZone), { clientKey, insteadOf });
    return made;
  });
}

/** Google may still be making an event when its maker has lost patience, changed it and pressed again. */
const inTurn = inOrder();

/**
 * Turns memberships into the addresses of their users; `wanted` puts these in place of the
 * membership ids that `rest` still carries under `invite`.
 */
const addressesOf = (membershipIds: readonly string[]): string[] =>
  all<{ email: string }>(
    sql`select email from memberships join users on users.id = userId where memberships.id in ${anyOf(membershipIds)}`,
  ).map(({ email }) => email);

/** In the writer's language, with the time zone: colleagues may live by other clocks. */
function announcement(
  { membershipId }: Member,
  { title, start, end, allDay, meet }: CalendarEvent,
  timeZone: string,
) {
  // All-day dates are parsed as midnight in UTC, so they are also written in UTC. In New York's
  // time 2027-03-25 would come out as the 24th.
  const day = { weekday: 'long', year: 'numeric', month: 'long', day: 'numeric' } as const;
  const clock = { hour: 'numeric', minute: '2-digit', timeZone, timeZoneName: 'short' } as const;
  const format = new Intl.DateTimeFormat(languageOf(membershipId), {
    ...day,
    ...(allDay ? { timeZone: 'UTC' } : clock),
  });
  // An event without a meeting link has an empty last part, which is dropped so that the message
  // does not end in a blank line.
  return [`📅 ${title}`, format.formatRange(Date.parse(start), Date.parse(end)), meet]
    .filter(Boolean)
    .join('\n');
}

/**
 * The primary key allows each membership one calendar per provider. Its rows would go with the
 * membership by the cascade, but disconnectAllOf also runs at its end. Events are listed in the
 * zone of the query, or else in that of the organization.
 */
export const domain: Domain = {
  name: 'calendar',
  after: ['consents', 'chat'],
  notExported: ['calendars'],
  tables: {
    'connected calendars': `
    create table calendars (
      membershipId text not null references memberships on delete cascade,
      provider text not null,                 -- google, microsoft
      organizationId text not null references organizations on delete cascade,
      account text not null,                  -- its address
      consentId text not null references consents on delete cascade,
      problem text,                           -- why it has to be connected again
      at text not null,
      primary key (membershipId, provider)
    ) strict, without rowid;`,
  },
  chatCommands: [
    {
      name: 'calendar',
      description: wordKey('See your day, or make an event with your team'),
      usageHint: wordKey('today, tomorrow, week or new title'),
    },
  ],
  sibboLookups: calendarLookups,
  sibboActions: { 'crm.appointment': booking },
  atEnd: { membership: ({ membershipId }) => disconnectAllOf(membershipId) },
  routes: [
    ...connectingRoutes,
    route('GET', '/sibbo/calendars', {}, ({ member }) => calendarsForSibbo(member)),
    route('GET', '/calendar/events', { query: calendarEventListQuery }, async ({ member, query }) => ({
      data: await eventsIn(member, query.range, query.tz ?? timezoneOf(member.organizationId)),
    })),
    route(
      'POST',
      '/calendar/events',
      { can: 'everyone', body: newCalendarEventRule },
      async ({ member, body }) => ({
        event: await addEvent(member, body),
      }),
    ),
  ],
};
