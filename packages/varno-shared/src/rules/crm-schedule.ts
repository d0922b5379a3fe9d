/**
 * What people have on in the CRM. The server asks there, as `crm-exchange.ts` tells:
 *
 *     GET    schedule              ?crmEventsQuery       → crmEventsRule
 *     GET    schedule/busy         ?crmBusyQuery         → crmBusyRule
 *     PUT    appointments/{id}     crmAppointmentRule    → crmBookedRule
 *     DELETE appointments/{id}     ?byUserId=
 *
 * An appointment's id is made here: whatever is put there twice is one appointment, at the time that was put there last.
 */

import { z } from 'zod';
import { DAY_MS } from '../vocabulary/durations.ts';
import { CALENDAR_SOURCES, sibboAgentLimits as limits } from '../vocabulary/sibbo.ts';
import { inEnglish } from '../words.ts';
import { day, id, text, time, trimmedText, webUrl } from './form.ts';
import { timeZoneName } from './sibbo-talk.ts';

/** Days as `timeZone` counts them, both included. */
const daySpan = z.object({ from: day, to: day, timeZone: timeZoneName });

const isSpan = ({ from, to }: { from: string; to: string }): boolean => {
  const length = Date.parse(`${to}T00:00:00Z`) - Date.parse(`${from}T00:00:00Z`);
  return length >= 0 && length < limits.calendarDays * DAY_MS;
};
const notASpan = {
  path: ['to'],
  message: inEnglish('Choose a start and an end at most 14 days apart.'),
};

export const daySpanRule = daySpan.refine(isSpan, notASpan);

/** `byUserId`: the person who asks, whose events they are. */
export const crmEventsQuery = daySpan.extend({ byUserId: id }).refine(isSpan, notASpan);

/** `people`: ids of the others whose times are wanted, with commas between them. */
export const crmBusyQuery = daySpan
  .extend({
    byUserId: id,
    people: text(0, 400)
      .default('')
      .transform((ids) => (ids === '' ? [] : ids.split(',')))
      .pipe(z.array(id).max(limits.calendarWith)),
  })
  .refine(isSpan, notASpan);

export const crmEventsRule = z.object({
  /** Calendars that the person has connected there come along. */
  events: z.array(
    z.object({
      /** A day each where it lasts all day, both included. */
      start: z.union([time, day]),
      end: z.union([time, day]),
      allDay: z.boolean(),
      title: z.string(),
      where: z.string().nullable(),
      from: z.enum(CALENDAR_SOURCES),
      client: z.object({ id, name: z.string() }).nullable(),
      /** Its page there. */
      url: webUrl(500).nullable(),
    }),
  ),
});
export type CrmEvent = z.output<typeof crmEventsRule>['events'][number];

/** When people are busy, and nothing of what they do. Who does not work in the CRM is missing. */
export const crmBusyRule = z.object({
  people: z.array(z.object({ userId: id, busy: z.array(z.object({ start: time, end: time })) })),
});

export const crmAppointmentRule = z.object({
  title: trimmedText(1, limits.title),
  start: time,
  minutes: z.int().min(15).max(480),
  clientId: id.nullable().default(null),
  /** With a link to a video call. */
  video: z.boolean().default(false),
  byUserId: id,
});
export type CrmAppointment = z.output<typeof crmAppointmentRule>;

/** `url`: its page there. */
export const crmBookedRule = z.looseObject({ url: webUrl(500) });
