/*
 * Checks the words that cards show, and how actions that share a batch are grouped into plans. The
 * table test runs one card through four functions of `words.ts`, and the single tests after it
 * cover results, failures and grouping. Cards and actions are built from the few shared pieces at
 * the top.
 */
import { expect, test } from 'vitest';
import type { ActionCard, SibboAction } from '#shared/records/sibbo.ts';
import { plansIn } from './action-list.tsx';
import {
  actionButtonWord,
  actionDoneWords,
  actionEditableField,
  actionFailureText,
  actionPermissionLine,
  actionTitle,
} from './words.ts';

const tickets = [1, 2, 3].map((number) => ({ id: `t${number}`, number, subject: `Matter ${number}` }));
const client = { name: 'Oakfield' };
const reply = {
  ticket: { id: 'a', number: 1, subject: 'Boiler' },
  toName: 'Kim',
  to: 'kim@mail.example',
  body: 'Hello',
};
/**
 * It has no `reply`, so each row that spreads it has to say whether there is one: that alone
 * changes the title, the button and the editable field.
 */
const appointment = {
  title: 'Visit',
  start: '2027-01-04T09:00:00Z',
  minutes: 30,
  client,
  video: false,
  clash: null,
};

// Each row holds a card, its title, its button, the name of its editable field and its permission
// line. The invoice row has a message but `send: false`, so its field is null.
test.each<[ActionCard, string, string, string | null, string | null]>([
  [
    { kind: 'ticket.update', tickets: tickets.slice(0, 1), set: {} },
    'Change ticket #1',
    'Do it',
    null,
    'Only tickets you can see.',
  ],
  [
    { kind: 'ticket.update', tickets, set: {} },
    'Change 3 tickets',
    'Do all 3',
    null,
    'Only tickets you can see.',
  ],
  [
    { kind: 'crm.appointment', ...appointment, reply: null },
    'Book in Halvo CRM',
    'Book',
    null,
    'Goes into Halvo CRM as you.',
  ],
  [
    { kind: 'crm.appointment', ...appointment, reply },
    'Book in Halvo CRM and reply',
    'Book and reply',
    'message',
    'Goes into Halvo CRM as you.',
  ],
  [
    { kind: 'crm.invoice', client, lines: [], totals: null, dueDays: null, send: false, message: 'Hello' },
    'Invoice for Oakfield',
    'Save draft',
    null,
    "You see this because you're allowed to see money. Others don't.",
  ],
  [
    { kind: 'memory.save', about: { kind: 'me' }, memoryKind: 'fact', text: 'Short answers' },
    'Remember this about you?',
    'Remember',
    null,
    'Only you see what Sibbo remembers about you.',
  ],
  [
    { kind: 'team.nickname', who: { kind: 'teammate', name: 'Ben' }, nickname: null, current: 'Chief' },
    'Stop calling Ben Chief?',
    'Remove',
    null,
    'Everyone on the team sees it. Sibbo uses it too.',
  ],
])('%o', (card, title, button, field, permission) => {
  expect([actionTitle(card), actionButtonWord(card)]).toEqual([title, button]);
  // A card without editable words gives null, and `?.field` would turn that into undefined, which
  // `toBe(null)` refuses.
  expect(actionEditableField(card)?.field ?? null).toBe(field);
  expect(actionPermissionLine(card)).toBe(permission);
});

/**
 * The cast lets a test name only the fields it is about. `result` and `batchId` start as null and
 * `more` can replace both.
 */
const action = (id: string, more: Partial<SibboAction>) =>
  ({ id, result: null, batchId: null, ...more }) as SibboAction;

test('a card names the ticket that was changed, not its first one', () => {
  const card: ActionCard = { kind: 'ticket.update', tickets, set: {} };
  // The card lists tickets 1 to 3, but the result says one changed and names only the third, so
  // the words must take their number from the result.
  expect(actionDoneWords(action('a', { card, result: { changed: 1, tickets: tickets.slice(2) } }))).toBe(
    'Ticket #3 updated',
  );
});

test('a teammate’s nickname is refused in words of its own', () => {
  const card: ActionCard = {
    kind: 'team.nickname',
    who: { kind: 'teammate', name: 'Ben' },
    nickname: 'Chief',
    current: null,
  };
  expect(actionFailureText('not_allowed', card)).toBe(
    "Only an Owner or Administrator can set a teammate's nickname.",
  );
  // Without a code the general words are used, also for a nickname card.
  expect(actionFailureText(null, card)).toBe("That didn't go through. Try again in a moment.");
});

test('changes that belong together are one plan, wherever they stand', () => {
  const change = { kind: 'ticket.update' } as const;
  const [alone, one, other, last] = [
    action('alone', change),
    action('one', { ...change, batchId: 'b' }),
    action('other', { ...change, batchId: 'b', status: 'expired' }),
    action('last', { ...change, batchId: 'c' }),
  ];
  // `one` and `other` share batch `b` and form a plan, although one of them has expired. `last`
  // has a batch id that nothing else carries, so it stays with the others.
  expect(plansIn([alone, one, other, last])).toEqual({ plans: [[one, other]], others: [alone, last] });
});
