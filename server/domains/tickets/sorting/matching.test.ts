/*
 * Checks which e-mails `matcherOf` lets through for a single condition. `matches` completes a
 * partial e-mail, so a row names just the field that it is about, and the tables pair input with
 * the answer expected.
 */
import { expect, test } from 'vitest';
import type { RuleCondition } from '#shared/rules/sorting-rules.ts';
import { matcherOf, type SortedEmail } from './matching.ts';

const matches = (
  email: Partial<SortedEmail>,
  [field, op, value]: [RuleCondition['field'], RuleCondition['op'], string],
) => matcherOf({ mailboxId: 'm1', from: null, subject: '', text: '', ...email })({ field, op, value });

// A domain has to follow `@` or a dot, so `notexample.com` fails. With a name before its `@`, the
// value must equal the whole address.
test.each([
  ['ann@example.com', 'example.com', true],
  ['ann@EXAMPLE.com', '@Example.com', true],
  ['ann@post.example.com', 'example.com', true],
  ['ann@notexample.com', 'example.com', false],
  ['ann@example.com.evil.test', 'example.com', false],
  ['ann@example.com', 'ann@example.com', true],
  ['joann@example.com', 'ann@example.com', false],
  [null, 'example.com', false],
])('%s is from the domain %s: %s', (from, domain, is) => {
  expect(matches({ from }, ['from', 'ends_with', domain])).toBe(is);
});

// `Private` and `Excavation` hold the letters of VAT, but only a word of its own counts. Han and
// Hangul words may touch their neighbours; a list of mere separators finds nothing.
test.each([
  ['Your VAT return', 'vat', true],
  ['Private matters', 'VAT', false],
  ['Excavation and vat.', 'vat', true],
  ['About my tax\n  return', 'invoice, tax return', true],
  ['An invoice_2 came', 'invoice', true],
  ['Die Prüfung', 'prüfung', true],
  ['Die Prüfung', 'fung', false],
  ['請求書を送ってください', '請求書', true],
  ['인보이스를 보내주세요', '인보이스', true],
  ['آريد الفاتورة', 'مرحبا، الفاتورة', true],
  ['Anything at all', ' , ,', false],
])('“%s” mentions any of “%s”: %s', (text, words, is) => {
  expect(matches({ text }, ['subject_or_body', 'has_any_word', words])).toBe(is);
});

test('other checks look at their own field only', () => {
  const email = { from: 'ann@example.com', subject: 'Refund', text: 'For June' };
  expect(matches(email, ['subject', 'contains', 'FUND'])).toBe(true);
  expect(matches(email, ['body', 'contains', 'refund'])).toBe(false);
  expect(matches(email, ['from', 'is', 'Ann@example.com'])).toBe(true);
  expect(matches(email, ['from', 'contains', '@exam'])).toBe(true);
  expect(matches(email, ['mailbox', 'is', 'm1'])).toBe(true);
  expect(matches(email, ['mailbox', 'is', 'm2'])).toBe(false);
});
