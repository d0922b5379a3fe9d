/** Outlook Calendar, which is only read. */
import { daysAfter } from '#server/core/days.ts';
import type { CalendarEvent, EventTimes } from '#shared/records/calendars.ts';
import { askCalendar, readAnswer, webAddress } from './asking.ts';
import { type Calendar, OUTLOOK_EVENTS } from './connecting.ts';

/**
 * A calendar view lists the single occurrences of repeating events within the window, so nothing
 * here has to unfold a series.
 */
const EVENTS = 'https://graph.microsoft.com/v1.0/me/calendarView';
const FIELDS = 'id,subject,start,end,isAllDay,isCancelled,location,onlineMeeting,webLink';
/** Nothing of what somebody does, or with whom. */
const BUSY_FIELDS = 'start,end,isAllDay,isCancelled,showAs';
const MOST_EVENTS = 250;

/** In UTC, as it is asked for, and without a sign of that. */
type OutlookTime = { dateTime: string };
type OutlookEvent = {
  id: string;
  subject?: string | null;
  isAllDay: boolean;
  isCancelled?: boolean;
  showAs?: string;
  location?: { displayName?: string | null } | null;
  onlineMeeting?: { joinUrl?: string | null } | null;
  webLink?: string | null;
  start: OutlookTime;
  end: OutlookTime;
};

export const eventsBetween = async (calendar: Calendar, from: number, to: number): Promise<CalendarEvent[]> =>
  (await read(calendar, from, to, FIELDS)).map(asEvent);

/**
 * Events shown as free or as working elsewhere leave the person available. Whatever else they are
 * shown as counts as busy, and so does an event without that field.
 */
export async function busyBetween(calendar: Calendar, from: number, to: number): Promise<EventTimes[]> {
  const events = await read(calendar, from, to, BUSY_FIELDS);
  return events.filter(({ showAs }) => showAs !== 'free' && showAs !== 'workingElsewhere').map(timesOf);
}

async function read(calendar: Calendar, from: number, to: number, fields: string): Promise<OutlookEvent[]> {
  const query = new URLSearchParams({
    startDateTime: new Date(from).toISOString(),
    endDateTime: new Date(to).toISOString(),
    $select: fields,
    $orderby: 'start/dateTime',
    $top: String(MOST_EVENTS),
  });
  // timesOf adds a Z to each time it gets, which is right only because this header asks for UTC.
  const headers = { prefer: 'outlook.timezone="UTC"' };
  const answer = await askCalendar(calendar, OUTLOOK_EVENTS, `${EVENTS}?${query}`, { headers });
  const { value } = await readAnswer<{ value: OutlookEvent[] }>(calendar, answer);
  // Works for both callers because both lists of fields ask for `isCancelled`.
  return value.filter(({ isCancelled }) => !isCancelled);
}

/**
 * Cuts a time to whole seconds and marks it as UTC: `2027-03-25T09:30:00.0000000` becomes
 * `2027-03-25T09:30:00.000Z`. An all-day event on the 25th arrives as the 25th to the 26th and
 * leaves with the 25th at both ends.
 */
function timesOf({ isAllDay, start, end }: OutlookEvent): EventTimes {
  const [firstDay, dayAfter] = [start.dateTime.slice(0, 10), end.dateTime.slice(0, 10)];
  const moment = ({ dateTime }: OutlookTime) => new Date(`${dateTime.slice(0, 19)}Z`).toISOString();
  return {
    // There a day ends where the next one begins.
    start: isAllDay ? firstDay : moment(start),
    end: isAllDay ? daysAfter(dayAfter, -1) : moment(end),
    allDay: isAllDay,
  };
}

/**
 * An empty name of a place becomes null like an absent one, while an event without a subject gets
 * an empty title.
 */
const asEvent = (event: OutlookEvent): CalendarEvent => ({
  id: event.id,
  title: event.subject ?? '',
  ...timesOf(event),
  location: event.location?.displayName || null,
  meet: webAddress(event.onlineMeeting?.joinUrl ?? ''),
  link: webAddress(event.webLink ?? ''),
});
