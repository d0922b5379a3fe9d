/*
 * Runs `checkApprovalValues` on a single field at a time and compares the whole result, so an
 * extra or changed property fails too. The first table gives values to an optional field and
 * states what is kept of them. The second gives values to a required field and states the exact
 * message. The last test covers answers that belong to no field.
 */
import { expect, test } from 'vitest';
import { type ApprovalField, type ApprovalFieldKind, checkApprovalValues } from './approvals.ts';

/**
 * Every kind gets choices here, though only the reader for `choice` looks at them.
 */
const field = (kind: ApprovalFieldKind, required = false): ApprovalField => ({
  key: 'asked',
  label: 'Asked',
  kind,
  required,
  choices: ['Red', 'Blue'],
});

test.each<[ApprovalFieldKind, unknown, unknown]>([
  ['text', ' Taxi ', 'Taxi'],
  ['date', '  ', null],
  ['date', '2024-02-29', '2024-02-29'],
  ['date_range', { from: '2026-11-03', to: '2026-11-03' }, { from: '2026-11-03', to: '2026-11-03' }],
  ['amount', { amount: 0, currency: 'cad' }, { amount: 0, currency: 'CAD' }],
  ['number', 0, 0],
  ['yes_no', false, false],
  ['choice', 'Red', 'Red'],
])('a field of the kind %s takes %j', (kind, value, kept) => {
  // Only a date range is repeated outside the fields.
  const dates = kind === 'date_range' ? kept : null;
  expect(checkApprovalValues([field(kind)], { asked: value })).toEqual({
    ok: true,
    fields: [{ key: 'asked', label: 'Asked', kind, value: kept }],
    dates,
  });
});

// Several rows sit just past a limit: 2001 characters, 29 February in a year without one, a last
// day one day early.
test.each<[ApprovalFieldKind, unknown, string]>([
  ['text', '  ', 'Asked is needed.'],
  ['text', 5, 'Asked must be text.'],
  ['long_text', 'a'.repeat(2001), 'Asked is too long.'],
  ['date', '2025-02-29', 'Asked must be a date.'],
  ['date_range', '2026-11-03', 'Asked needs a first and last day.'],
  ['date_range', { from: '2026-11-04', to: '2026-11-03' }, 'Asked: the last day cannot be before the first.'],
  ['amount', { amount: 12.5, currency: 'CAD' }, 'Asked must be an amount.'],
  ['amount', { amount: 12, currency: '$' }, 'Asked needs a currency.'],
  ['number', '5', 'Asked must be a number.'],
  ['yes_no', 'yes', 'Asked must be yes or no.'],
  ['choice', 'red', 'Choose one of the options for Asked.'],
])('a field of the kind %s refuses %j', (kind, value, message) => {
  expect(checkApprovalValues([field(kind, true)], { asked: value })).toEqual({
    ok: false,
    path: 'values.asked',
    message,
  });
});

// The required field is left unanswered as well, so reading the fields first would give "Asked is
// needed." instead.
test('an answer to no field of the type is refused before the fields are read', () => {
  expect(checkApprovalValues([field('text', true)], { other: 1 })).toEqual({
    ok: false,
    path: 'values.other',
    message: 'That field is not part of this request.',
  });
});
