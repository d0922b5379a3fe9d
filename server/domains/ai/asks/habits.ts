/**
 * What people on the team do again and again with somebody's e-mails, offered as a sorting rule. Halvo Qimo looks once a day,
 * when somebody who could say yes is there.
 */

import { randomUUID } from 'node:crypto';
import { fromNow, now } from '#server/core/clock.ts';
import { all, get, run, sql, update, write } from '#server/core/database.ts';
import { emit } from '#server/core/live-events.ts';
import { notify } from '#server/core/notify.ts';
import { ofOrganization, recordOf } from '#server/core/records.ts';
import { isSeenByAll } from '#server/domains/mail/public/access.ts';
import { everyoneWho, namedMembers } from '#server/domains/people/public/members.ts';
import { addSortingRule, sortingRulesOf } from '#server/domains/settings/public/sorting-rules.ts';
import type { HabitAnswered, HabitOffer } from '#shared/records/qimo-asks.ts';
import type { RuleActions, RuleCondition } from '#shared/rules/sorting-rules.ts';
import { DAY_MS } from '#shared/vocabulary/durations.ts';
import type { OfferAnswer } from '#shared/vocabulary/qimo-asks.ts';
import { RULE_LIMITS } from '#shared/vocabulary/sorting-rules.ts';

/**
 * Each entry is one schema step, and the second alters the table that the first creates. The
 * unique key over organization, sender and actions lets a later look refresh a known habit instead
 * of adding a second one. Since `actions` is compared as JSON text, the same rule with its keys in
 * another order would count as a different habit.
 */
export const habitTables = {
  'habits that could be rules': `
  create table habits (
    id text primary key,
    organizationId text not null references organizations on delete cascade,
    sender text not null,
    actions text not null,                    -- of the rule, as JSON
    text text not null,
    state text not null default 'offered',    -- accepted, not_now, never
    seenAt text not null,                     -- when people were last seen doing it
    answeredAt text,
    unique (organizationId, sender, actions)
  ) strict;
  create table habitLooks (
    organizationId text primary key references organizations on delete cascade,
    at text not null
  ) strict, without rowid;`,
  'habits that people were told of': `alter table habits add column toldAt text;`,
};

/**
 * `actions` stays JSON text here and is parsed when a yes turns it into a rule.
 */
type Row = HabitOffer & { sender: string; actions: string; state: string };

export const ownHabit = recordOf<Row>(sql`habits`, ofOrganization, 'This offer is not here any more.');

/**
 * The offer texts below say "60 days" in words, so a change here has to be made there too.
 */
const LATELY_MS = 60 * DAY_MS;
/**
 * Counted from `answeredAt`: an offer put off 31 days ago can come back, one put off 29 days ago
 * cannot.
 */
const ASKED_AGAIN_MS = 30 * DAY_MS;
/** Fewer are no habit. */
const LEAST_CASES = 5;
/**
 * Offers beyond these stay in the table and move up once earlier ones are answered.
 */
const MOST_OFFERS = 5;
/** Each takes a few look-ups, and everybody waits for them. */
const MOST_SENDERS = 200;

/**
 * Reading may write: when the last look is over a day old, or there was none, a new one runs
 * first. A habit that still holds gets a new `seenAt` at each look, so one that has stopped drops
 * out after two days without being deleted. Accepted and `never` rows match neither state
 * condition and stay hidden.
 */
export function habitsOf(organizationId: string): HabitOffer[] {
  const isFresh = get(
    sql`select 1 from habitLooks where organizationId = ${organizationId} and at > ${fromNow(-DAY_MS)}`,
  );
  if (!isFresh) write(() => lookForHabits(organizationId));
  return all<HabitOffer>(
    sql`select id, text from habits where organizationId = ${organizationId} and seenAt > ${fromNow(-2 * DAY_MS)}
          and (state = 'offered' or (state = 'not_now' and answeredAt < ${fromNow(-ASKED_AGAIN_MS)}))
        order by seenAt desc, id limit ${MOST_OFFERS}`,
  );
}

/** Part of a write, once a week: who can say yes hears of what was noticed since. */
export function tellOfHabits(organizationId: string): void {
  // Looks even if today's look has been done, and stamps `habitLooks`, so `habitsOf` does not look
  // again for a day.
  lookForHabits(organizationId);
  // Only rows without `toldAt` are stamped, and later looks leave that column alone, so the same
  // offer does not lead to a second notification.
  const isNew = run(sql`update habits set toldAt = ${now()}
      where organizationId = ${organizationId} and state = 'offered' and toldAt is null`);
  if (isNew) notify({ organizationId, to: { suggestion: everyoneWho('varno.manage', organizationId) } });
}

/**
 * One row per sender. `isDone` is 1 only if all the tickets are done, as SQLite gives comparisons
 * as 0 or 1. An id is null when the tickets differ or some have none.
 */
type Seen = {
  sender: string;
  cases: number;
  isDone: number;
  categoryId: string | null;
  assigneeId: string | null;
};

/**
 * Part of a write. Only what people did counts, only where all of a sender's tickets went the same way, and never what lies in
 * a mailbox that is not everybody's.
 */
function lookForHabits(organizationId: string): void {
  const at = now();
  run(sql`insert into habitLooks (organizationId, at) values (${organizationId}, ${at})
      on conflict do update set at = excluded.at`);
  // Shared by the grouping below and by `peopleDid`, so that "each email" in an offer is checked
  // against the same tickets that were counted, with the same time bound.
  const lately = sql`organizationId = ${organizationId} and createdAt > ${fromNow(-LATELY_MS)} and deletedAt is null
      and customerEmail is not null and not liveChat and ${isSeenByAll}`;
  // `count(column)` skips nulls, so comparing it with `count(*)` demands a value on every ticket,
  // and equal min and max demand the same value. With six tickets, five in one category and one in
  // none, 5 is not 6 and `categoryId` becomes null.
  const senders = all<Seen>(
    sql`select customerEmail as sender, count(*) as cases, min(status = 'done') as isDone,
          iif(count(categoryId) = count(*) and min(categoryId) = max(categoryId), min(categoryId), null) as categoryId,
          iif(count(assigneeId) = count(*) and min(assigneeId) = max(assigneeId), min(assigneeId), null) as assigneeId
        from tickets where ${lately} group by customerEmail
        having cases >= ${LEAST_CASES} and (isDone or categoryId is not null or assigneeId is not null)
        order by cases desc limit ${MOST_SENDERS}`,
  );
  const rules = sortingRulesOf(organizationId);
  for (const { sender, cases, isDone, categoryId, assigneeId } of senders) {
    // A sender is passed over as soon as some condition of an existing rule has a value that ends
    // the address, be it the whole address or just its domain.
    if (rules.some(({ conditions }) => conditions.some(({ value }) => sender.endsWith(value)))) continue;
    /** On every ticket, somebody did it, and `but` is not so. */
    const peopleDid = (kind: string, but = sql`false`) =>
      !get(
        sql`select 1 from tickets where customerEmail = ${sender} and ${lately} and (${but} or not exists
              (select 1 from ticketEvents where ticketId = tickets.id and kind = ${kind} and actorId is not null)) limit 1`,
      );
    // On conflict only the text and `seenAt` change. State, `answeredAt` and `toldAt` survive, so
    // a refused habit stays refused however often it is seen again.
    const note = (actions: RuleActions, text: string) => {
      run(sql`insert into habits (id, organizationId, sender, actions, text, seenAt)
          values (${randomUUID()}, ${organizationId}, ${sender}, ${JSON.stringify(actions)}, ${text}, ${at})
          on conflict do update set text = excluded.text, seenAt = excluded.seenAt`);
    };
    // Refers to `tickets.id` of the query around it, so it works only inside a select from
    // `tickets`.
    const wasAnswered = sql`exists (select 1 from ticketMessages
        where ticketId = tickets.id and kind = 'out' and authorId is not null)`;
    // The status alone does not show who set it, hence the look at the events. One ticket with an
    // answer written by a person is enough to drop this offer.
    if (isDone && peopleDid('status', wasAnswered)) {
      note(
        { status: 'done' },
        `In the last 60 days, your team marked each email from ${sender} done without an answer (${cases} of ${cases} emails). Should that happen by itself from now on?`,
      );
    }
    // A category that no longer exists gives no row, and so no offer.
    const category =
      categoryId && get<{ name: string }>(sql`select name from categories where id = ${categoryId}`);
    if (category && peopleDid('category')) {
      note(
        { categoryId },
        `In the last 60 days, your team filed each email from ${sender} under ${category.name} (${cases} of ${cases} emails). Should that happen by itself from now on?`,
      );
    }
    // Without a common assignee the list is empty, `person` is undefined and nothing is offered.
    const [person] = namedMembers(organizationId, assigneeId ? [assigneeId] : []);
    if (person && peopleDid('assigned')) {
      note(
        { assigneeMembershipId: assigneeId },
        `In the last 60 days, your team gave each email from ${sender} to ${person.name} (${cases} of ${cases} emails). Should that happen by itself from now on?`,
      );
    }
  }
}

/** The offer of the same rule, where there is one. */
export function offeredHabit(
  organizationId: string,
  condition: RuleCondition,
  actions: RuleActions,
): HabitOffer | null {
  // Both comparisons are between JSON texts. The condition matches only with the keys `field`,
  // `op`, `value` in this order, and the actions only as `note` wrote them.
  const same = get<HabitOffer>(
    sql`select id, text from habits where organizationId = ${organizationId} and state = 'offered'
          and ${JSON.stringify(condition)} = json_object('field', 'from', 'op', 'is', 'value', sender)
          and actions = ${JSON.stringify(actions)}`,
  );
  return same ?? null;
}

/** An answer that comes again changes nothing. */
export function answerHabit(organizationId: string, habit: Row, answer: OfferAnswer): HabitAnswered {
  const state = answer === 'yes' ? 'accepted' : answer;
  // Check, answer and new rule share one write, so a second yes finds the state `accepted` and
  // returns before adding the rule twice. A later refusal also gets `accepted` back and leaves the
  // rule in place.
  return write(() => {
    // Two of those in charge may say yes at once.
    if (get(sql`select 1 from habits where id = ${habit.id} and state = 'accepted'`))
      return { state: 'accepted' };
    update('habits', { state, answeredAt: now() }, sql`id = ${habit.id}`);
    if (answer !== 'yes') return { state };
    // The condition has the same shape that `offeredHabit` compares with; the two have to change
    // together.
    addSortingRule(
      organizationId,
      {
        name: `From ${habit.sender}`.slice(0, RULE_LIMITS.name),
        conditions: [{ field: 'from', op: 'is', value: habit.sender }],
        actions: JSON.parse(habit.actions) as RuleActions,
        keepChecking: false,
        runsOn: 'new_ticket',
      },
      'halvo_qimo_habit',
    );
    // Reached only after a yes, since a refusal leaves the sorting rules as they were.
    emit({ organizationId }, { type: 'settings' });
    return { state };
  });
}
