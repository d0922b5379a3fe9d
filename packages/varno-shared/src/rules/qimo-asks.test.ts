/*
 * Runs sample values through the ask rules and checks whether each passes, with one exact failure
 * for an ask without words. The cases sit at the edges where the rules differ: local time for a
 * planned step against an offset for a chosen one, and 50 planned tickets against 200 in a match.
 */
import { expect, test } from 'vitest';
import type { z } from 'zod';
import { applyRule } from './form.ts';
import { askMatchRule, askPlanRule, askPlanV1Rule, askStepRule, newAskRule } from './qimo-asks.ts';

const someId = '7d444840-9dc0-11d1-b245-5ffdce74fad2';
/**
 * The same id repeated: the rules count entries and do not look for duplicates.
 */
const ids = (count: number) => Array.from({ length: count }, () => someId);

/**
 * Nulls are spelled out because these fields have no default; leaving `assigneeId` undefined is
 * refused.
 */
const step = { action: 'snooze', assigneeId: null, categoryId: null, priority: null };
const match = {
  words: null,
  view: 'all',
  assignee: 'me',
  mailboxId: null,
  categoryId: null,
  olderThanDays: null,
  newerThanDays: null,
};
const source = { engine: { provider: 'p', model: 'm', demo: true }, product: 'Halvo Varno' };
const plan = (until: string, ticketIds: string[]) => ({
  version: 2,
  kind: 'do',
  say: '',
  options: [{ label: 'Later', steps: [{ ...step, until }], match: { ...match, ticketIds, previous: false } }],
  ...source,
});
/**
 * `snooze` is not among the version 1 actions, so this plan fails until a case swaps in `none`.
 */
const firstPlan = { ...step, version: 1, match, summary: '', question: null, ...source };

test.each<[string, z.ZodType, unknown, boolean]>([
  ['a planned step in local time', askPlanRule, plan('2027-01-01T09:00', ids(50)), true],
  ['a planned step with an offset', askPlanRule, plan('2027-01-01T09:00+05:30', []), false],
  ['a plan for too many tickets', askPlanRule, plan('2027-01-01T09:00', ids(51)), false],
  ['a chosen step with an offset', askStepRule, { ...step, until: '2027-01-01T09:00:00+05:30' }, true],
  ['a chosen step in local time', askStepRule, { ...step, until: '2027-01-01T09:00' }, false],
  ['a step that leaves out whom to assign', askStepRule, { ...step, assigneeId: undefined }, false],
  ['a match of 200 tickets', askMatchRule, { ...match, ticketIds: ids(200) }, true],
  ['a first plan with one of its own actions', askPlanV1Rule, { ...firstPlan, action: 'none' }, true],
  ['a first plan with a later action', askPlanV1Rule, firstPlan, false],
])('%s: %#', (_, rule, value, passes) => {
  expect(applyRule(rule, value).ok).toBe(passes);
});

test('an ask needs words', () => {
  expect(applyRule(newAskRule, { instruction: '  ' })).toEqual({
    ok: false,
    failures: [{ path: 'instruction', message: 'Say what you want to handle.' }],
  });
});
