/*
 * Checks when neighbouring messages join, when one still being sent joins the last, and at which
 * place the line above new messages falls.
 */
import { expect, test } from 'vitest';
import { messageWith } from '../testing.tsx';
import { continuesMessage, continuesWithPending, listed } from './grouping.ts';

/**
 * A time without a zone is read as local time, so 23:59:30 and 00:00:10 lie on two local days
 * wherever the tests run. They are 40 seconds apart, so only the change of day can part them.
 */
const at = (time: string) => new Date(`2026-03-02T${time}`).toISOString();
const said = (time: string, more = {}) => messageWith({ at: at(time), ...more });
const app = (id: string) => ({ author: null, app: { id, name: id } });

test.each([
  ['4 minutes 59 later', said('10:00:00'), said('10:04:59'), true],
  ['5 minutes later', said('10:00:00'), said('10:05:00'), false],
  [
    'across midnight',
    said('23:59:30'),
    { ...said('00:00:10'), at: new Date(2026, 2, 3, 0, 0, 10).toISOString() },
    false,
  ],
  ['after a deleted one', said('10:00', { deleted: true }), said('10:01'), false],
  ['after an e-mail', said('10:00', { kind: 'email' }), said('10:01'), false],
  ['the same app', said('10:00', app('crm')), said('10:01', app('crm')), true],
  ['two apps', said('10:00', app('crm')), said('10:01', app('till')), false],
  ['nobody known', said('10:00', { author: null }), said('10:01', { author: null }), false],
  ['the first', undefined, said('10:01'), false],
])('messages stand together: %s', (_what, previous, message, expected) => {
  expect(continuesMessage(previous, message)).toBe(expected);
});

test('what the reader is sending goes on from their own message only', () => {
  expect(continuesWithPending(said('10:00'), 'ben', at('10:01'))).toBe(true);
  expect(continuesWithPending(said('10:00'), 'ann', at('10:01'))).toBe(false);
  expect(continuesWithPending(undefined, 'ben', at('10:01'))).toBe(false);
});

// The expected numbers are places in the list, not `seq`. With 1, the reader's own message 2 is
// passed over and message 3, at place 2, gets the line. With 0.5, message 1 is the first unread,
// but place 0 never carries a line. With 0 nothing is searched.
test.each([
  ['after what the reader knew', 1, [2]],
  ['not before the first row', 0.5, []],
  ['not for somebody new', 0, []],
])('the line above new messages: %s', (_what, readSeq, lines) => {
  const own = { membershipId: 'ann', name: 'Ann', guest: false, developer: false };
  const messages = [
    said('10:00', { seq: 1 }),
    said('10:01', { seq: 2, author: own }),
    said('10:02', { seq: 3 }),
  ];
  const rows = listed(messages, readSeq, 'ann');
  expect(rows.flatMap(({ isFirstUnread }, place) => (isFirstUnread ? place : []))).toEqual(lines);
});
