/*
 * Checks when a ticket counts as held by a colleague; each row after the first changes one thing
 * that turns the answer to null.
 */
import { expect, test } from 'vitest';
import { heldByOther } from './tickets.ts';

const assignee = { membershipId: 'ann', name: 'Ann' };
const ticket = { internal: true, automatic: false, status: 'needs_reply', assignee } as const;

test.each([
  ['an open internal ticket', ticket, 'bob', assignee],
  ['their own', ticket, 'ann', null],
  ['a waiting one', { ...ticket, status: 'waiting' as const }, 'bob', null],
  ['a customer’s', { ...ticket, internal: false }, 'bob', null],
  ['an automatic one', { ...ticket, automatic: true }, 'bob', null],
  ['one that nobody has', { ...ticket, assignee: null }, 'bob', null],
  ['any, when the member is not known', ticket, undefined, null],
])('tells who else has %s', (_, given, membershipId, holder) => {
  // Compares by identity, so the ticket's own assignee object must come back, not a copy.
  expect(heldByOther(given, membershipId)).toBe(holder);
});
