/**
 * What people on the team do again and again with somebody's e-mails, offered as a sorting rule. Halvo Qimo looks once a day,
 * when somebody who could say yes is there.
 */
import { randomUUID } from 'node:crypto';
import { fromNow, now } from '#server/core/clock.ts';
import { all, get, run, sql, update, write } from '#server/core/database.ts';
import { emit } from '#server/core/live-events.ts';
import { ofOrganization, recordOf } from '#server/core/records.ts';
import { namedMembers } from '#server/domains/people/public/members.ts';
import { addSortingRule, sortingRulesOf } from '#server/domains/settings/public/sorting-rules.ts';
import type { HabitAnswered, HabitOffer } from '#shared/records/qimo-asks.ts';
import type { RuleActions, RuleCondition } from '#shared/rules/sorting-rules.ts';
import type { OfferAnswer } from '#shared/vocabulary/qimo-asks.ts';
import { RULE_LIMITS } from '#shared/vocabulary/sorting-rules.ts';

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
};

type Row = HabitOffer & { sender: string; actions: string; state: string };

export const ownHabit = recordOf<Row>(sql`habits`, ofOrganization, 'This offer is not here any more.');

const A_DAY_MS = 86_400_000;
const LATELY_MS = 60 * A_DAY_MS;
const ASKED_AGAIN_MS = 30 * A_DAY_MS;
/** Fewer are no habit. */
const LEAST_CASES = 5;
const MOST_OFFERS = 5;

export function habitsOf(organizationId: string): HabitOffer[] {
  const isFresh = get(
    sql`select 1 from habitLooks where organizationId = ${organizationId} and at > ${fromNow(-A_DAY_MS)}`,
  );
  if (!isFresh) write(() => lookForHabits(organizationId));
  return all<HabitOffer>(
    sql`select id, text from habits where organizationId = ${organizationId} and seenAt > ${fromNow(-2 * A_DAY_MS)}
          and (state = 'offered' or (state = 'not_now' and answeredAt < ${fromNow(-ASKED_AGAIN_MS)}))
        order by seenAt desc, id limit ${MOST_OFFERS}`,
  );
}

type Seen = { sender: string; cases: number; value: string | null };

/**
 * Part of a write. Only what people did counts, only where all of a sender's tickets went the same way, and never what lies in
 * a mailbox that is not everybody's.
 */
function lookForHabits(organizationId: string): void {
  const at = now();
  run(sql`insert into habitLooks (organizationId, at) values (${organizationId}, ${at})
      on conflict do update set at = excluded.at`);
  const lately = sql`organizationId = ${organizationId} and createdAt > ${fromNow(-LATELY_MS)} and deletedAt is null
      and customerEmail is not null and not liveChat
      and not exists (select 1 from mailboxes where mailboxes.id = mailboxId and access = 'chosen')`;
  const byPeople = (kind: string) =>
    sql`exists (select 1 from ticketEvents where ticketId = tickets.id and kind = ${kind} and actorId is not null)`;
  const put = all<Seen>(
    sql`select customerEmail as sender, count(*) as cases, null as value from tickets where ${lately}
        group by customerEmail having cases >= ${LEAST_CASES} and min(status = 'done' and ${byPeople('status')}
          and not exists (select 1 from ticketMessages where ticketId = tickets.id and kind = 'out' and authorId is not null))`,
  );
  const filed = all<Seen>(
    sql`select customerEmail as sender, count(*) as cases, min(categoryId) as value
        from tickets where ${lately}
        group by customerEmail having cases >= ${LEAST_CASES} and count(categoryId) = cases
          and min(categoryId) = max(categoryId) and min(${byPeople('category')})`,
  );
  const given = all<Seen>(
    sql`select customerEmail as sender, count(*) as cases, min(assigneeId) as value
        from tickets where ${lately}
        group by customerEmail having cases >= ${LEAST_CASES} and count(assigneeId) = cases
          and min(assigneeId) = max(assigneeId) and min(${byPeople('assigned')})`,
  );
  const rules = sortingRulesOf(organizationId);
  const note = ({ sender, cases }: Seen, actions: RuleActions, what: string) => {
    const isRule = rules.some(({ conditions }) => conditions.some(({ value }) => sender.endsWith(value)));
    if (isRule) return;
    const text = `In the last 60 days, your team ${what} (${cases} of ${cases} emails). Should that happen by itself from now on?`;
    run(sql`insert into habits (id, organizationId, sender, actions, text, seenAt)
        values (${randomUUID()}, ${organizationId}, ${sender}, ${JSON.stringify(actions)}, ${text}, ${at})
        on conflict do update set text = excluded.text, seenAt = excluded.seenAt`);
  };
  for (const seen of put) {
    note(seen, { status: 'done' }, `marked each email from ${seen.sender} done without an answer`);
  }
  for (const seen of filed) {
    const category = get<{ name: string }>(sql`select name from categories where id = ${seen.value}`);
    note(seen, { categoryId: seen.value }, `filed each email from ${seen.sender} under ${category?.name}`);
  }
  for (const seen of given) {
    const [person] = namedMembers(organizationId, [seen.value ?? '']);
    if (!person) continue;
    const what = `gave each email from ${seen.sender} to ${person.name}`;
    note(seen, { assigneeMembershipId: seen.value }, what);
  }
}

const conditionOf = (sender: string): RuleCondition => ({ field: 'from', op: 'is', value: sender });

/** The offer of the same rule, where there is one. */
export function offeredHabit(
  organizationId: string,
  condition: RuleCondition,
  actions: RuleActions,
): HabitOffer | null {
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
  return write(() => {
    if (habit.state === 'accepted') return { state: 'accepted' };
    update('habits', { state, answeredAt: now() }, sql`id = ${habit.id}`);
    if (answer !== 'yes') return { state };
    const rule = {
      name: `From ${habit.sender}`.slice(0, RULE_LIMITS.name),
      conditions: [conditionOf(habit.sender)],
      actions: JSON.parse(habit.actions) as RuleActions,
      keepChecking: false,
      runsOn: 'new_ticket',
    } as const;
    addSortingRule(organizationId, { ...rule, conditions: [...rule.conditions] }, 'halvo_qimo_habit');
    emit({ organizationId }, { type: 'settings' });
    return { state };
  });
}
