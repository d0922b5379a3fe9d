import type { Member } from '#server/core/accounts.ts';
import type { CalendarEvent } from '#shared/records/calendars.ts';
import type { CalendarProvider } from '#shared/vocabulary/calendars.ts';
import { calendarsOf } from '../connecting.ts';
import * as google from '../google.ts';
import * as microsoft from '../microsoft.ts';

const readers = { google, microsoft };

type OwnEvents = {
  events: (CalendarEvent & { provider: CalendarProvider })[];
  /** Calendars that could not be read: what is on there is missing. */
  missing: CalendarProvider[];
};

/** What the person has on in all calendars that they connected. Times are in ms. */
export async function ownEvents(
  member: Pick<Member, 'membershipId'>,
  from: number,
  to: number,
): Promise<OwnEvents> {
  const missing: CalendarProvider[] = [];
  const read = calendarsOf(member.membershipId).map(async (calendar) => {
    const { provider } = calendar;
    try {
      const events = await readers[provider].eventsBetween(calendar, from, to);
      return events.map((event) => ({ ...event, provider }));
    } catch {
      missing.push(provider);
      return [];
    }
  });
  const events = (await Promise.all(read)).flat();
  return { events: events.toSorted((a, b) => Date.parse(a.start) - Date.parse(b.start)), missing };
}
