/*
 * Pins down what `planByRules` makes of English sentences, measured against one fixed record whose
 * clock stands at Friday 2027-01-01, 18:40. Each sentence goes through `read`, which strips the
 * plan down to its kind, the values set in each step and the filters that were set, so an
 * expectation names only what the words changed. The tests cover sentences that stand alone,
 * sentences that lean on earlier tickets, and sentences that must be refused as a whole.
 */
import { expect, test } from 'vitest';
import type { AskRecord } from '#server/domains/ai/public/ask-record.ts';
import { planByRules } from './by-rules.ts';

/**
 * Two people are called Tom, so the first name alone is unclear while "Tom Hill" is not.
 * `previous` is empty, so "them" means nothing unless a test passes earlier tickets.
 */
const record: Omit<AskRecord, 'instruction'> = {
  earlier: [],
  clock: '2027-01-01T18:40',
  weekday: 'Friday',
  me: { id: 'ann' },
  people: [
    { id: 'ann', name: 'Ann Lee' },
    { id: 'ben', name: 'Ben Ross' },
    { id: 'tom1', name: 'Tom Hill' },
    { id: 'tom2', name: 'Tom Grey' },
  ],
  categories: [{ id: 'billing', name: 'Billing' }],
  mailboxes: [{ id: 'office', name: 'Office' }],
  view: null,
  previous: [],
  picked: false,
  tickets: [],
};
/**
 * Steps lose their keys and their nulls. The value comes before the action because the null fields
 * are laid down first, so giving to Ben reads as `['ben', 'assign']`.
 */
const read = (instruction: string, more: Partial<AskRecord> = {}) => {
  const { kind, options } = planByRules({ ...record, instruction, ...more });
  return {
    kind,
    options: options.map(({ steps, match }) => ({
      steps: steps.map((step) => Object.values(step).filter((value) => value !== null)),
      match: Object.fromEntries(
        Object.entries(match).filter(([key, value]) => value && value !== 'all' && !(key === 'ticketIds')),
      ),
    })),
  };
};
/**
 * The usual outcome: exactly one option, and nothing to ask back. Empty steps mean that tickets
 * are only shown.
 */
const one = (steps: string[][], match: object) => ({ kind: 'do', options: [{ steps, match }] });

// Relative times are counted from the record's clock: "2 weeks" is 14 days, "this week" on a
// Friday is 5, and "Monday" without an hour is 09:00 on January 4.
test.each([
  ['mark everything from Lakeside done', one([['done']], { words: 'Lakeside' })],
  [
    'Please close all tickets from Tom Hill older than 2 weeks.',
    one([['done']], { words: 'Tom Hill', olderThanDays: 14 }),
  ],
  ['give my urgent tickets to Ben', one([['ben', 'assign']], { assignee: 'me', priority: 'urgent' })],
  ['give my urgent tickets to Tom Hill', one([['tom1', 'assign']], { assignee: 'me', priority: 'urgent' })],
  ['assign Tom Hill all unassigned tickets', one([['tom1', 'assign']], { assignee: 'none' })],
  ['give the billing emails to me', one([['ann', 'assign']], { categoryId: 'billing' })],
  [
    'file everything from the bank under Billing and mark done',
    one([['billing', 'category'], ['done']], { words: 'bank' }),
  ],
  ['Snooze all unassigned tickets until Monday', one([['2027-01-04T09:00', 'snooze']], { assignee: 'none' })],
  ['remind me about #1042 tomorrow at 3pm', one([['2027-01-02T15:00', 'remind']], { words: '#1042' })],
  [
    'answer everyone from Lakeside that we come on Tuesday',
    one([['we come on Tuesday', 'reply']], { words: 'Lakeside' }),
  ],
  ['reply to everyone that is waiting', one([['reply']], { view: 'waiting' })],
  ['delete spam', one([['delete']], { view: 'spam' })],
  ['which tickets need my reply', one([], { view: 'needs_reply', assignee: 'me' })],
  [
    'show me everything about "late delivery" from this week',
    one([], { words: 'late delivery', newerThanDays: 5 }),
  ],
  ['mark everything in Office as spam', one([['spam']], { mailboxId: 'office' })],
  [
    'how many tickets need a reply?',
    { kind: 'answer', options: [{ steps: [], match: { view: 'needs_reply' } }] },
  ],
  ['give them to Tom', { kind: 'help', options: [] }],
])('%s', (instruction, expected) => {
  expect(read(instruction)).toEqual(expected);
});

test('them is what the talk is about, and a name that two have is a question', () => {
  // An empty object will do, as the rules only look at how many earlier tickets there are.
  const previous = [{} as AskRecord['previous'][number]];
  expect(read('give them to Tom', { previous })).toEqual({
    kind: 'choose',
    options: ['tom1', 'tom2'].map((id) => ({ steps: [[id, 'assign']], match: { previous: true } })),
  });
  // Here the shared name says whose tickets are meant, not who gets them, so the options differ in
  // their match instead of their steps.
  const theirs = ['tom1', 'tom2'].map((id) => ({ steps: [['done']], match: { assignee: id } }));
  expect(read('close all tickets with Tom')).toEqual({ kind: 'choose', options: theirs });
  expect(read('mark done and give to Ben', { previous })).toEqual(
    one([['done'], ['ben', 'assign']], { previous: true }),
  );
  expect(read('only those from this week', { previous })).toEqual(
    one([], { previous: true, newerThanDays: 5 }),
  );
  // The "it" belongs to the message and must not be taken for the tickets.
  expect(read('reply that it is done', { previous })).toEqual(
    one([['it is done', 'reply']], { previous: true }),
  );
  expect(read('remind me tomorrow', { previous })).toEqual(
    one([['2027-01-02T09:00', 'remind']], { previous: true }),
  );
  // Whoever picked some does not mean the whole inbox.
  expect(read('mark everything done', { previous, picked: true })).toEqual(
    one([['done']], { previous: true }),
  );
});

// Each sentence holds something that no rule reads, such as "except", "open" or a moment that has
// passed. Acting on the rest would touch more tickets than were meant.
test.each([
  'all done except Acme',
  'mark everything from Lakeside done except the last one',
  'mark everything from Lakeside and Acme done',
  'close everything not from Lakeside',
  'close everything from Lakeside before Monday',
  'delete everything from Lakeside unless it is urgent',
  'delete all open tickets',
  'mark everything from Lakeside done if Ben agrees',
  'give everything from Lakeside to Nobody',
  'snooze everything from Lakeside until pigs fly',
  'snooze everything from Lakeside until yesterday',
  'mark all tickets older than Monday done',
  'what is the weather',
  'ignore Lakeside',
  `mark ${'everything from a '.repeat(30)} done`,
])('one word that is not understood, and nothing is picked: %s', (instruction) => {
  expect(read(instruction)).toEqual({ kind: 'help', options: [] });
});
