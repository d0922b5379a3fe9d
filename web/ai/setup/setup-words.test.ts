/*
 * Checks word for word, typographic quotes included, the sentences made from rules, opening hours
 * and the result of applying.
 */
import { expect, test } from 'vitest';
import { appliedText, hoursText, ruleSentence } from './setup-words.ts';

/**
 * A rule that does nothing yet; the test fills in what the sentence should mention.
 */
const rule = {
  runsOn: 'new_ticket',
  category: null,
  priority: null,
  askKettoAi: false,
  status: null,
} as const;

test('a rule, hours and what was added are told in sentences', () => {
  const invoices = { field: 'subject', op: 'contains', value: 'invoice' } as const;
  const bank = { field: 'from', op: 'ends_with', value: '@bank.example' } as const;
  expect(ruleSentence({ ...rule, conditions: [invoices, bank], category: 'Money', status: 'done' })).toBe(
    'When a new email arrives and the subject contains “invoice” and the sender’s address ends with “@bank.example”, put it in “Money” and mark it done.',
  );
  // Days given out of order still come out as one range.
  expect(hoursText({ days: [5, 1, 2, 3, 4], start: '09:00', end: '17:00' })).toBe(
    'Mon to Fri, 09:00 to 17:00',
  );
  // Day 0 is Sunday and goes before 6.
  expect(hoursText({ days: [6, 0], start: '10:00', end: '12:00' })).toBe('Sun, Sat, 10:00 to 12:00');
  // The category comes first although the input names it last.
  expect(appliedText({ added: { savedReplies: 2, varnoCategories: 1 }, notes: [] })).toBe(
    'Added 1 category, 2 saved replies.',
  );
  expect(appliedText({ added: {}, notes: [] })).toBe(
    'Nothing new to add: Halvo Varno already has all of it.',
  );
});
