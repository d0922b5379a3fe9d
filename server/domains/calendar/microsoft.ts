/** Outlook Calendar, which is only read. */
import { daysAfter } from '#server/core/days.ts';
import type { CalendarEvent } from '#shared/records/calendars.ts';
import { askCalendar, readAnswer, webAddress } from './asking.ts';
import { type Calendar, OUTLOOK_EVENTS } from './connecting.ts';

const EVENTS = 'https://graph.microsoft.com/v1.0/me/calendarView';
const FIELDS = 'id,subject,start,end,isAllDay,isCancelled,location,onlineMeeting,webLink';
const MOST_EVENTS = 250;

/** In UTC, as it is asked for, and without a sign of that. */
type OutlookTime = { dateTime: string };
type OutlookEvent = {
  id: string;
  subject?: string | null;
  isAllDay: boolean;
  isCancelled?: boolean;
  location?: { displayName?: string | null } | null;
  onlineMeeting?: { joinUrl?: string | null } | null;
  webLink?: string | null;
  start: OutlookTime;
  end: OutlookTime;
};

export async function eventsBetween(calendar: Calendar, from: number, to: number): Promise<CalendarEvent[]> {
  const query = new URLSearchParams({
    startDateTime: new Date(from).toISOString(),
    endDateTime: new Date(to).toISOString(),
    $select: FIELDS,
    $orderby: 'start/dateTime',
    $top: String(MOST_EVENTS),
  });
  const headers = { prefer: 'outlook.timezone="UTC"' };
  const answer = await askCalendar(calendar, OUTLOOK_EVENTS, `${EVENTS}?${query}`, { headers });
  const { value } = await readAnswer<{ value: OutlookEvent[] }>(calendar, answer);
  return value.filter(({ isCancelled }) => !isCancelled).map(asEvent);
}

function asEvent({ id, subject, isAllDay, start, end, ...more }: OutlookEvent): CalendarEvent {
  const [firstDay, dayAfter] = [start.dateTime.slice(0, 10), end.dateTime.slice(0, 10)];
  const moment = ({ dateTime }: OutlookTime) => new Date(`${dateTime.slice(0, 19)}Z`).toISOString();
  return {
    id,
    title: subject ?? '',
    // There a day ends where the next one begins.
    start: isAllDay ? firstDay : moment(start),
    end: isAllDay ? daysAfter(dayAfter, -1) : moment(end),
    allDay: isAllDay,
    location: more.location?.displayName || null,
    meet: webAddress(more.onlineMeeting?.joinUrl ?? ''),
    link: webAddress(more.webLink ?? ''),
  };
}
