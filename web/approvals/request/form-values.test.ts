/*
 * Checks how typed texts become request values and how earlier values become texts again. It
 * covers amounts in both decimal styles, a full round trip for a resend, and date ranges that are
 * empty or half filled.
 */
import { expect, test } from 'vitest';
import { BUILTIN_APPROVAL_TYPES, checkApprovalValues } from '#shared/vocabulary/approvals.ts';
import { approvalFormValues, readApprovalValue, readApprovalValues } from './form-values.ts';

// Amounts come out in hundredths: "12,5" is 12.50 and gives 1250, while "1,234" is a group of
// three and gives 123,400. "0.29" would catch a plain multiplication, as 0.29 * 100 falls just
// short of 29.
test.each([
  ['1,234.5', 123_450],
  ['1.234,50', 123_450],
  ['12,50', 1250],
  ['12,5', 1250],
  ['1,234', 123_400],
  ['1,234,567', 123_456_700],
  ['0.29', 29],
  ['12.345', Number.NaN],
  ['1,234,50', Number.NaN],
  ['1,2345', Number.NaN],
  ['12 CAD', Number.NaN],
])('an amount of %s', (typed, amount) => {
  const read = readApprovalValue({ key: 'cost', kind: 'amount' }, { cost: typed, 'cost.cur': 'CAD' });
  // toEqual counts NaN as equal to NaN, so the refused amounts can stand in the same table.
  expect(read).toEqual({ amount, currency: 'CAD' });
});

test('a request that goes again begins with what it said', () => {
  const { fields } = BUILTIN_APPROVAL_TYPES.expense;
  const values = { amount: { amount: 5, currency: 'EUR' }, date: '2026-11-03', what: 'Tea' };
  const filled = checkApprovalValues(fields, values);
  const texts = approvalFormValues(fields, filled.ok ? filled.fields : []);
  expect(texts).toEqual({ amount: '0.05', 'amount.cur': 'EUR', date: '2026-11-03', what: 'Tea' });
  expect(readApprovalValues(fields, texts)).toEqual(values);
  // An untouched form already has a currency text, but without an amount it must yield no value.
  expect(readApprovalValues(fields, approvalFormValues(fields))).toEqual({});
});

test('empty dates are none, and half of them are some', () => {
  const range = { key: 'dates', kind: 'date_range' } as const;
  expect(readApprovalValue(range, {})).toBeUndefined();
  // The missing end stays an empty string, so a half-filled range still reaches the check.
  expect(readApprovalValue(range, { 'dates.from': '2026-11-03' })).toEqual({ from: '2026-11-03', to: '' });
});
