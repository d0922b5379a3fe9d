/** Google Calendar and Outlook for the accounts of the stand-in. Invitations lie in the development outbox. */
import { all, get, insert, run, sql, write } from '#server/core/database.ts';
import { keepInOutbox } from '#server/domains/mail/public/outbox.ts';
import { grantOf } from './grants.ts';

export const GOOGLE_EVENTS = 'https://www.googleapis.com/calendar/v3/calendars/primary/events';
const SCOPE = 'https://www.googleapis.com/auth/calendar.events';

/**
 * startAt and endAt repeat the times inside the JSON as UTC text, so that a range can be searched
 * without parsing it. Ids are unique within an account only.
 */
export const calendarTables = {
  'calendars at stand-ins': `
  create table standInEvents (
    id text not null,
    account text not null,
    startAt text not null,
    endAt text not null,
    event text not null,                          -- as JSON, as Google has it
    primary key (account, id)
  ) strict, without rowid;`,
};

/**
 * Whole-day events carry date, the others dateTime.
 */
type Time = { date?: string; dateTime?: string };
type Event = {
  id: string;
  summary?: string;
  start: Time;
  end: Time;
  attendees?: { email: string }[];
  conferenceData?: object;
};

/**
 * Brings both forms to UTC text of one format, so that order as text is order in time:
 * 10:00:00+02:00 becomes 08:00:00.000Z, and a bare date becomes its midnight in UTC. With neither
 * given, toISOString throws.
 */
const momentOf = ({ date, dateTime }: Time) => new Date(dateTime ?? `${date}T00:00:00Z`).toISOString();

export async function answerCalendar(request: Request): Promise<Response> {
  const grant = grantOf(request);
  if (!grant?.scopes.includes(SCOPE)) return Response.json({ error: {} }, { status: 401 });
  const { account } = grant;
  const { pathname, searchParams: query } = new URL(request.url);
  // Stays undefined when the path ends in /events, which then means the list.
  const [, id] = /\/events\/([^/]+)$/.exec(pathname) ?? [];
  if (request.method === 'POST') return keepEvent(account, (await request.json()) as Event, true);
  if (request.method === 'PUT') return keepEvent(account, (await request.json()) as Event, false);
  if (id !== undefined) return eventWith(account, id) ?? Response.json({ error: {} }, { status: 404 });
  const events = eventsBetween(account, query.get('timeMin'), query.get('timeMax'));
  // For items(id,start(date)) this takes id,start(date). The split in only() makes id, start and
  // date of it, and as only the outer names of an event are filtered, start is kept whole. Without
  // such a parameter events go out complete.
  const [, fields] = /^items\((.*)\)$/.exec(query.get('fields') ?? '') ?? [];
  return Response.json({ items: events.map((event) => only(event, fields)) });
}

/** Whoever names the fields that they want gets no others. */
const only = (event: object, fields: string | undefined): object =>
  fields === undefined
    ? event
    : Object.fromEntries(Object.entries(event).filter(([name]) => fields.split(/[,()]/).includes(name)));

export const OUTLOOK_EVENTS = 'https://graph.microsoft.com/v1.0/me/calendarView';

/** Whoever has the same address at Google has the same events there. */
export function answerOutlook(request: Request): Response {
  const grant = grantOf(request);
  if (!grant?.scopes.includes('Calendars.Read')) return Response.json({ error: {} }, { status: 401 });
  const query = new URL(request.url).searchParams;
  const events = eventsBetween(grant.account, query.get('startDateTime'), query.get('endDateTime'));
  // The first 19 characters end at the seconds: 08:30:00.000Z becomes 08:30:00.0000000, with the
  // zone told beside it.
  const inUtc = (time: Time) => ({ dateTime: `${momentOf(time).slice(0, 19)}.0000000`, timeZone: 'UTC' });
  // The fields are renamed before only() filters them, because $select uses Outlook's names, such
  // as subject.
  const value = events.map(({ id, summary, start, end }) =>
    only(
      {
        id,
        subject: summary,
        isAllDay: start.date !== undefined,
        start: inUtc(start),
        end: inUtc(end),
      },
      query.get('$select') ?? undefined,
    ),
  );
  return Response.json({ value });
}

/**
 * Finds events that overlap the range, not just those inside it. One from 09:00 to 10:00 is left
 * out when the range begins at 10:00, since both comparisons are strict. They compare text, so the
 * bounds should be in UTC like the stored times.
 */
const eventsBetween = (account: string, from: string | null, to: string | null): Event[] =>
  all<{ event: string }>(
    sql`select event from standInEvents
        where account = ${account} and startAt < ${to} and endAt > ${from} order by startAt`,
  ).map(({ event }) => JSON.parse(event) as Event);

/**
 * Gives undefined for an unknown id, so that a read can turn it into 404 and keepEvent can use it
 * to look for duplicates.
 */
function eventWith(account: string, id: string): Response | undefined {
  const found = get<{ event: string }>(
    sql`select event from standInEvents where account = ${account} and id = ${id}`,
  );
  return found && Response.json(JSON.parse(found.event));
}

async function keepEvent(account: string, given: Event, isNew: boolean): Promise<Response> {
  const { id, summary = '', start, end, attendees = [], conferenceData } = given;
  // Only a new event can conflict. An update with an unknown id is stored as if it were new.
  if (isNew && eventWith(account, id)) return Response.json({ error: {} }, { status: 409 });
  const event = {
    ...given,
    ...(conferenceData && { hangoutLink: `https://meet.google.com/${id.slice(0, 10)}` }),
  };
  const times = { startAt: momentOf(start), endAt: momentOf(end) };
  write(() => {
    // The primary key allows one row for an account and id, so the old one has to go before the
    // insert. For a new event this deletes nothing.
    run(sql`delete from standInEvents where account = ${account} and id = ${id}`);
    insert('standInEvents', { id, account, ...times, event: JSON.stringify(event) });
  });
  // Runs once the event is stored, so a failure here leaves it in place. An update writes to all
  // attendees again, whatever has changed.
  if (attendees.length > 0) {
    await keepInOutbox({
      from: account,
      to: attendees.map(({ email }) => email),
      subject: `${isNew ? 'Invitation' : 'Updated invitation'}: ${summary}`,
      text: `${account} invites you to ${summary}, ${start.dateTime ?? start.date}.`,
    });
  }
  return Response.json(event);
}
