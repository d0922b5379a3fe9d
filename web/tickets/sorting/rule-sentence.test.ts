/*
 * Compares whole sentences for two rules: one whose ids are all found among the names, and one
 * whose ids all match nothing.
 */
import { expect, test } from 'vitest';
import { sortingRuleSentence } from './rule-sentence.ts';

const names = {
  categories: [{ id: 'c', name: 'Tax' }],
  people: [{ membershipId: 'p', name: 'Ann' }],
  mailboxes: [{ id: 'm', name: 'Service' }],
};

test('a rule is told in one sentence, with what is gone in words', () => {
  // The domain is written with its @, and the sentence must still show just one.
  const conditions = [
    { field: 'from', op: 'ends_with', value: '@example.com' },
    { field: 'subject', op: 'has_any_word', value: 'tax, VAT' },
  ] as const;
  const rule = { conditions, actions: { categoryId: 'c', status: 'done' } } as const;
  expect(sortingRuleSentence({ ...rule, runsOn: 'new_ticket' }, names)).toBe(
    'When it comes from @example.com and the subject mentions any of: tax, VAT: file it under Tax, mark it done.',
  );
  // No name has the id `x`, so the category, the person and the mailbox below each fall back to
  // their words for something gone. The status is spam because the first rule covers done.
  const gone = {
    categoryId: 'x',
    assigneeMembershipId: 'x',
    priority: 'high',
    askKettoAi: true,
    status: 'spam',
  } as const;
  const mailbox = { field: 'mailbox', op: 'is', value: 'x' } as const;
  expect(
    sortingRuleSentence({ runsOn: 'every_customer_email', conditions: [mailbox], actions: gone }, names),
  ).toBe(
    'On every email from the customer, when it reaches a removed mailbox: file it under a removed category, give it to someone who left, make it high priority, let Halvo Qimo file it, mark it as spam.',
  );
});
