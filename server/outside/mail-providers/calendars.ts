/** Google Calendar for the accounts of the stand-in. Invitations lie in the development outbox. */
import { all, get, insert, sql, write } from '#server/core/database.ts';
import { keepInOutbox } from '#server/domains/mail/public/outbox.ts';
import { grantOf } from './grants.ts';

export const GOOGLE_EVENTS = 'https://www.googleapis.com/calendar/v3/calendars/primary/events';
const SCOPE = 'https://www.googleapis.com/auth/calendar.events';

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

type Time = { date?: string; dateTime?: string };
type Event = {
  id: string;
  summary?: string;
  start: Time;
  end: Time;
  attendees?: { email: string }[];
  conferenceData?: object;
};

const momentOf = ({ date, dateTime }: Time) => new Date(dateTime ?? `${date}T00:00:00Z`).toISOString();

export async function answerCalendar(request: Request): Promise<Response> {
  const grant = grantOf(request);
  if (!grant?.scopes.includes(SCOPE)) return Response.json({ error: {} }, { status: 401 });
  const { account } = grant;
  const { pathname, searchParams: query } = new URL(request.url);
  const [, id] = /\/events\/([^/]+)$/.exec(pathname) ?? [];
  if (request.method === 'POST') return addEvent(account, (await request.json()) as Event);
  if (id !== undefined) return eventWith(account, id) ?? Response.json({ error: {} }, { status: 404 });
  const events = all<{ event: string }>(
    sql`select event from standInEvents
        where account = ${account} and startAt < ${query.get('timeMax')} and endAt > ${query.get('timeMin')}
        order by startAt`,
  );
  return Response.json({ items: events.map(({ event }) => JSON.parse(event) as Event) });
}

function eventWith(account: string, id: string): Response | undefined {
  const found = get<{ event: string }>(
    sql`select event from standInEvents where account = ${account} and id = ${id}`,
  );
  return found && Response.json(JSON.parse(found.event));
}

async function addEvent(account: string, given: Event): Promise<Response> {
  const { id, summary = '', start, end, attendees = [], conferenceData } = given;
  if (eventWith(account, id)) return Response.json({ error: {} }, { status: 409 });
  const event = {
    ...given,
    ...(conferenceData && { hangoutLink: `https://meet.google.com/${id.slice(0, 10)}` }),
  };
  const times = { startAt: momentOf(start), endAt: momentOf(end) };
  write(() => insert('standInEvents', { id, account, ...times, event: JSON.stringify(event) }));
  if (attendees.length > 0) {
    await keepInOutbox({
      from: account,
      to: attendees.map(({ email }) => email),
      subject: `Invitation: ${summary}`,
      text: `${account} invites you to ${summary}, ${start.dateTime ?? start.date}.`,
    });
  }
  return Response.json(event);
}
