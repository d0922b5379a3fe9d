/** People's appointments in the CRM. */
import type { z } from 'zod';
import { outgoingKind, sendOut, untilItArrives } from '#server/core/outgoing.ts';
import {
  type CrmAppointment,
  type CrmEvent,
  crmBookedRule,
  crmBusyRule,
  crmEventsRule,
  type daySpanRule,
} from '#shared/rules/crm-schedule.ts';
import { askCrm, isUnreachable, unlessRefused } from './ask.ts';
import { type Asking, askCrmFor } from './for-person.ts';
import { linkOf, needLink } from './link.ts';

type DaySpan = z.output<typeof daySpanRule>;

/** What the person has on there, also in calendars that they have connected there. */
export async function crmEvents(person: Asking, span: DaySpan): Promise<CrmEvent[]> {
  const { events } = await askCrmFor(person, 'GET', 'schedule', { query: span, answer: crmEventsRule });
  return events;
}

export type BusyTime = { start: string; end: string };

/** When the person and others are busy there, by user. Who does not work there is missing. */
export async function crmBusyTimes(
  asking: Asking,
  span: DaySpan,
  others: readonly string[],
): Promise<Map<string, BusyTime[]>> {
  const { people } = await askCrmFor(asking, 'GET', 'schedule/busy', {
    query: { ...span, people: others.join(',') },
    answer: crmBusyRule,
  });
  return new Map(people.map((person) => [person.userId.toLowerCase(), person.busy]));
}

/** `id`: the same with every attempt, so that there is one appointment in the end. Answers its page. */
export async function bookAppointment(
  { organizationId, userId }: Asking,
  id: string,
  appointment: Omit<CrmAppointment, 'byUserId'>,
): Promise<string> {
  const book = () =>
    askCrm(needLink(organizationId), 'PUT', `appointments/${id}`, {
      body: { ...appointment, byUserId: userId },
      answer: crmBookedRule,
      insists: true,
    });
  // Its answer may have been lost on the way: then it is there already.
  const { url } = await book().catch((error: unknown) => {
    if (isUnreachable(error)) return book();
    throw error;
  });
  return url;
}

type Booked = { id: string; byUserId: string };

/** Refuses where it stays, as somebody has changed it there, for example. */
export const cancelAppointment = (person: Asking, { id }: Pick<Booked, 'id'>): Promise<void> =>
  askCrmFor(person, 'DELETE', `appointments/${id}`, { insists: true });

const cancelling = outgoingKind<Booked>('crm-cancel-appointment', {
  retryAfter: untilItArrives,
  send: ({ organizationId, data: { id, byUserId } }) =>
    unlessRefused(() => cancelAppointment({ organizationId, userId: byUserId }, { id })),
});

/** Part of a write, for what cannot wait for the CRM: it hears of it as soon as it answers. */
export function cancelAppointmentSoon({ organizationId, userId: byUserId }: Asking, id: string): void {
  const link = linkOf(organizationId);
  if (link) sendOut(cancelling, { organizationId, receiverId: link.id, data: { id, byUserId }, about: id });
}
