/** People's appointments at the stand-in, as `#shared/rules/crm-schedule.ts` has it. */

import { Hono } from 'hono';
import type { z } from 'zod';
import { sql, write } from '#server/core/database.ts';
import { daysAfter, startOfDay } from '#server/core/days.ts';
import { localSite } from '#server/core/local-sites.ts';
import {
  type CrmEvent,
  crmAppointmentRule,
  crmBusyQuery,
  type crmBusyRule,
  crmEventsQuery,
} from '#shared/rules/crm-schedule.ts';
import { MINUTE_MS } from '#shared/vocabulary/durations.ts';
import { roleAt } from '../halvo-apps/index.ts';
import { nameOfClient } from './clients.ts';
import { changeRecord, type Kept, keep, pageOf, record, recordsWhere } from './records.ts';
import { type Caller, checked, needed, needPerson, personOf } from './requests.ts';

/**
 * Length in minutes of an appointment that was kept without one.
 */
const USUAL_MINUTES = 60;

type Appointment = Kept<'appointment'>;
type Span = { from: string; to: string; timeZone: string };

/**
 * Computed, as only the start and perhaps the minutes are kept. One at 09:00 UTC without minutes
 * ends at 10:00 UTC. The result is an ISO string in UTC, so it can be compared as text with other
 * such strings.
 */
const endOf = ({ at, minutes = USUAL_MINUTES }: Appointment) =>
  new Date(Date.parse(at) + minutes * MINUTE_MS).toISOString();

/**
 * Takes whatever overlaps the span, not just what starts in it. With `from` and `to` both
 * 2026-12-01 in UTC, a visit that starts at 23:30 the evening before and takes an hour still
 * counts, as it ends at 00:30.
 */
function appointmentsOf(company: string, userId: string, { from, to, timeZone }: Span): Appointment[] {
  // `to` is itself part of the span, so the limit is the start of the day after it.
  const [first, end] = [from, daysAfter(to, 1)].map((day) =>
    new Date(startOfDay(day, timeZone)).toISOString(),
  );
  // The query compares `at` as text, which follows time only while each `at` is a UTC ISO string.
  // The end is not in the record, so that half of the test comes after the query. One that ends
  // exactly as the span starts is left out.
  return recordsWhere<'appointment'>(
    'appointment',
    sql`company = ${company} and content ->> 'userId' = ${userId} and content ->> 'status' <> 'cancelled'
        and content ->> 'at' < ${end} order by content ->> 'at'`,
  ).filter((appointment) => endOf(appointment) > (first ?? ''));
}

/**
 * The same test as in `needPerson`, but it answers instead of refusing, so a list of people can be
 * sifted with it.
 */
const isMember = (company: string, userId: string) => roleAt('halvocrm', company, userId) !== null;

/** Of the client with whom it is, or of all. */
const addressOf = ({ id, clientId }: Pick<Appointment, 'id' | 'clientId'>): string =>
  clientId ? pageOf('appointment', { id, clientId }) : `${localSite('crm')}/halvo-crm/clients`;

export const schedule = new Hono<Caller>();

schedule.get('/schedule', (c) => {
  const { byUserId, ...span } = checked(crmEventsQuery, c.req.query());
  const { company } = needPerson(c.get('company'), byUserId);
  const events = appointmentsOf(company, byUserId, span).map(
    (appointment): CrmEvent => ({
      start: appointment.at,
      end: endOf(appointment),
      allDay: false,
      title: appointment.title,
      where: appointment.video ? 'Video call' : null,
      from: 'crm',
      client: nameOfClient(appointment.clientId),
      url: addressOf(appointment),
    }),
  );
  return c.json({ events });
});

schedule.get('/schedule/busy', (c) => {
  const { byUserId, people, ...span } = checked(crmBusyQuery, c.req.query());
  const { company } = needPerson(c.get('company'), byUserId);
  // Colleagues without a role here are left out rather than refused, so the answer can name fewer
  // people than were asked for. Only start and end go out, without title or client.
  const found: z.output<typeof crmBusyRule>['people'] = [byUserId, ...people]
    .filter((userId) => isMember(company, userId))
    .map((userId) => ({
      userId,
      busy: appointmentsOf(company, userId, span).map((appointment) => ({
        start: appointment.at,
        end: endOf(appointment),
      })),
    }));
  return c.json({ people: found });
});

schedule.put('/appointments/:id', async (c) => {
  const { start, clientId, byUserId: userId, ...about } = checked(crmAppointmentRule, await c.req.json());
  // The caller chooses the id. It is put in lower case here and in the delete route, so that both
  // find the same record.
  const [id, company] = [c.req.param('id').toLowerCase(), c.get('company')];
  needPerson(company, userId);
  if (clientId) needed('client', clientId, company);
  // `start` is turned into UTC here because `appointmentsOf` sorts and compares it as text. The
  // status is set each time, so putting a cancelled appointment again makes it planned.
  const appointment = { ...about, at: new Date(start).toISOString(), status: 'planned' as const, userId };
  write(() => {
    // Asking twice with the same id changes the one record instead of adding a second.
    if (record('appointment', id, company)) changeRecord('appointment', id, appointment);
    else keep('appointment', appointment, { id, company, clientId: clientId?.toLowerCase() ?? null });
  });
  return c.json({ url: addressOf({ id, clientId }) });
});

schedule.delete('/appointments/:id', (c) => {
  personOf(c);
  // Where there is none, none has to go.
  write(() => changeRecord('appointment', c.req.param('id').toLowerCase(), { status: 'cancelled' }));
  return c.json({});
});
