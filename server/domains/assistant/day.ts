/** What the day asks of somebody, in the order in which it is best done. It reads what "My work" reads. */

import type { Member } from '#server/core/accounts.ts';
import { fromAreas } from '#server/core/areas.ts';
import { get, sql } from '#server/core/database.ts';
import { countingDaysIn, daysAfter, startOfDay, todayIn } from '#server/core/days.ts';
import { firstNameOf } from '#server/domains/people/public/members.ts';
import { draftedAmong, newTicketCount, remindedTickets } from '#server/domains/tickets/public/for-today.ts';
import { ticketsWaitingFor } from '#server/domains/tickets/public/ticket-lines.ts';
import type { DayItem, DayTicket, SibboDay } from '#shared/records/sibbo.ts';
import type { TicketLine } from '#shared/records/tickets.ts';
import type { LookupArgs, LookupData } from '#shared/rules/sibbo-lookups.ts';
import { dayInCalendars } from './day-in-calendars.ts';
import { dayInCrm } from './day-in-crm.ts';

/** More than that is a list, and the inbox has it. */
const MOST = { reply: 5, reminder: 2 };

/**
 * Null where the user is not found or no first name can be taken from the display name.
 */
export function firstNameFor({ userId }: Pick<Member, 'userId'>): string | null {
  const person = get<{ displayName: string }>(sql`select displayName from users where id = ${userId}`);
  return firstNameOf(person?.displayName ?? '') || null;
}

/** `zone`: by whose clocks it is their day. */
export async function dayFor(member: Member, zone: string): Promise<SibboDay> {
  // Both are asked side by side and each gives up after 2.5 seconds, so together they hold up the
  // day for about that long and not for five.
  const [inCalendars, inCrm] = await Promise.all([dayInCalendars(member, zone), dayInCrm(member)]);
  return {
    today: todayIn(zone),
    firstName: firstNameFor(member),
    items: inOrder([...inCalendars, ...ticketsFor(member, zone), ...inCrm]),
    meetings: fromAreas('waitingSummaries').flatMap(([, waiting]) => waiting(member)),
  };
}

/** Whoever waits comes first, and what has no hour last. */
const ORDER: readonly DayItem['kind'][] = ['appointment', 'reply', 'overdue', 'reminder', 'task', 'sort'];
/**
 * The sort is stable: items of one kind keep the order in which they came. A kind missing from
 * ORDER would get -1 and land before all others.
 */
const inOrder = (items: readonly DayItem[]): DayItem[] =>
  items.toSorted((one, other) => ORDER.indexOf(one.kind) - ORDER.indexOf(other.kind));

function ticketsFor(member: Member, zone: string): DayItem[] {
  if (!member.permissions.includes('ticket.work')) return [];
  // One millisecond before tomorrow begins in the person's zone is the last moment whose reminders
  // still belong to today.
  const tomorrow = startOfDay(daysAfter(todayIn(zone), 1), zone);
  const waiting = ticketsWaitingFor(member, MOST.reply);
  // A ticket that waits for a reply is not told twice. Up to five of the reminded ones may drop
  // out for that, so seven are asked for and two can still remain.
  const reminded = remindedTickets(member, new Date(tomorrow - 1).toISOString(), MOST.reply + MOST.reminder)
    .filter(({ id }) => !waiting.some((ticket) => ticket.id === id))
    .slice(0, MOST.reminder);
  const drafted = draftedAmong(
    member,
    waiting.map(({ id }) => id),
  );
  const daysSince = countingDaysIn(zone);
  // Reminders pass null for since, which gives 0 waiting days.
  const asTicket = (ticket: TicketLine, since: string | null): DayTicket => ({
    id: ticket.id,
    number: ticket.number,
    subject: ticket.subject,
    customer: ticket.customer?.name || ticket.customer?.email || null,
    waitingDays: since === null ? 0 : daysSince(since),
    priority: ticket.priority,
    hasDraft: drafted.has(ticket.id),
  });
  // New tickets make one item with their number, however many there are, and none at zero.
  const count = newTicketCount(member);
  return [
    ...waiting.map((ticket) => ({
      kind: 'reply' as const,
      ticket: asTicket(ticket, ticket.waitingSince),
    })),
    ...reminded.map((ticket) => ({ kind: 'reminder' as const, ticket: asTicket(ticket, null) })),
    ...(count > 0 ? [{ kind: 'sort' as const, count }] : []),
  ];
}

type MyDay = LookupData<'my_day'>['items'][number];

/**
 * The engine gets one flat shape for each kind, so whatever a kind does not have is null and not
 * absent.
 */
const NOTHING: Omit<MyDay, 'kind'> = {
  ticketId: null,
  number: null,
  subject: null,
  waitingDays: null,
  count: null,
  client: null,
  title: null,
  at: null,
  dueOn: null,
  amountMinor: null,
  currency: null,
};

const MOST_TOLD = 8;

/** The same for the AI engine. Where it is too much, the last of many replies are left out. */
export async function myDay(
  member: Member,
  _: LookupArgs<'my_day'>,
  zone: string,
): Promise<LookupData<'my_day'>> {
  const { items } = await dayFor(member, zone);
  const replies = items.filter(({ kind }) => kind === 'reply');
  // Replies get the room that the others leave. With 5 replies and 6 others, 8 - 6 = 2 replies
  // stay and the last 3 go. The others alone can be 10 (3 appointments, 1 overdue, 2 reminders, 3
  // tasks, 1 sort), so the list is still cut to 8 below.
  const left = new Set(replies.slice(Math.max(0, MOST_TOLD - (items.length - replies.length))));
  return {
    items: items
      .filter((item) => !left.has(item))
      .slice(0, MOST_TOLD)
      .map(toldOf),
  };
}

function toldOf(item: DayItem): MyDay {
  const { kind } = item;
  // Replies and reminders both carry a ticket and are told alike; kind keeps them apart.
  if ('ticket' in item) {
    const { id, number, subject, waitingDays } = item.ticket;
    return { ...NOTHING, kind, ticketId: id, number, subject, waitingDays };
  }
  if (item.kind === 'overdue') {
    const { amountMinor, currency, count } = item;
    return { ...NOTHING, kind, amountMinor, currency, count };
  }
  if (item.kind === 'sort') return { ...NOTHING, kind, count: item.count };
  // Only appointments and tasks get this far. Cutting at 200 may split a character in two, and
  // toWellFormed replaces the half that is left. Tasks have dueOn, appointments at.
  const title = item.title.slice(0, 200).toWellFormed();
  return { ...NOTHING, kind, title, ...('dueOn' in item ? { dueOn: item.dueOn } : { at: item.at }) };
}
