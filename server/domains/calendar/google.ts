/** Google Calendar, for the person who connected it. */

import { daysAfter } from '#server/core/days.ts';
import type { CalendarEvent, EventTimes } from '#shared/records/calendars.ts';
import { askCalendar, readAnswer, webAddress } from './asking.ts';
import { type Calendar, GOOGLE_EVENTS } from './connecting.ts';

const EVENTS = 'https://www.googleapis.com/calendar/v3/calendars/primary/events';
const MOST_EVENTS = 250;

/** Nothing of what somebody does, or with whom. */
const BUSY_FIELDS = 'items(start,end,status,transparency,attendees(self,responseStatus))';

type GoogleTime = { date?: string; dateTime?: string; timeZone?: string };
type GoogleEvent = {
  id: string;
  status?: string;
  summary?: string;
  location?: string;
  htmlLink?: string;
  hangoutLink?: string;
  /** `transparent`: one is free all the same. */
  transparency?: string;
  attendees?: { email?: string; self?: boolean; responseStatus?: string }[];
  start: GoogleTime;
  end: GoogleTime;
};

export const eventsBetween = async (calendar: Calendar, from: number, to: number): Promise<CalendarEvent[]> =>
  (await read(calendar, from, to)).map(asEvent);

export async function busyBetween(calendar: Calendar, from: number, to: number): Promise<EventTimes[]> {
  // Of those who are invited, the person alone.
  const events = await read(calendar, from, to, { fields: BUSY_FIELDS, maxAttendees: '1' });
  const isDeclined = ({ attendees = [] }: GoogleEvent) =>
    attendees.some(({ self, responseStatus }) => self && responseStatus === 'declined');
  return events
    .filter((event) => event.transparency !== 'transparent' && !isDeclined(event))
    .map(({ start, end }) => timesOf(start, end));
}

async function read(calendar: Calendar, from: number, to: number, only = {}): Promise<GoogleEvent[]> {
  const query = new URLSearchParams({
    timeMin: new Date(from).toISOString(),
    timeMax: new Date(to).toISOString(),
    // Each time that something repeats is an event of its own.
    singleEvents: 'true',
    orderBy: 'startTime',
    maxResults: String(MOST_EVENTS),
    ...only,
  });
  const { items } = await readAnswer<{ items: GoogleEvent[] }>(calendar, await ask(calendar, `?${query}`));
  return items.filter(({ status }) => status !== 'cancelled');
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

/**
 * The same id is the same event, also when the answer to a first attempt was lost. `isChanged`: its maker has changed it since, and
 * whoever is invited hears of that.
 */
export async function makeEvent(
  calendar: Calendar,
  event: NewEvent,
  isChanged: boolean,
): Promise<CalendarEvent> {
  const send = (method: 'POST' | 'PUT', path: string, sent: object) =>
    ask(calendar, `${path}?sendUpdates=all&conferenceDataVersion=1`, {
      method,
      headers: { 'content-type': 'application/json' },
      body: JSON.stringify(sent),
    });
  const wanted = asGoogles(event);
  const made = await send('POST', '', wanted);
  if (made.status !== 409) return asEvent(await readAnswer<GoogleEvent>(calendar, made));
  const path = `/${event.id}`;
  const there = await readAnswer<GoogleEvent>(calendar, await ask(calendar, path));
  if (!isChanged && there.status !== 'cancelled') return asEvent(there);
  const attendees = withAnswers(wanted.attendees, there, event);
  const changed = await send('PUT', path, { ...wanted, attendees });
  return asEvent(await readAnswer<GoogleEvent>(calendar, changed));
}

/** Whoever has answered already is not asked again, unless it is at another time now. */
function withAnswers(invited: readonly { email: string }[], before: GoogleEvent, now: EventTimes) {
  const { start, end } = timesOf(before.start, before.end);
  const isSame = Date.parse(start) === Date.parse(now.start) && Date.parse(end) === Date.parse(now.end);
  const answers = new Map(
    before.attendees?.map(({ email = '', responseStatus }) => [email.toLowerCase(), responseStatus]),
  );
  return invited.map(({ email }) => {
    const responseStatus = isSame ? answers.get(email.toLowerCase()) : undefined;
    return { email, ...(responseStatus && { responseStatus }) };
  });
}

const asGoogles = ({ id, title, description, start, end, allDay, timeZone, meet, invite }: NewEvent) => ({
  id,
  status: 'confirmed',
  summary: title,
  description,
  // There a day ends where the next one begins.
  start: allDay ? { date: start } : { dateTime: start, timeZone },
  end: allDay ? { date: daysAfter(end, 1) } : { dateTime: end, timeZone },
  attendees: invite.map((email) => ({ email })),
  ...(meet && {
    conferenceData: { createRequest: { requestId: id, conferenceSolutionKey: { type: 'hangoutsMeet' } } },
  }),
});

const timesOf = (start: GoogleTime, end: GoogleTime): EventTimes => ({
  start: start.date ?? start.dateTime ?? '',
  end: end.date === undefined ? (end.dateTime ?? '') : daysAfter(end.date, -1),
  allDay: start.date !== undefined,
});

function asEvent({ id, summary, location, start, end, hangoutLink, htmlLink }: GoogleEvent): CalendarEvent {
  return {
    id,
    title: summary ?? '',
    ...timesOf(start, end),
    location: location ?? null,
    meet: webAddress(hangoutLink),
    link: webAddress(htmlLink),
  };
}

const ask = (calendar: Calendar, path: string, request: RequestInit = {}) =>
  askCalendar(calendar, GOOGLE_EVENTS, EVENTS + path, request);
