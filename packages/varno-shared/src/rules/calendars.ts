import { z } from 'zod';
import { MOST_ATTEMPTS } from '../vocabulary/attempts.ts';
import { CALENDAR_PAGES, CALENDAR_PROVIDERS, CALENDAR_RANGES } from '../vocabulary/calendars.ts';
import { inEnglish } from '../words.ts';
import { id, neededText, text, trimmedText } from './form.ts';

/** The calendar to connect, or to disconnect. */
export const calendarProviderRule = z.object({ provider: z.enum(CALENDAR_PROVIDERS).default('google') });

export const calendarConnectRule = calendarProviderRule.extend({
  /** The desktop app has the consent in the system's browser, where nobody may be signed in. */
  client: z.literal('desktop').optional(),
  back: z.enum(CALENDAR_PAGES).default('integrations'),
});

const zoneName = text(0, 64);

export const calendarEventListQuery = z.object({
  range: z.enum(CALENDAR_RANGES).default('today'),
  tz: zoneName.optional(),
});

/** A client key with letters that the provider takes. */
const eventKey = z.string().regex(/^[0-9a-v]{8,64}$/);

/** An event made from chat. */
export const newCalendarEventRule = z.object({
  title: neededText(200, inEnglish('Give the event a title.')),
  /** A day when it lasts all day, else a local date and time with its offset. */
  start: text(0, 40),
  end: text(0, 40),
  allDay: z.boolean().default(false),
  timeZone: zoneName.optional(),
  description: trimmedText(0, 2000).optional(),
  invite: z.array(id).max(50).default([]),
  /** Add an online meeting. */
  meet: z.boolean().default(false),
  /** The conversation to post it in. */
  shareIn: id.optional(),
  /** The key of the first attempt is also the event's id at the provider. */
  clientKey: eventKey.optional(),
  insteadOf: z.array(eventKey).max(MOST_ATTEMPTS).default([]),
});
export type NewCalendarEvent = z.output<typeof newCalendarEventRule>;
