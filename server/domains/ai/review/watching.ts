/** What waits for somebody else, sleeps, or carries a reminder; and what has waited too long. */

import { fromNow, now, nowInMs } from '#server/core/clock.ts';
import { all, type Sql, sql } from '#server/core/database.ts';
import { waitingSince } from '#server/domains/tickets/public/ticket-lines.ts';
import type { ReviewException, ReviewGroup } from '#shared/records/qimo-reviews.ts';
import { DAY_MS } from '#shared/vocabulary/durations.ts';
import type { ReviewKind } from '#shared/vocabulary/qimo-reviews.ts';
import { fillPlaceholders, wordKey } from '#shared/words.ts';
import { groupOf, itemsOf, type Look, MOST_LISTED } from './groups.ts';

/** Each kind apart, so that others get their turn in between. */
export function watchedTickets(look: Look): (() => ReviewGroup[])[] {
  const { member, visible, whose } = look;
  const { membershipId } = member;
  // Returns a function and queries only when that is called. `rowKey` settles equal times so that
  // the order stays the same from one minute to the next, and one row more than is listed is read.
  const kind = (name: ReviewKind, which: Sql, order: Sql) => () =>
    groupOf(
      look,
      name,
      all<{ ticketId: string; at: string | null }>(
        sql`select id as ticketId, snoozedUntil as at from tickets
            where ${visible} and ${which} order by ${order}, rowKey limit ${MOST_LISTED + 1}`,
      ).map((found) => ({ ...found, reason: '' })),
    );
  // In the scope `mine` this adds tickets that are assigned to somebody else but wait on this
  // member. The brackets matter, because `and` would otherwise bind before `or`.
  const theirs = sql`(${whose} or waitingOnId = ${membershipId})`;
  // Goes by who set the reminder and not by `whose`, so both scopes give the same list. Of several
  // reminders on a ticket the next one counts, and past ones are left out; `order by 2` sorts by
  // that time.
  const reminders = () =>
    all<{ ticketId: string; at: string }>(
      sql`select ticketId, min(ticketReminders.at) as at from ticketReminders join tickets on tickets.id = ticketId
          where membershipId = ${membershipId} and ticketReminders.at > ${now()} and ${visible}
            and deletedAt is null
          group by ticketId order by 2, ticketId limit ${MOST_LISTED + 1}`,
    ).map((found) => ({ ...found, reason: '' }));
  // `is not true` rather than `not`: where `waitingOn` is null, `forTeam` can be null as well, and
  // `not` would then drop the ticket from both waiting groups.
  return [
    kind(
      'waiting_customer',
      sql`inboxView = 'waiting' and ${forTeam} is not true and ${whose}`,
      sql`lastMessageAt`,
    ),
    kind(
      'waiting_member',
      sql`inboxView in ('needs_reply', 'waiting') and ${forTeam} and ${theirs}`,
      sql`lastMessageAt`,
    ),
    kind('snoozed', sql`inboxView = 'snoozed' and ${whose}`, sql`snoozedUntil`),
    () => groupOf(look, 'reminders', reminders()),
  ];
}

/** As the index has it. */
const forTeam = sql`(internal or waitingOn = 'member')`;

/** From then on a customer wonders whether anybody is there. */
const TOO_LONG_MS = 3 * DAY_MS;
/** What is older is not forgotten but past. */
const PAST_MS = 30 * DAY_MS;
const MOST_EXCEPTIONS = 5;

/**
 * Gets the ids first and their details after. `others` are taken out only after the query, so it
 * reads that many more: with 7 others it asks for 12 rows, of which at most 7 drop out, and five
 * remain if there are that many.
 */
export function urgentTickets(look: Look, others: ReadonlySet<string>): ReviewException[] {
  const { visible, whose } = look;
  // Each has an index that begins with whoever waits longest.
  const longest = (which: Sql) =>
    all<{ id: string }>(
      sql`select id from tickets where ${visible} and ${whose} and inboxView = 'needs_reply' and not internal and ${which}
          order by lastMessageAt, rowKey limit ${MOST_EXCEPTIONS + others.size}`,
    ).map(({ id }) => id);
  // Holds for tickets that are not urgent: the last message is between 3 and 30 days old. Urgent
  // ones are taken at any age.
  const late = sql`lastMessageAt between ${fromNow(-PAST_MS)} and ${fromNow(-TOO_LONG_MS)}`;
  // Urgent ones come first, so five of them leave no room for the late ones. The two conditions
  // exclude each other, so no ticket comes twice, and `json_each.key` carries this order through
  // the next query.
  const ids = [...longest(sql`priority = 'urgent'`), ...longest(sql`priority <> 'urgent' and ${late}`)]
    .filter((id) => !others.has(id))
    .slice(0, MOST_EXCEPTIONS);
  // Since when they wait stands in their messages, so that is looked up for these alone.
  const rows = all<{ ticketId: string; isUrgent: number; since: string }>(
    sql`select tickets.id as ticketId, priority = 'urgent' as isUrgent, ${waitingSince} as since
        from json_each(${JSON.stringify(ids)}) cross join tickets on tickets.id = value order by json_each.key`,
  );
  const found = rows.map(({ ticketId, isUrgent, since }) => {
    // Whole days, rounded down: after 47 hours this is 1, and the text without a number is used.
    // The texts with `{days}` therefore start at 2.
    const days = Math.floor((nowInMs() - Date.parse(since)) / DAY_MS);
    return { ticketId, reason: fillPlaceholders(waits(isUrgent === 1, days > 1), { days }) };
  });
  return itemsOf(look, found).map((item) => ({ kind: 'waiting_member', item }));
}

const waits = (isUrgent: boolean, forDays: boolean): string => {
  if (isUrgent) {
    return forDays
      ? wordKey('Urgent: the customer has waited for {days} days')
      : wordKey('Urgent: the customer waits for an answer');
  }
  return forDays
    ? wordKey('The customer has waited for {days} days')
    : wordKey('The customer waits for an answer');
};
