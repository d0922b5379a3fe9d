/*
 * Feeds the rules for approval types and decisions values with one fault each, and compares the
 * whole answer, path and message alike. The rows start from shared valid samples and override just
 * the part that should fail.
 */
import { expect, test } from 'vitest';
import type { z } from 'zod';
import { approvalDecisionRule, approvalTypeChangesRule, newApprovalTypeRule } from './approvals.ts';
import { applyRule } from './form.ts';

const type = (...fields: object[]) => ({ name: 'Uniform', fields });
const size = { key: 'size', label: 'Size', kind: 'choice', choices: ['S', 'M'] };
const dates = { key: 'dates', label: 'Dates', kind: 'date_range' };
/**
 * The rows move `to` alone: 2026-11-31 still sorts after `from`, so only the missing day is
 * reported, while 2026-11-02 is a real day and fails on the order.
 */
const suggestion = { version: 1, action: 'suggest_dates', from: '2026-11-03', to: '2026-11-04' };

test.each<[string, z.ZodType, unknown, string, string]>([
  [
    'a choice without choices',
    newApprovalTypeRule,
    type({ ...size, choices: undefined }),
    'fields.0.choices',
    'Give at least two choices.',
  ],
  [
    'a text with choices',
    newApprovalTypeRule,
    type({ ...size, kind: 'text' }),
    'fields.0.choices',
    'Only a choice field has choices.',
  ],
  [
    'a choice given twice',
    newApprovalTypeRule,
    type({ ...size, choices: ['S', 's '] }),
    'fields.0.choices',
    'Each choice only once.',
  ],
  ['a key used twice', newApprovalTypeRule, type(size, size), 'fields', 'Each field key only once.'],
  [
    'two date ranges',
    newApprovalTypeRule,
    type(dates, { ...dates, key: 'more' }),
    'fields',
    'Only one date range per type.',
  ],
  [
    'no reason for changes',
    approvalDecisionRule,
    { version: 1, action: 'changes', reason: ' ' },
    'reason',
    'Say why.',
  ],
  [
    'a day that is none',
    approvalDecisionRule,
    { ...suggestion, to: '2026-11-31' },
    'to',
    'Use a date like 2026-11-03.',
  ],
  [
    'dates that end before they begin',
    approvalDecisionRule,
    { ...suggestion, to: '2026-11-02' },
    'to',
    'The last day cannot be before the first.',
  ],
])('refuses %s', (_, rule, value, path, message) => {
  // The list is compared whole, so a second failure for the same value would fail the row too.
  expect(applyRule(rule, value)).toEqual({ ok: false, failures: [{ path, message }] });
});

test('a change of a type leaves alone what it does not name', () => {
  // A default in the rule for changes would show up here as an extra key, and renaming a type
  // would then reset its other settings.
  expect(applyRule(approvalTypeChangesRule, { name: 'Cap' })).toEqual({ ok: true, value: { name: 'Cap' } });
});
