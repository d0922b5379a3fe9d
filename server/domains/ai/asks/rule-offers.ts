/**
 * Whether a sorting rule could do from now on what somebody just did. It is offered only where all such mail went the same way
 * lately: a rule for gmail.com would put away whoever writes from there.
 */

import type { Member } from '#server/core/accounts.ts';
import { fromNow } from '#server/core/clock.ts';
import { all, anyOf, get, joinSql, type Sql, sql } from '#server/core/database.ts';
import { isSharedDomain } from '#server/domains/mail/public/shared-domains.ts';
import { sortingRulesOf } from '#server/domains/settings/public/sorting-rules.ts';
import { timezoneOf } from '#server/domains/settings/public/vavado-settings.ts';
import { visibleTickets } from '#server/domains/tickets/public/access.ts';
import { findTickets, isAbout } from '#server/domains/tickets/public/found-tickets.ts';
import type { RuleOffer } from '#shared/records/qimo-asks.ts';
import type { AskSorting, AskStepRequest } from '#shared/rules/qimo-asks.ts';
import type { RuleActions, RuleCondition } from '#shared/rules/sorting-rules.ts';
import { shorten } from '#shared/texts/shorten.ts';
import { DAY_MS } from '#shared/vocabulary/durations.ts';
import { RULE_LIMITS } from '#shared/vocabulary/sorting-rules.ts';
import { labelWithin, wordKey } from '#shared/words.ts';
import { offeredHabit } from './habits.ts';
import { stepsText, tellerFor } from './in-words.ts';

/**
 * Works out whether the steps that somebody just took on some tickets could become a sorting rule,
 * and describes that rule in words with the tickets it would have caught. The steps become rule
 * actions, and the tickets yield candidate conditions from broad to narrow. The first condition
 * whose recent tickets all ended as the steps say is offered. The steps have to be carried out
 * before this is asked, since the tickets themselves are part of that check and would otherwise
 * speak against the rule.
 */
const LATELY_MS = 90 * DAY_MS;
export const MOST_MATCHES = 50;

/**
 * An offer needs at least two visible tickets, steps that a rule can do and a condition that
 * passes `wentOneWay`. Without one of these, the answer is `nothing`, which still tells whether
 * the member could save rules.
 */
export async function ruleOfferFor(member: Member, { ids, steps, words }: AskSorting): Promise<RuleOffer> {
  const canSave = member.permissions.includes('varno.manage');
  const nothing = { rule: null, exists: false, habit: null, said: '', matches: [], more: false, canSave };
  const tickets = all<{ sender: string | null; subject: string }>(
    sql`select customerEmail as sender, subject from tickets
        where id in ${anyOf(ids)} and ${visibleTickets(member)}`,
  );
  const actions = actionsOf(steps);
  if (!actions || tickets.length < 2) return nothing;
  // `find` stops at the first condition that holds, so a whole domain wins over a single sender,
  // and a sender over words in the subject.
  const condition = conditionsFor(tickets, words).find((one) => wentOneWay(member, one, steps));
  if (!condition) return nothing;
  // One more than is shown is asked for, only to learn whether there are more: 51 found means 50
  // matches and `more` true.
  const caught = findTickets(member, sql`${catches(condition)} and ${isLately()}`, MOST_MATCHES + 1);
  const teller = await tellerFor(member, timezoneOf(member.organizationId));
  const named = steps.map((step) => ({ ...step, target: targetOf(member, step) }));
  const done = labelWithin(stepsText(teller, named, wordKey('them'), wordKey('them')), teller.language);
  // The "@" belongs to the condition, where `catches` compares it. In the name and the sentence
  // the domain stands without it.
  const value = condition.value.replace(/^@/, '');
  return {
    rule: {
      name: shorten(`${value}: ${done}`, RULE_LIMITS.name),
      conditions: [condition],
      actions,
    },
    exists: hasRule(member.organizationId, condition, actions),
    habit: canSave ? offeredHabit(member.organizationId, condition, actions) : null,
    said:
      condition.field === 'subject'
        ? teller.say(wordKey('New tickets with “{words}”: {steps}.'), { words: value, steps: done })
        : teller.say(wordKey('New tickets from {sender}: {steps}.'), { sender: value, steps: done }),
    matches: caught.slice(0, MOST_MATCHES).map(({ id, number, subject, customer, product, liveChat }) => ({
      id,
      number,
      subject,
      customer,
      product,
      liveChat,
    })),
    more: caught.length > MOST_MATCHES,
    canSave,
  };
}

/** Null for what a rule cannot do. */
function actionsOf(steps: readonly AskStepRequest[]): RuleActions | null {
  // A single step outside these five gives null for all of them, so no rule is offered that does
  // only part of what was done. `done` and `spam` share one field, and the later one stays.
  const actions: RuleActions = {};
  for (const { action, assigneeId, categoryId, priority } of steps) {
    if (action === 'done' || action === 'spam') actions.status = action;
    else if (action === 'assign') actions.assigneeMembershipId = assigneeId;
    else if (action === 'category') actions.categoryId = categoryId;
    else if (action === 'priority') actions.priority = priority;
    else return null;
  }
  return actions;
}

/** What all of them have in common, the narrowest last. */
function conditionsFor(
  tickets: readonly { sender: string | null; subject: string }[],
  words: string | null,
): RuleCondition[] {
  // A missing sender counts as an empty string. If some tickets have a sender and others have
  // none, the set has two entries and no sender condition arises; if none has one, the single
  // empty entry is refused below.
  const senders = new Set(tickets.map(({ sender }) => sender?.toLowerCase() ?? ''));
  const domains = new Set([...senders].map((sender) => sender.slice(sender.lastIndexOf('@') + 1)));
  const [[sender = ''], [domain = '']] = [[...senders], [...domains]];
  const conditions: RuleCondition[] = [];
  // Two senders at one company's domain give only the domain condition, while one sender there
  // gives both. At a shared domain only the sender condition can arise.
  if (domains.size === 1 && domain && !isSharedDomain(domain)) {
    conditions.push({ field: 'from', op: 'ends_with', value: `@${domain}` });
  }
  if (senders.size === 1 && sender) conditions.push({ field: 'from', op: 'is', value: sender });
  const said = words?.toLowerCase() ?? '';
  // Words of three letters or fewer would be found in too many subjects. Longer ones count only if
  // every ticket has them in its subject, in any case.
  if (said.length > 3 && tickets.every(({ subject }) => subject.toLowerCase().includes(said))) {
    conditions.push({ field: 'subject', op: 'contains', value: words ?? '' });
  }
  return conditions;
}

export const isLately = () => sql`lastMessageAt > ${fromNow(-LATELY_MS)}`;

/** A condition on the table `tickets`: what such a rule would have caught. Domains begin with their "@". */
export function catches({ field, op, value }: RuleCondition): Sql {
  // The index finds where the text stands; the rest sees to it that it stands in the right place.
  if (field === 'subject') return sql`(${isAbout(value)} and instr(lower(subject), lower(${value})) > 0)`;
  if (op === 'is') return sql`customerEmail = ${value}`;
  // Compares all that follows from the "@" on, so a subdomain or a longer name with the same
  // ending does not match.
  return sql`(customerEmail is not null and substr(customerEmail, instr(customerEmail, '@')) = ${value})`;
}

/**
 * For each action, the state in which a ticket counts as having gone that way. These conditions
 * are negated in `wentOneWay`, so they have to come out true or false: SQL drops a row whose
 * condition is null.
 */
const ENDED_SO: Record<string, (step: AskStepRequest) => Sql> = {
  // Whoever got an answer wanted one.
  done: () => sql`(status = 'done' and not exists (select 1 from ticketMessages
      where ticketId = tickets.id and kind = 'out' and authorId is not null))`,
  spam: () => sql`status = 'spam'`,
  // `is` also compares with null. With `=`, a ticket without an assignee would give null and would
  // not be found as an exception.
  assign: ({ assigneeId }) => sql`assigneeId is ${assigneeId}`,
  category: ({ categoryId }) => sql`categoryId is ${categoryId}`,
  priority: ({ priority }) => sql`priority = ${priority}`,
};

function wentOneWay(member: Member, condition: RuleCondition, steps: readonly AskStepRequest[]): boolean {
  const so = joinSql(
    steps.map((step) => ENDED_SO[step.action]?.(step) ?? sql`false`),
    ' and ',
  );
  // Also what the person does not see, since the rule would catch it.
  const other = get(
    sql`select 1 from tickets where organizationId = ${member.organizationId} and deletedAt is null
          and ${isLately()} and ${catches(condition)} and not (${so}) limit 1`,
  );
  return other === undefined;
}

/**
 * The conditions are compared as JSON, so their keys must come in the same order, which is
 * `field`, `op`, `value` in `conditionsFor`. A rule that does more than the offered actions still
 * counts as existing; one with a second condition does not, since it catches less.
 */
export const hasRule = (organizationId: string, condition: RuleCondition, actions: RuleActions): boolean =>
  sortingRulesOf(organizationId).some(
    (rule) =>
      rule.enabled &&
      rule.conditions.length === 1 &&
      JSON.stringify(rule.conditions[0]) === JSON.stringify(condition) &&
      Object.entries(actions).every(([name, value]) => rule.actions[name as keyof RuleActions] === value),
  );

/** The name in a step's words. */
function targetOf({ organizationId }: Member, { assigneeId, categoryId }: AskStepRequest): string | null {
  // A person goes before a category. Where a step has neither, the comparison with a null id finds
  // no row and the name is null.
  const named = assigneeId
    ? get<{ name: string }>(
        sql`select displayName as name from members join users on users.id = userId
            where members.id = ${assigneeId} and organizationId = ${organizationId}`,
      )
    : get<{ name: string }>(
        sql`select name from categories where id = ${categoryId} and organizationId = ${organizationId}`,
      );
  return named?.name ?? null;
}
