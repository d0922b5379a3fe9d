/**
 * A week of an inbox in counts. One check-in is read by several people, so it tells only of tickets that the whole team sees:
 * managers would read there what came to a colleague's own mailbox.
 */

import { fromNow } from '#server/core/clock.ts';
import { all, get, type Sql, sql } from '#server/core/database.ts';
import { isSeenByAll } from '#server/domains/mail/public/access.ts';
import { countingDays } from '#server/domains/settings/public/vavado-settings.ts';
import type { CheckinEngineInput } from '#shared/rules/qimo-reviews.ts';
import { DAY_MS } from '#shared/vocabulary/durations.ts';

const WEEK_MS = 7 * DAY_MS;
/** What is older is past. */
const PAST_MS = 60 * DAY_MS;
/**
 * With PAST_MS this makes a window: a last message 10 days old can count as gone quiet, one 3 days
 * old is too recent, and one 61 days old is left out.
 */
const QUIET_AFTER_MS = 7 * DAY_MS;

export function weekRecord(organizationId: string, language: string): CheckinEngineInput {
  // Goes into every ticket count and list below, so a ticket from a colleague's own mailbox or a
  // deleted one enters none of them.
  const ours = sql`tickets.organizationId = ${organizationId} and ${isSeenByAll} and deletedAt is null`;
  // Takes offsets from now in milliseconds, negative for the past. The weeks are therefore the
  // last seven days and the seven before, not calendar weeks.
  const between = (from: number, to: number) => {
    const [first, last] = [fromNow(from), fromNow(to)];
    // `answered` counts e-mails, so two to one ticket are 2, and automatic replies are left out.
    // `done` counts tickets: one finished twice in the span counts once, and one that has been
    // reopened since does not count, as it must still stand in the done view.
    return {
      // No ticket is younger than its last e-mail, by which the index finds them.
      arrived: count(
        sql`tickets where ${ours} and inboxView in ('needs_reply', 'waiting', 'snoozed', 'done')
            and lastMessageAt >= ${first} and createdAt between ${first} and ${last} and customerEmail is not null
            and not automatic`,
      ),
      answered: count(
        sql`ticketMessages join tickets on tickets.id = ticketId
            where ticketMessages.organizationId = ${organizationId} and kind = 'out' and via = 'email' and autoReply = 0
              and at between ${first} and ${last} and ${ours}`,
      ),
      done: count(
        sql`(select distinct ticketId from ticketEvents
              where organizationId = ${organizationId} and kind = 'status' and at between ${first} and ${last}
                and detail ->> 'to' = 'done') as ended
            cross join tickets on tickets.id = ticketId where ${ours} and inboxView = 'done'`,
      ),
    };
  };
  const inView = (which: Sql) => count(sql`tickets where ${ours} and ${which}`);
  const daysSince = countingDays(organizationId);
  // Lists the tickets whose last message is oldest, so the limit cuts off the most recent. The
  // ticket's id serves as `ref`, by which finishCheckin finds it again. Cutting a text can split a
  // character made of two halves, such as an emoji, and toWellFormed replaces the broken half so
  // that the text stays valid.
  const standingStill = (which: Sql, most: number) =>
    all<{ ref: string; subject: string; customer: string | null; at: string }>(
      sql`select id as ref, subject, customerName as customer, lastMessageAt as at from tickets
          where ${ours} and ${which} and not internal and lastMessageAt > ${fromNow(-PAST_MS)}
          order by lastMessageAt limit ${most}`,
    ).map(({ at, subject, customer, ref }) => ({
      ref,
      subject: subject.slice(0, 300).toWellFormed(),
      customer: customer?.slice(0, 200).toWellFormed() ?? null,
      days: daysSince(at),
    }));
  const business = get<{ name: string }>(sql`select name from organizations where id = ${organizationId}`);
  return {
    version: 1,
    business: (business?.name ?? '').slice(0, 160).toWellFormed(),
    language,
    week: between(-WEEK_MS, 0),
    weekBefore: between(-2 * WEEK_MS, -WEEK_MS),
    now: {
      needReply: inView(sql`inboxView = 'needs_reply'`),
      withNobody: inView(sql`inboxView = 'needs_reply' and assigneeId is null`),
      waiting: inView(sql`inboxView = 'waiting'`),
    },
    waitingLongest: standingStill(sql`inboxView = 'needs_reply'`, 8),
    goneQuiet: standingStill(
      sql`inboxView = 'waiting' and waitingOn is not 'member' and lastMessageAt < ${fromNow(-QUIET_AFTER_MS)}`,
      6,
    ),
  };
}

/**
 * `rows` is all that follows "from": a table with its conditions, a join or a subquery.
 */
const count = (rows: Sql): number => get<{ n: number }>(sql`select count(*) as n from ${rows}`)?.n ?? 0;
