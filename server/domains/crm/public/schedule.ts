/** People's appointments in the CRM. */
import type { z } from 'zod';
import type { Member } from '#server/core/accounts.ts';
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
import { linkOf, needLink } from './link.ts';

type Person = Pick<Member, 'organizationId' | 'userId'>;
type DaySpan = z.output<typeof daySpanRule>;

/** What the person has on there, also in calendars that they have connected there. */
export async function crmEvents({ organizationId, userId }: Person, span: DaySpan): Promise<CrmEvent[]> {
  const { events } = await askCrm(needLink(organizationId), 'GET', 'schedule', {
    query: { ...span, byUserId: userId },
    answer: crmEventsRule,
  });
  return events;
}

export type BusyTime = { start: string; end: string };

/** When the person and others are busy there, by user. Who does not work there is missing. */
export async function crmBusyTimes(
  { organizationId, userId }: Person,
  span: DaySpan,
  others: readonly string[],
): Promise<Map<string, BusyTime[]>> {
  const { people } = await askCrm(needLink(organizationId), 'GET', 'schedule/busy', {
    query: { ...span, byUserId: userId, people: others.join(',') },
    answer: crmBusyRule,
  });
  return new Map(people.map((person) => [person.userId.toLowerCase(), person.busy]));
}

/** `id`: the same with every attempt, so that there is one appointment in the end. Answers its page. */
export async function bookAppointment(
  { organizationId, userId }: Person,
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

const cancelling = outgoingKind<{ id: string; byUserId: string }>('crm-cancel-appointment', {
  retryAfter: untilItArrives,
  send: ({ organizationId, data: { id, byUserId } }) =>
    unlessRefused(() =>
      askCrm(needLink(organizationId), 'DELETE', `appointments/${id}`, {
        query: { byUserId },
        insists: true,
      }),
    ),
});

/** Part of a write. The CRM hears of it as soon as it answers. */
export function cancelAppointment({ organizationId, userId: byUserId }: Person, id: string): void {
  const link = linkOf(organizationId);
  if (link) sendOut(cancelling, { organizationId, receiverId: link.id, data: { id, byUserId }, about: id });
}
