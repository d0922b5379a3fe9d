/** Google Calendar, for the person who connected it. */

import { daysAfter } from '#server/core/days.ts';
import type { CalendarEvent } from '#shared/records/calendars.ts';
import { askCalendar, readAnswer, webAddress } from './asking.ts';
import { type Calendar, GOOGLE_EVENTS } from './connecting.ts';

const EVENTS = 'https://www.googleapis.com/calendar/v3/calendars/primary/events';
const MOST_EVENTS = 250;

type GoogleTime = { date?: string; dateTime?: string; timeZone?: string };
type GoogleEvent = {
  id: string;
  status?: string;
  summary?: string;
  location?: string;
  htmlLink?: string;
  hangoutLink?: string;
  start: GoogleTime;
  end: GoogleTime;
};

export async function eventsBetween(calendar: Calendar, from: number, to: number): Promise<CalendarEvent[]> {
  const query = new URLSearchParams({
    timeMin: new Date(from).toISOString(),
    timeMax: new Date(to).toISOString(),
    // Each time that something repeats is an event of its own.
    singleEvents: 'true',
    orderBy: 'startTime',
    maxResults: String(MOST_EVENTS),
  });
  const { items } = await readAnswer<{ items: GoogleEvent[] }>(calendar, await ask(calendar, `?${query}`));
  return items.filter(({ status }) => status !== 'cancelled').map(asEvent);
}

export type NewEvent = {
  id: string;
  title: string;
  description: string | undefined;
  start: string;
  end: string;
  allDay: boolean;
  timeZone: string;
  /** With a video call. */
  meet: boolean;
  /** E-mail addresses, which Google invites. */
  invite: readonly string[];
};

/** The same id is the same event, also when the answer to a first attempt was lost. */
export async function makeEvent(calendar: Calendar, event: NewEvent): Promise<CalendarEvent> {
  const { id, title, description, start, end, allDay, timeZone, meet, invite } = event;
  const made = await ask(calendar, '?sendUpdates=all&conferenceDataVersion=1', {
    method: 'POST',
    headers: { 'content-type': 'application/json' },
    body: JSON.stringify({
      id,
      summary: title,
      description,
      // There a day ends where the next one begins.
      start: allDay ? { date: start } : { dateTime: start, timeZone },
      end: allDay ? { date: daysAfter(end, 1) } : { dateTime: end, timeZone },
      attendees: invite.map((email) => ({ email })),
      ...(meet && {
        conferenceData: {
          createRequest: { requestId: id, conferenceSolutionKey: { type: 'hangoutsMeet' } },
        },
      }),
    }),
  });
  const answer = made.status === 409 ? await ask(calendar, `/${id}`) : made;
  return asEvent(await readAnswer<GoogleEvent>(calendar, answer));
}

function asEvent({ id, summary, location, start, end, hangoutLink, htmlLink }: GoogleEvent): CalendarEvent {
  const allDay = start.date !== undefined;
  return {
    id,
    title: summary ?? '',
    start: start.date ?? start.dateTime ?? '',
    end: end.date === undefined ? (end.dateTime ?? '') : daysAfter(end.date, -1),
    allDay,
    location: location ?? null,
    meet: webAddress(hangoutLink),
    link: webAddress(htmlLink),
  };
}

const ask = (calendar: Calendar, path: string, request: RequestInit = {}) =>
  askCalendar(calendar, GOOGLE_EVENTS, EVENTS + path, request);
