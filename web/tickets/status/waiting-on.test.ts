/*
 * Table of cases for the badge text that tells whom a ticket waits on. A row gives the fields that
 * differ from a plain ticket, the reader's membership id and the expected text, where undefined
 * stands for no badge text at all.
 */
import { expect, test } from 'vitest';
import { waitingOnLabel } from './waiting-on.ts';

/**
 * One person in two roles: a colleague when 'ann' reads, oneself when 'ben' does.
 */
const ben = { membershipId: 'ben', name: 'Ben' };
const waiting = { status: 'waiting' };
const onBen = { waitingOn: { kind: 'member', person: ben } };

// The first two rows leave the status at 'needs_reply': an internal ticket held by a colleague
// gets its text even when it is not set to waiting.
test.each<[what: string, ticket: object, me: string, text: string | undefined]>([
  ['a colleague’s internal ticket', { internal: true, assignee: ben }, 'ann', 'Waiting on Ben'],
  ['one’s own internal ticket', { internal: true, assignee: ben }, 'ben', undefined],
  ['a customer’s ticket that a colleague has', { assignee: ben }, 'ann', undefined],
  ['an automatic e-mail', { ...waiting, ...onBen, automatic: true }, 'ann', undefined],
  ['a colleague', { ...waiting, ...onBen }, 'ann', 'Waiting on Ben'],
  ['oneself', { ...waiting, ...onBen }, 'ben', 'Waiting on you'],
  [
    'a client',
    { ...waiting, waitingOn: { kind: 'client' }, client: { name: 'Voss' } },
    'ann',
    'Waiting on client Voss',
  ],
  ['a client that was unlinked', { ...waiting, waitingOn: { kind: 'client' } }, 'ann', 'Waiting on client'],
  ['nobody in particular', waiting, 'ann', 'Waiting on customer'],
  [
    'nobody in particular, without a customer',
    { ...waiting, internal: true },
    'ann',
    'Waiting on team member',
  ],
])('waiting on %s', (_, ticket, me, text) => {
  // A ticket that would get no label by itself, so any text comes from what the row adds.
  const usual = { status: 'needs_reply', automatic: false, internal: false, assignee: null, waitingOn: null };
  // The row is spread last and so wins over the defaults.
  const label = waitingOnLabel(
    { ...usual, client: null, ...ticket } as Parameters<typeof waitingOnLabel>[0],
    me,
  );
  expect(label?.text).toBe(text);
  // A missing label counts as not being on the reader.
  expect(label?.onYou ?? false).toBe(text === 'Waiting on you');
});
