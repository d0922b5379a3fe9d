/*
 * Describes the rules that sort tickets: conditions to match and actions to take. One base object
 * holds the shared fields, and both the rule for creating and the rule for changing are derived
 * from it, so a limit altered there holds for both.
 */
import { z } from 'zod';
import {
  RULE_CONDITION_OPS,
  RULE_FIELDS,
  RULE_LIMITS,
  RULE_RUNS_ON,
  RULE_STATUSES,
  STARTER_SETS,
} from '../vocabulary/sorting-rules.ts';
import { PRIORITIES } from '../vocabulary/tickets.ts';
import { id, optionalAttempt, trimmedText } from './form.ts';

const condition = z.object({
  field: z.enum(RULE_FIELDS),
  op: z.enum(RULE_CONDITION_OPS),
  value: trimmedText(1, RULE_LIMITS.value),
});
export type RuleCondition = z.output<typeof condition>;

/**
 * Every action may be left out, and an empty object passes too.
 */
const actions = z.object({
  categoryId: id.nullish(),
  assigneeMembershipId: id.nullish(),
  status: z.enum(RULE_STATUSES).nullish(),
  priority: z.enum(PRIORITIES).nullish(),
  /** Lets the AI file the ticket. */
  askKettoAi: z.boolean().optional(),
});
export type RuleActions = z.output<typeof actions>;

/**
 * Has no defaults of its own. They are added for new rules only, so that a change holds just what
 * was sent.
 */
const sortingRule = z.object({
  name: trimmedText(1, RULE_LIMITS.name),
  /** All of them must match. */
  conditions: z.array(condition).min(1).max(RULE_LIMITS.conditions),
  actions,
  /** Later rules are tried after this one matched. */
  keepChecking: z.boolean(),
  runsOn: z.enum(RULE_RUNS_ON),
});

export const newSortingRule = sortingRule.extend({
  ...optionalAttempt,
  keepChecking: sortingRule.shape.keepChecking.default(false),
  runsOn: sortingRule.shape.runsOn.default('new_ticket'),
});
export type NewSortingRule = z.output<typeof newSortingRule>;

/**
 * Partial makes only the outer fields optional: conditions, once sent, still need at least one
 * entry, and each entry its field, op and value.
 */
export const sortingRuleChange = sortingRule
  .extend({ enabled: z.boolean(), position: z.int().min(0).max(1000) })
  .partial();
export type SortingRuleChange = z.output<typeof sortingRuleChange>;

export const starterSetRule = z.object({ kind: z.enum(STARTER_SETS) });
