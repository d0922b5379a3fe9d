/*
 * Runs the ticket rules through applyRule with two tables, one of input to accept and one to
 * refuse. Each row brings its own rule, so one test body serves list queries, bulk actions,
 * replies, recalls and the inbox choice.
 */
import { expect, test } from 'vitest';
import type { z } from 'zod';
import { applyRule } from './form.ts';
import * as rules from './tickets.ts';

const id = '7d444840-9dc0-41d1-b245-5ffdce74fad2';
const ids = [id];

// 'none,,' splits into 'none' and two empty parts, which are filtered out. For category and until,
// null is a choice and passes, where a missing field would not. Of the reply's addresses, `to`
// comes out in small letters while `cc` keeps its capitals.
test.each<[string, z.ZodType, unknown, object]>([
  ['an empty list query', rules.ticketListQuery, {}, { view: 'needs_reply', limit: 100 }],
  [
    'empty parts of a list of people',
    rules.ticketListQuery,
    { assignees: 'none,,' },
    { assignees: ['none'] },
  ],
  ['a category to take away', rules.ticketBulkRule, { ids, action: 'category', categoryId: null }, {}],
  ['tickets back from snooze', rules.ticketBulkRule, { ids, action: 'snooze', until: null }, {}],
  [
    'addresses of a reply',
    rules.replyRule,
    { kind: 'reply', text: ' Hello ', to: 'Ann@Example.com', cc: ['Bob@Example.com'] },
    { text: 'Hello', to: 'ann@example.com', cc: ['Bob@Example.com'] },
  ],
  ['a recall with nothing to follow', rules.recallRule, { text: '  ' }, { text: null }],
  ['a client to unlink', rules.ticketClientRule, { clientId: null }, { clientId: null }],
  ['only unassigned tickets', rules.inboxWhoseRule, { whose: 'people', unassigned: true }, { people: [] }],
])('accepts %s', (_, rule, value, cleaned) => {
  // Matches only the fields that a row names, so {} asks for no more than that the rule accepts.
  expect(applyRule(rule, value)).toMatchObject({ ok: true, value: cleaned });
});

// An empty list of people splits into one empty part, which is filtered out and leaves fewer than
// the one required. 102 ids joined by commas are 102 × 36 + 101 = 3773 characters, within the
// text's 4000, so it is the limit of 101 entries that refuses them.
test.each<[string, z.ZodType, unknown, string, string?]>([
  ['nobody in the list of people', rules.ticketListQuery, { assignees: '' }, 'assignees'],
  ['too many people', rules.ticketListQuery, { assignees: Array(102).fill(id).join() }, 'assignees'],
  [
    'no person',
    rules.ticketBulkRule,
    { ids, action: 'assign' },
    'assigneeMembershipId',
    'Choose who gets them.',
  ],
  ['no category', rules.ticketBulkRule, { ids, action: 'category' }, 'categoryId', 'Choose a category.'],
  ['no snooze time', rules.ticketBulkRule, { ids, action: 'snooze' }, 'until', 'Choose until when.'],
  ['no reminder to take back', rules.ticketBulkRule, { ids, action: 'unremind' }, 'at', 'Choose when.'],
  ['nobody to show', rules.inboxWhoseRule, { whose: 'people' }, 'people', 'Choose at least one.'],
])('refuses %s', (_, rule, value, path, message = expect.any(String)) => {
  // Exactly one failure is expected. Rows without a message accept whatever text comes with the
  // right path.
  expect(applyRule(rule, value)).toEqual({ ok: false, failures: [{ path, message }] });
});
