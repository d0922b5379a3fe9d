/** What the person has on, in all calendars that they have: those that they connected here, and the CRM's. */

import type { Member } from '#server/core/accounts.ts';
import { dayAt } from '#server/core/days.ts';
import { Refusal } from '#server/core/refusal.ts';
import { linkOf } from '#server/domains/crm/public/link.ts';
import { crmEvents } from '#server/domains/crm/public/schedule.ts';
import { timezoneOf } from '#server/domains/settings/public/vavado-settings.ts';
import type { EventTimes } from '#shared/records/calendars.ts';
import type { ActionCards } from '#shared/records/sibbo.ts';
import type { LookupData } from '#shared/rules/sibbo-lookups.ts';
import { MINUTE_MS } from '#shared/vocabulary/durations.ts';
import type { CalendarSource } from '#shared/vocabulary/sibbo.ts';
import { type DaySpan, isOnDays, spanOf } from '../busy-times.ts';
import { calendarsOf } from '../connecting.ts';
import { overlap, type Span } from './free-times.ts';
import { ownEvents } from './own-events.ts';

type Found = LookupData<'calendar.events'>['events'][number];
/** `url`: where it can be opened. */
export type KnownEvent = Omit<Found, 'start' | 'end'> & Span & { url: string | null };

/**
 * The provider's key differs from the name of the source: `microsoft` is told as `outlook`.
 */
const SOURCES = { google: 'google', microsoft: 'outlook' } as const;

/** `calendars`: those that could be read. Refuses where that is none. */
export async function eventsOn(
  member: Member,
  days: DaySpan,
): Promise<{ events: KnownEvent[]; calendars: CalendarSource[] }> {
  // As an all-day event, the days become one span in ms, from the start of the first to the end of
  // the last by the clocks of that zone.
  const { start, end } = spanOf({ start: days.from, end: days.to, allDay: true }, days.timeZone);
  // A source that refuses does not spoil the other: eventsInCrm gives its refusal back as a value,
  // and ownEvents lists the calendars it could not read.
  const [own, crm] = await Promise.all([ownEvents(member, start, end), eventsInCrm(member, days)]);
  const isMeant = (event: EventTimes) => isOnDays(event, days);
  const events = [
    // The CRM's first: it knows whom an appointment is with, and the same one may stand in a calendar, too.
    ...(crm instanceof Refusal ? [] : crm)
      .filter(isMeant)
      .map((event) => ({ ...event, ...timesOf(event, days) })),
    ...own.events.filter(isMeant).map(({ title, allDay, location, provider, link, ...event }) => ({
      title,
      allDay,
      where: location,
      from: SOURCES[provider],
      client: null,
      url: link,
      ...timesOf({ ...event, allDay }, days),
    })),
  ].toSorted((one, other) => one.start - other.start);
  const connected = calendarsOf(member.membershipId).map(({ provider }) => provider);
  // A connected calendar that failed is left out, so that its silence is not taken for an empty
  // day.
  const read: CalendarSource[] = connected
    .filter((provider) => !own.missing.includes(provider))
    .map((provider) => SOURCES[provider]);
  const calendars = crm instanceof Refusal ? read : [...read, ...CRM];
  // This happens only if the CRM refused as well. With calendars connected, the trouble is in
  // reading them; with none, the CRM's own refusal says best what to do.
  if (calendars.length === 0) {
    if (connected.length > 0) throw new Refusal(503, 'unavailable', 'Your calendars could not be read.');
    throw crm;
  }
  return { events: eachOnce(events), calendars };
}

const CRM: readonly CalendarSource[] = ['crm'];

const timesOf = (event: EventTimes, { timeZone }: DaySpan): Span => spanOf(event, timeZone);

/** Or why there is nothing from there. */
async function eventsInCrm(member: Member, days: DaySpan) {
  if (!linkOf(member.organizationId)) {
    return new Refusal(409, 'not_connected', 'Connect your calendar first.');
  }
  try {
    // The `await` has to stay: without it a rejected promise would leave this function past the
    // catch.
    return await crmEvents(member, days);
  } catch (error) {
    if (error instanceof Refusal) return error;
    throw error;
  }
}

/**
 * Events with the same start, end and trimmed title are taken for one, and the CRM's version wins
 * because it knows the client. Replacing a value in a Map keeps its place, so the order by start
 * survives.
 */
function eachOnce(events: readonly KnownEvent[]): KnownEvent[] {
  const known = new Map<string, KnownEvent>();
  for (const event of events) {
    const name = `${event.start} ${event.end} ${event.title.trim()}`;
    if (!known.has(name) || event.from === 'crm') known.set(name, event);
  }
  return [...known.values()];
}

/** What the person has on already at that time, as far as anybody knows. */
export async function clashAt(
  member: Member,
  start: string,
  minutes: number,
): Promise<ActionCards['crm.appointment']['clash']> {
  const wanted = { start: Date.parse(start), end: Date.parse(start) + minutes * MINUTE_MS };
  const timeZone = timezoneOf(member.organizationId);
  // One ms less, because an end is not part of the appointment: from 23:00 for 60 minutes it ends
  // at midnight and does not touch the next day.
  const [from, to] = [dayAt(wanted.start, timeZone), dayAt(wanted.end - 1, timeZone)];
  try {
    const { events } = await eventsOn(member, { from, to, timeZone });
    // All-day events do not count as a clash, and neither does one that ends just when the
    // appointment begins.
    const clash = events.find((event) => !event.allDay && overlap(event, wanted));
    return clash ? { title: clash.title, start: new Date(clash.start).toISOString() } : null;
  } catch (error) {
    // Unreadable calendars do not stop a proposal. The card then shows no clash, just as it does
    // when the time is free.
    if (error instanceof Refusal) return null;
    throw error;
  }
}
