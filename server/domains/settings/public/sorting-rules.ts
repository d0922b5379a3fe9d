/** The rules that file incoming e-mail, in the order in which they run. */
import { randomUUID } from 'node:crypto';
import { put, withId } from '#server/core/attempts.ts';
import { all, get, run, sql, update, write } from '#server/core/database.ts';
import type { HandOver } from '#server/core/domain.ts';
import { emit } from '#server/core/live-events.ts';
import { ofOrganization, recordOf } from '#server/core/records.ts';
import { Refusal } from '#server/core/refusal.ts';
import { route } from '#server/core/routes.ts';
import { needMembers } from '#server/domains/people/public/members.ts';
import type { SortingRule } from '#shared/records/tickets.ts';
import {
  type NewSortingRule,
  newSortingRule,
  type RuleActions,
  sortingRuleChange,
} from '#shared/rules/sorting-rules.ts';
import type { Attempt } from '#shared/vocabulary/attempts.ts';
import { freePlace, placeAtEnd } from '../places.ts';

/**
 * The index serves the usual reading: one organization's rules by position. Positions are not
 * unique in the table, which lets two rules share one for a moment while they change places.
 */
export const sortingRuleTables = {
  'sorting rules': `
  create table sortingRules (
    id text primary key,
    organizationId text not null references organizations on delete cascade,
    name text not null,
    enabled integer not null default 1,
    position integer not null,
    source text not null,
    runsOn text not null,
    keepChecking integer not null,
    conditions text not null,         -- as JSON
    actions text not null,            -- as JSON
    matched integer not null default 0
  ) strict;
  create index sortingRulesOfOrganization on sortingRules (organizationId, position);`,
};

const table = sql`sortingRules`;
/**
 * Limits `:rule` to the member's organization, so the handlers below can go by the id alone.
 */
const rule = recordOf(table, ofOrganization);

export const sortingRuleRoutes = [
  route('GET', '/rules', {}, ({ member }) => ({ data: sortingRulesOf(member.organizationId) })),
  route('POST', '/rules', { can: 'varno.manage', body: newSortingRule }, ({ member, body }) =>
    write(() => {
      const { organizationId } = member;
      const rule = withId(member, body);
      // Comes first, so that a rule naming a foreign category or person is refused before anything
      // is written.
      needActions(organizationId, rule.actions);
      // A second one of its kind would do nothing.
      const id = sameRule(organizationId, rule) ?? addSortingRule(organizationId, rule, 'person');
      emit({ organizationId }, { type: 'settings' });
      // Read back from the list and not put together from the body, so the answer has the
      // position, the count and every action, also when it is an older rule that was found.
      return sortingRulesOf(organizationId).find((rule) => rule.id === id);
    }),
  ),
  route(
    'PATCH',
    '/rules/:rule',
    { can: 'varno.manage', sees: { rule }, body: sortingRuleChange },
    ({ member: { organizationId }, rule: { id }, body }) =>
      write(() => {
        freePlace(table, organizationId, id, body.position);
        // These two are stored as JSON text, the rest goes into its columns as it is.
        const { conditions, actions, ...plain } = body;
        if (actions) needActions(organizationId, actions);
        // What the body leaves out stays undefined here and keeps its stored value. An empty list
        // of conditions is not left out: it is stored as `[]`. Actions are not merged with the old
        // ones but take their place.
        update(
          'sortingRules',
          {
            ...plain,
            conditions: conditions && JSON.stringify(conditions),
            actions: actions && JSON.stringify(actions),
          },
          sql`id = ${id}`,
        );
        emit({ organizationId }, { type: 'settings' });
      }),
  ),
  route('DELETE', '/rules/:rule', { can: 'varno.manage', sees: { rule } }, ({ member, rule }) =>
    write(() => {
      run(sql`delete from sortingRules where id = ${rule.id}`);
      emit({ organizationId: member.organizationId }, { type: 'settings' });
    }),
  ),
];

/** Part of the write in which somebody takes a leaver's seat: rules that gave tickets to one give them to the other. */
export function sortTo({ leaverId, successorId, by: { organizationId } }: HandOver): void {
  // Changes one key within the JSON and leaves the rule's other actions alone. `run` tells how
  // many rules it touched.
  const isNamed = run(
    sql`update sortingRules set actions = json_set(actions, '$.assigneeMembershipId', ${successorId})
        where organizationId = ${organizationId} and actions ->> '$.assigneeMembershipId' = ${leaverId}`,
  );
  // Where no rule named the leaver, there is no news for open pages.
  if (isNamed) emit({ organizationId }, { type: 'settings' });
}

/** Tickets can only go to a category and a person that the organization has. */
function needActions(organizationId: string, { categoryId, assigneeMembershipId }: RuleActions): void {
  // No person, whether null or left out, is fine: the rule then gives its tickets to nobody.
  if (assigneeMembershipId) {
    needMembers(organizationId, [assigneeMembershipId], 'actions.assigneeMembershipId');
  }
  if (!categoryId) return;
  // Both in one condition, so another organization's category gets the same answer as one that was
  // removed.
  const category = sql`id = ${categoryId} and organizationId = ${organizationId}`;
  if (!get(sql`select id from categories where ${category}`)) {
    throw new Refusal(422, 'invalid', 'That category is not here any more.', ['actions.categoryId']);
  }
}

/**
 * The route brings an id of its own, and others may leave it out and get a random one.
 */
type SortingRuleToAdd = Omit<NewSortingRule, keyof Attempt> & { id?: string };

/** Part of a write. `source` tells who set the rule up. */
export function addSortingRule(
  organizationId: string,
  { id = randomUUID(), conditions, actions, ...plain }: SortingRuleToAdd,
  source: string,
): string {
  // The last argument holds what the sender has no say in: whose rule it is, who set it up, and
  // its place at the end of the list.
  put(
    'sortingRules',
    { id, ...plain, conditions: JSON.stringify(conditions), actions: JSON.stringify(actions) },
    { organizationId, source, position: placeAtEnd(table, organizationId) },
  );
  return id;
}

/**
 * Finds a rule that would do exactly the same. Conditions and actions are compared as text, so
 * they must be written by the same `JSON.stringify` with their keys in the same order. A rule that
 * is switched off does not count, so an equal one can be added beside it.
 */
const sameRule = (
  organizationId: string,
  { name, runsOn, keepChecking, conditions, actions }: NewSortingRule,
): string | undefined =>
  get<{ id: string }>(
    sql`select id from sortingRules where organizationId = ${organizationId} and name = ${name} and enabled
          and runsOn = ${runsOn} and keepChecking = ${keepChecking}
          and conditions = ${JSON.stringify(conditions)} and actions = ${JSON.stringify(actions)}`,
  )?.id;

/** Part of a write: the rule has sorted another ticket. */
export const countSorted = (ruleId: string): number =>
  run(sql`update sortingRules set matched = matched + 1 where id = ${ruleId}`);

/**
 * Lies under the stored actions when they are read, so that each key is there:
 * `{"priority":"high"}` comes back with the other three as null and `askKettoAi` false. A new kind
 * of action needs its default here, or older rules would lack it.
 */
const NO_ACTIONS: RuleActions = {
  categoryId: null,
  assigneeMembershipId: null,
  status: null,
  priority: null,
  askKettoAi: false,
};

/**
 * The order is the one in which the rules run, so callers can go through them from the first.
 */
export function sortingRulesOf(organizationId: string): SortingRule[] {
  // A rule as it lies in the table, with flags as numbers and the two JSON columns as text.
  type Row = Omit<SortingRule, 'enabled' | 'keepChecking' | 'conditions' | 'actions'> &
    Record<'enabled' | 'keepChecking', number> &
    Record<'conditions' | 'actions', string>;
  const rows = all<Row>(
    sql`select id, name, enabled, position, source, runsOn, keepChecking, conditions, actions, matched
        from sortingRules where organizationId = ${organizationId} order by position`,
  );
  // Only 1 counts as true. The JSON is taken at its word without another check, so whatever writes
  // these columns must keep to the types.
  return rows.map((row) => ({
    ...row,
    enabled: row.enabled === 1,
    keepChecking: row.keepChecking === 1,
    conditions: JSON.parse(row.conditions) as SortingRule['conditions'],
    actions: { ...NO_ACTIONS, ...(JSON.parse(row.actions) as RuleActions) },
  }));
}
