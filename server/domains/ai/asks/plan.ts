/**
 * What the AI engine makes of a person's words: readings of them, each with the tickets that it means and what is to happen to
 * them. It knows subjects and senders, never the e-mails themselves.
 */

import type { Member } from '#server/core/accounts.ts';
import { nowInMs } from '#server/core/clock.ts';
import { all, anyOf, type Sql, sql } from '#server/core/database.ts';
import { clockTimeAt, weekdayOf } from '#server/core/days.ts';
import { hiddenMailboxes } from '#server/domains/mail/public/access.ts';
import { hasEngine } from '#server/domains/qimo/public/engine.ts';
import { emptied, engineTask } from '#server/domains/qimo/public/engine-task.ts';
import { visibleTickets } from '#server/domains/tickets/public/access.ts';
import { answerAskByRules } from '#server/outside/ai-engine/asks/by-rules.ts';
import { askPlanRule, type NewAsk } from '#shared/rules/qimo-asks.ts';
import { DAY_MS } from '#shared/vocabulary/durations.ts';
import { type AskRecord, askRecord } from '../public/ask-record.ts';

/**
 * Defines the engine task that turns an instruction into a plan of options, and builds the record
 * that this task reads. `askRecordFor` gathers the people, categories, mailboxes and tickets that
 * the member may know of, so that the engine can answer with their ids. Tickets come in two lists:
 * `previous`, which the talk is already about, and `tickets`, other recent ones that are sent only
 * where there is an engine. `askTask` names the shape of that record as its input, and a
 * rule-based answer as its sample.
 */
export const askTask = engineTask({
  name: 'ask',
  version: 2,
  instructions: `You turn what somebody says about their team's tickets into changes that they can look at and confirm.
Answer {"kind", "say", "options": [{"label", "steps", "match"}]}, with texts in the language of "instruction".
"kind": "do" when one reading is clear, with that reading first; "choose" when several are possible, with a question in "say";
"answer" for a question, with the tickets that it is about as an option without steps ("{count}" in "say" becomes their number);
"sort" to tidy many tickets, with up to six groups that each have steps; "help" when it is about something else.
A step: {"action": "done" | "waiting" | "needs_reply" | "spam" | "assign" | "unassign" | "category" | "priority" | "delete" |
"snooze" | "remind" | "reply", "assigneeId", "categoryId", "priority", "until": local time such as 2027-01-04T09:00,
"words": what replies should say}, null where it does not apply; at most three. Delete only where that is said in so many words.
A match: {"words": words of subject or sender that all tickets have, "view": "needs_reply" | "waiting" | "done" | "automatic" |
"spam" | "snoozed" | "drafts" | "all", "assignee": "me" | "none" | a person's id, "mailboxId", "categoryId", "priority",
"olderThanDays", "newerThanDays", "ticketIds": at most 50, when only reading the subjects tells which, "previous": true for "them"
and "these"}. With "picked", whatever is said is about "previous". Never leave out a condition that was said: without it, tickets change that nobody meant.`,
  input: askRecord,
  reply: askPlanRule,
  // Where one cannot be used, the others keep their places: the first is the one that was meant.
  complete: (answer) => {
    // `from` is the option's index in the engine's own answer. If the second of three options is
    // dropped later, the remaining ones still carry 0 and 2, which shows whether the first reading
    // survived.
    const { options, ...plan } = answer as { options?: unknown };
    const numbered = (option: unknown, from: number) =>
      typeof option === 'object' ? { ...option, from } : option;
    // Anything but an array goes on unchanged, as does an option that is no object, so this step
    // hides no malformed answer.
    return { ...plan, options: Array.isArray(options) ? options.map(numbered) : options };
  },
  // Subjects and sender names are what people outside the team wrote, so those two fields are
  // emptied in both ticket lists. The rest of the record, such as the instruction and the ids,
  // stays as it is.
  withoutStrangers: ({ previous, tickets, ...record }) => ({
    ...record,
    previous: emptied(previous, 'subject', 'from'),
    tickets: emptied(tickets, 'subject', 'from'),
  }),
  sample: answerAskByRules,
});

/**
 * Where the talk is about more tickets than this, the ones with the newest messages are kept. The
 * others do not move into `tickets` either, since that list leaves out every id in `previous`.
 */
const MOST_PREVIOUS = 200;
const MOST_TICKETS = 150;

/** `previous`: the tickets that the talk is about. */
export function askRecordFor(
  member: Member,
  ask: NewAsk,
  previous: readonly string[],
  zone: string,
): AskRecord {
  const { organizationId, membershipId } = member;
  const people = all<{ id: string; name: string; nickname: string | null }>(
    sql`select members.id, displayName as name, members.nickname from members join users on users.id = userId
        where organizationId = ${organizationId} and not guest order by displayName`,
  );
  const categories = all<{ id: string; name: string }>(
    sql`select id, name from categories where organizationId = ${organizationId} order by name`,
  );
  // Mailboxes that are hidden from this member are left out, so their names do not reach the
  // engine through somebody who cannot see them.
  const mailboxes = all<{ id: string; name: string }>(
    sql`select id, name from mailboxes where organizationId = ${organizationId} and removedAt is null
          and id not in ${anyOf(hiddenMailboxes(member))} order by name`,
  );
  // Read once and used for both fields, so that the weekday always belongs to the clock time, even
  // around midnight. Both are in the person's zone, since "until Monday" is meant there.
  const clock = clockTimeAt(nowInMs(), zone);
  return {
    instruction: ask.instruction,
    earlier: ask.history,
    clock,
    weekday: weekdayOf(clock),
    people,
    me: { id: membershipId },
    categories,
    mailboxes,
    view: ask.view,
    picked: ask.picked,
    previous: ticketsFor(member, sql`id in ${anyOf(previous)}`, MOST_PREVIOUS),
    // Rules find tickets by conditions alone.
    tickets: hasEngine()
      ? ticketsFor(
          member,
          sql`inboxView in ('needs_reply', 'waiting', 'automatic') and id not in ${anyOf(previous)}`,
          MOST_TICKETS,
        )
      : [],
  };
}

/**
 * What the query gives: the moment of the last message in place of the `days` that the record has.
 */
type Row = Omit<AskRecord['tickets'][number], 'days'> & { lastMessageAt: string };

/**
 * The condition only narrows what `visibleTickets` allows, so no caller can widen the selection
 * past what the member sees. When there are more than `most`, those with the oldest last messages
 * fall away.
 */
function ticketsFor(member: Member, condition: Sql, most: number): AskRecord['tickets'] {
  const rows = all<Row>(
    sql`select id, number, subject, coalesce(customerName, customerEmail, '') as "from", inboxView as view, priority,
          assigneeId, categoryId, lastMessageAt
        from tickets where ${visibleTickets(member)} and ${condition} order by lastMessageAt desc limit ${most}`,
  );
  // Whole days that have passed: 47 hours give 1. A last message that lies slightly in the future
  // gives 0 and not -1.
  return rows.map(({ lastMessageAt, ...row }) => ({
    ...row,
    days: Math.max(0, Math.floor((nowInMs() - Date.parse(lastMessageAt)) / DAY_MS)),
  }));
}
