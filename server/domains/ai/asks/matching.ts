/** Which tickets an option means, and which of them its steps would still change. */

import type { Member } from '#server/core/accounts.ts';
import { fromNow, now } from '#server/core/clock.ts';
import { anyOf, get, joinSql, type Sql, sql } from '#server/core/database.ts';
import { daysAfter, startOfDay } from '#server/core/days.ts';
import { timezoneOf, todayOf } from '#server/domains/settings/public/vavado-settings.ts';
import { visibleTickets } from '#server/domains/tickets/public/access.ts';
import { findTickets, hasDraft, isAbout, isWith } from '#server/domains/tickets/public/found-tickets.ts';
import type { AskOption, AskTicketList } from '#shared/records/qimo-asks.ts';
import type { AskMatchRequest, AskStepRequest } from '#shared/rules/qimo-asks.ts';
import { DAY_MS } from '#shared/vocabulary/durations.ts';
import type { AskAction } from '#shared/vocabulary/qimo-asks.ts';
import { ASK_LIMITS } from '#shared/vocabulary/qimo-asks.ts';

/**
 * Without steps it is a plain search, and all tickets that match count.
 */
type Meant = { steps: readonly AskStepRequest[]; match: AskMatchRequest };

/**
 * Says nothing about what the member may see: `conditionFor` and `countFor` add `visibleTickets`,
 * and `listFor` hands the member to `findTickets`.
 */
function matching(member: Member, match: AskMatchRequest, some: boolean): Sql {
  const { organizationId } = member;
  const { view, assignee, mailboxId, categoryId, priority, olderThanDays, newerThanDays, words } = match;
  // Whole calendar days in the organization's time zone, today included: 1 gives today, 7 gives
  // the day six days ago.
  const sinceDay = newerThanDays && daysAfter(todayOf(organizationId), 1 - newerThanDays);
  const since = sinceDay && new Date(startOfDay(sinceDay, timezoneOf(organizationId))).toISOString();
  // The first condition is there in every case, so the joined SQL cannot be empty. `drafts` is no
  // value of `inboxView` but an extra condition on tickets that are not deleted. Unlike
  // `newerThanDays`, `olderThanDays` counts back from this moment and not from the start of a day.
  return joinSql(
    [
      view === 'all' || view === 'drafts' ? sql`inboxView <> 'deleted'` : sql`inboxView = ${view}`,
      ...(view === 'drafts' ? [hasDraft(organizationId)] : []),
      ...(assignee ? [isWith(assignee, member)] : []),
      ...(mailboxId ? [sql`mailboxId = ${mailboxId}`] : []),
      ...(categoryId ? [sql`categoryId = ${categoryId}`] : []),
      ...(priority ? [sql`priority = ${priority}`] : []),
      ...(olderThanDays ? [sql`lastMessageAt < ${fromNow(-olderThanDays * DAY_MS)}`] : []),
      ...(since ? [sql`lastMessageAt >= ${since}`] : []),
      ...(words ? [isAbout(words, some)] : []),
      ...(match.ticketIds.length > 0 ? [sql`tickets.id in ${anyOf(match.ticketIds)}`] : []),
    ],
    ' and ',
  );
}

const isOpen = sql`status in ('needs_reply', 'waiting')`;

/** `isChosen`: the person said which tickets, and not only whose. Otherwise what is over is left alone. */
const WOULD_CHANGE: Record<AskAction, (step: AskStepRequest, isChosen: boolean) => Sql> = {
  done: (_, isChosen) => (isChosen ? sql`status <> 'done'` : isOpen),
  waiting: (_, isChosen) => sql`(status <> 'waiting' and ${isChosen ? sql`true` : isOpen})`,
  // A ticket that already needs a reply still counts if it is marked automatic or is snoozed.
  needs_reply: (_, isChosen) =>
    sql`((status <> 'needs_reply' or automatic or snoozedUntil is not null)
        and ${isChosen ? sql`true` : sql`status <> 'spam'`})`,
  spam: () => sql`status <> 'spam'`,
  // `is not` also compares nulls. With `<>`, a ticket that nobody has would give null and be
  // missed.
  assign: ({ assigneeId }, isChosen) =>
    sql`(assigneeId is not ${assigneeId} and ${isChosen ? sql`true` : isOpen})`,
  unassign: (_, isChosen) => sql`(assigneeId is not null and ${isChosen ? sql`true` : isOpen})`,
  category: ({ categoryId }) => sql`categoryId is not ${categoryId}`,
  priority: ({ priority }, isChosen) =>
    sql`(priority <> ${priority ?? 'normal'} and ${isChosen ? sql`true` : isOpen})`,
  delete: () => sql`true`,
  // No `until` means ending the snooze, which concerns only snoozed tickets. With a time, only
  // open tickets count, even when the person chose them.
  snooze: ({ until }) =>
    until === null
      ? sql`snoozedUntil is not null`
      : sql`(${isOpen} and snoozedUntil is not ${new Date(until).toISOString()})`,
  remind: (_, isChosen) => (isChosen ? sql`true` : isOpen),
  // Only e-mails have somebody who gets the answer.
  reply: (_, isChosen) =>
    sql`(not internal and not liveChat and product is null and customerEmail is not null
        and ${isChosen ? sql`status <> 'spam'` : sql`inboxView = 'needs_reply'`})`,
};

/**
 * Words, assignee, mailbox or category alone do not count as choosing. "Mark waiting" on a word
 * search therefore leaves done tickets alone, while on listed ticket ids it includes them.
 */
const saysWhich = ({ match }: Meant): boolean => match.ticketIds.length > 0 || match.view !== 'all';

/**
 * One step with something left to do is enough: a done ticket in another category still counts for
 * "mark done and file". The outer brackets keep the `or` together when callers put `and` or `not`
 * in front.
 */
function changing(meant: Meant, isChosen = saysWhich(meant)): Sql {
  const { steps } = meant;
  if (steps.length === 0) return sql`true`;
  return sql`(${joinSql(
    steps.map((step) => WOULD_CHANGE[step.action](step, isChosen)),
    ' or ',
  )})`;
}

/** Where no ticket has all of the words, some of them have to do. */
function conditionFor(member: Member, match: AskMatchRequest): { matches: Sql; loose: boolean } {
  const matches = matching(member, match, false);
  const isThere = (condition: Sql) =>
    get(sql`select 1 from tickets where ${visibleTickets(member)} and ${condition} limit 1`) !== undefined;
  // A single word has nothing to loosen. If the looser search finds nothing either, the strict
  // condition is kept and `loose` stays false.
  if (!match.words?.includes(' ') || isThere(matches)) return { matches, loose: false };
  const some = matching(member, match, true);
  return isThere(some) ? { matches: some, loose: true } : { matches, loose: false };
}

/**
 * One reply among the steps puts the whole option under the limit for drafts.
 */
const mostOf = (steps: readonly Pick<AskStepRequest, 'action'>[]): number =>
  steps.some(({ action }) => action === 'reply') ? ASK_LIMITS.drafts : ASK_LIMITS.tickets;

/** `apart`: tickets that another option has already. */
export function listFor(member: Member, meant: Meant, apart: readonly string[] = []): AskTicketList {
  const at = now();
  const { matches, loose } = conditionFor(member, meant.match);
  const most = mostOf(meant.steps);
  const others = apart.length > 0 ? sql`tickets.id not in ${anyOf(apart)}` : sql`true`;
  // One more than the limit is fetched just to learn whether there are more; the slice below drops
  // it again.
  const tickets = findTickets(member, sql`${matches} and ${changing(meant)} and ${others}`, most + 1);
  return { tickets: tickets.slice(0, most), loose, more: tickets.length > most, at };
}

export function countFor(
  member: Member,
  meant: Meant,
): Pick<AskOption, 'count' | 'more' | 'already' | 'leftDone' | 'loose'> {
  const { matches, loose } = conditionFor(member, meant.match);
  // Nobody is asleep who is done.
  const wouldChange = meant.steps.some(({ action }) => action === 'snooze')
    ? sql`true`
    : changing(meant, true);
  // `leftDone` counts done tickets that the steps pass over but would change had the person chosen
  // them. Say "mark waiting" on a word search finds ten: four need a reply, three wait, three are
  // done. Then `left` is 4 and `leftDone` is 3.
  const counts = get<{ found: number; left: number; leftDone: number }>(
    sql`select count(*) as found, count(*) filter (where ${changing(meant)}) as left,
          count(*) filter (where status = 'done' and not ${changing(meant)} and ${wouldChange}) as leftDone
        from tickets where ${visibleTickets(member)} and ${matches}`,
  );
  const { found, left, leftDone } = counts ?? { found: 0, left: 0, leftDone: 0 };
  // `already` is everything found that the steps leave as it is, so it includes `leftDone`: in
  // that example 10 - 4 = 6.
  return {
    count: Math.min(left, ASK_LIMITS.tickets),
    more: left > ASK_LIMITS.tickets,
    already: found - left,
    leftDone,
    loose,
  };
}
