/*
 * Tests the way from an edited form to what is sent: how field keys are made, that a saved key
 * outlives a new label, and which message an incomplete form gives. The functions are called
 * directly, without rendering anything.
 */
import { expect, test } from 'vitest';
import {
  approvalTypeForm,
  type EditedField,
  fieldKeyFromLabel,
  newApprovalField,
  readType,
} from './type-form.ts';

// The labels share one set and run in order, so each result depends on those before it. 'amount'
// is taken from the start, the first 'Amount' becomes amount_2 and is added, and the second has to
// become amount_3.
test('labels make keys that no other field has', () => {
  const inUse = new Set(['amount']);
  const labels = [
    'What it was for',
    'Amount',
    'Amount',
    '2nd approver',
    '???',
    'Résumé date',
    'a'.repeat(50),
  ];
  expect(labels.map((label) => fieldKeyFromLabel(label, inUse))).toEqual([
    'what_it_was_for',
    'amount_2',
    'amount_3',
    'f_2nd_approver',
    'field',
    're_sume_date',
    'a'.repeat(36),
  ]);
});

// The saved field keeps `size` though it is now called Cut, so the new field called Size has to
// become size_2.
test('a renamed field keeps its key, and a new one gets another', () => {
  const size = { key: 'size', label: 'Size', kind: 'choice', required: true, choices: ['S', 'M'] } as const;
  const type = approvalTypeForm({
    id: 'uniform',
    kind: 'custom',
    name: 'Uniform',
    fields: [{ ...size, choices: [...size.choices] }],
    approvers: [{ membershipId: 'ben', name: 'Ben' }],
    rule: 'all',
    attachments: false,
  });
  const fields = [
    { ...type.fields[0], label: 'Cut' },
    { ...newApprovalField(), label: 'Size' },
  ];
  expect(readType({ ...type, fields: fields as typeof type.fields })).toEqual({
    name: 'Uniform',
    rule: 'all',
    attachments: false,
    approverIds: ['ben'],
    fields: [
      { ...size, label: 'Cut' },
      { key: 'size_2', label: 'Size', kind: 'text', required: false },
    ],
  });
});

test.each<[{ name?: string; fields?: Partial<EditedField>[] }, string]>([
  [{ name: ' ' }, 'Give the type a name.'],
  [{ fields: [{ label: ' ' }] }, 'Every field needs a name.'],
  [{ fields: [{ kind: 'choice', choices: 'Red\n\n' }] }, 'Colour: give at least two choices, one per line.'],
  [{ fields: [{ kind: 'choice', choices: 'Red\n\nred' }] }, 'Colour: each choice only once.'],
  [{ fields: [{ kind: 'date_range' }, { kind: 'date_range' }] }, 'Only one date range per type.'],
])('%j: %s', ({ fields = [], ...type }, message) => {
  // The base is complete apart from what a case overrides, so the message can be put down to that
  // override. The name is checked before the fields, which is why the first case can do without
  // any.
  const edited = fields.map((field) => ({ ...newApprovalField(), label: 'Colour', ...field }));
  const whole = { ...approvalTypeForm(), name: 'Paint', ...type, fields: edited };
  expect(() => readType(whole)).toThrow(message);
});
