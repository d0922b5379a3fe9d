/*
 * Checks that defaults are filled in for new rules alone, and which statuses a rule may set.
 */
import { expect, test } from 'vitest';
import { newSortingRule, sortingRuleChange } from './sorting-rules.ts';

test('fills in what a new rule leaves out, and nothing in a change', () => {
  const rule = { name: 'Tax', conditions: [{ field: 'subject', op: 'is', value: 'Tax' }], actions: {} };
  expect(newSortingRule.parse(rule)).toEqual({ ...rule, keepChecking: false, runsOn: 'new_ticket' });
  // If a default slipped in here, switching a rule off would also carry a keepChecking or runsOn
  // that nobody sent.
  expect(sortingRuleChange.parse({ enabled: false })).toEqual({ enabled: false });
});

test('lets a rule close a ticket but not set it to waiting', () => {
  expect(sortingRuleChange.safeParse({ actions: { status: 'done' } }).success).toBe(true);
  expect(sortingRuleChange.safeParse({ actions: { status: 'waiting' } }).success).toBe(false);
});
