/*
 * Checks what the set-up rules accept, refuse and clean, by comparing the outcome of `applyRule`
 * with the expected value or failures. Small inputs show trimming and defaults; one full document
 * is first accepted unchanged and then broken in four places.
 */
import { expect, test } from 'vitest';
import type { z } from 'zod';
import { applyRule } from './form.ts';
import { businessProfileRule, improveSetupRule, newSetupRule, setupDocumentRule } from './qimo-setup.ts';

const profile = { businessName: '', whatWeDo: ' Taxes ', customers: '', goals: '' };

// The last column is the value after cleaning. A missing body becomes an empty object because the
// default stands on the whole rule, not on a field.
test.each<[string, z.ZodType, unknown, unknown]>([
  ['a set-up from nothing', newSetupRule, { about: '  ' }, { about: '' }],
  ['another try of a failed set-up', improveSetupRule, {}, {}],
  ['another try without a body', improveSetupRule, undefined, {}],
  [
    'a profile with its needed fields only',
    businessProfileRule,
    profile,
    { ...profile, whatWeDo: 'Taxes', strengths: '', challenges: '', teamSize: null, region: '' },
  ],
])('accepts %s', (_, rule, value, cleaned) => {
  expect(applyRule(rule, value)).toEqual({ ok: true, value: cleaned });
});

// Trimming comes before counting, so ` no ` counts as 2 characters, below the least of 3; 1501 is
// one above the most.
test.each(['', ' no ', 'a'.repeat(1501)])(
  'refuses an instruction that says too little or too much',
  (instruction) => {
    expect(applyRule(improveSetupRule, { instruction }).ok).toBe(false);
  },
);

test('a set-up document tells each part that cannot be applied, and keeps what it does not know', () => {
  const condition = { field: 'from', op: 'ends_with', value: '@bank.example' };
  const rule = {
    name: 'Receipts',
    conditions: [condition],
    category: 'Receipts',
    status: 'done',
    keepChecking: false,
    runsOn: 'new_ticket',
    priority: null,
    askKettoAi: false,
  };
  // The category's `why` is not in the rule, and must still be there in the result.
  const document = {
    version: 2,
    id: '7d444840-9dc0-11d1-b245-5ffdce74fad2',
    title: 'Books',
    approvedAt: '2027-01-01T09:00:00Z',
    approvedBy: 'Ann',
    appliedAt: null,
    categories: [{ name: 'Receipts', color: 'plum', why: 'Many of them come in.' }],
    rules: [rule],
    savedReplies: [],
    shareEvenly: null,
    signature: null,
    acknowledgement: null,
    hours: { days: [1], start: '09:00', end: '17:00' },
    forYou: [],
  };
  expect(applyRule(setupDocumentRule, document)).toEqual({ ok: true, value: document });

  // None and six lie just outside the one to five conditions allowed; `9:00` lacks its leading
  // zero, and `24:00` is past the last hour, 23.
  const broken = {
    ...document,
    rules: [
      { ...rule, conditions: [] },
      { ...rule, conditions: Array.from({ length: 6 }, () => condition) },
    ],
    hours: { days: [1], start: '9:00', end: '24:00' },
  };
  const result = applyRule(setupDocumentRule, broken);
  expect(!result.ok && result.failures.map(({ path }) => path)).toEqual([
    'rules.0.conditions',
    'rules.1.conditions',
    'hours.start',
    'hours.end',
  ]);
});
