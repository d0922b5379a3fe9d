/*
 * Checks the rows, their titles, the summed counts and the reasons on hand-built groups, without
 * rendering anything.
 */
import { expect, test } from 'vitest';
import type { ReviewGroup, ReviewItem } from '#shared/records/qimo-reviews.ts';
import {
  buildReviewRows,
  countRows,
  countsText,
  reviewRowReason,
  rowTitle,
  stripText,
} from './review-rows.ts';

/**
 * The cast lets a test pass kinds outside the type and items without a ticket. One item object
 * fills all the places, so an item override such as uncertain applies to the whole count.
 */
const group = (
  kind: string,
  count: number,
  more: Partial<ReviewGroup> = {},
  item: Partial<ReviewItem> = {},
) =>
  ({
    kind,
    items: Array.from({ length: count }, () => item),
    more: false,
    rules: [],
    ...more,
  }) as ReviewGroup;

test('rows in their order, with what comes from elsewhere; unknown kinds count for nothing', () => {
  // Given out of order on purpose, with one unknown kind, one capped group and one empty one,
  // which still gets its row.
  const groups = [
    group('snoozed', 1),
    group('reminders', 2),
    group('of next year', 3),
    group('owners_unclear', 1),
    group('thanks', 100, { more: true }),
    group('drafts', 0),
  ];
  const rows = buildReviewRows({ groups }, 1, 2);
  expect(rows.map(rowTitle)).toEqual([
    '0 replies prepared',
    '100+ messages look finished',
    '1 routing suggestion',
    '1 ticket has no clear owner',
    '2 suggestions from the weekly check-in',
    '2 reminders you set',
    '1 ticket snoozed',
  ]);
  const counts = countRows(rows);
  // Ready is 0 + 100 + 1, and the plus of the 100 carries over to the sum; decide is 1 + 2 and
  // watch is 2 + 1.
  expect(countsText(counts)).toBe('101+ ready to review · 3 need a decision · 3 watching');
  expect(stripText(1, counts)).toBe('1 needs attention now, 101+ ready to review, 3 need a decision');
  expect([countsText(countRows([])), stripText(0, countRows([]))]).toEqual(['Nothing to review', '']);
});

test.each([
  [
    group('spam', 2, {}, { uncertain: true }),
    'From senders your team marked as spam before. 2 left unticked for you to check.',
  ],
  [group('owners', 2, {}, { uncertain: true }), 'Each goes to whoever answered that sender before.'],
  [group('snoozed', 1, {}, { at: null }), 'They come back by themselves, or when the customer writes.'],
  [group('reminders', 1, {}, { at: '2027-03-02T09:05:00' }), 'Next Tue, Mar 2, 9:05 AM.'],
  [group('waiting_customer', 0), 'Oldest first.'],
])('why a row is there: %#', (its, reason) => {
  // The time may be formatted with a narrow no-break space before AM, which the expected text
  // writes as a plain space.
  expect(reviewRowReason({ kind: its.kind, group: its }).replace('\u202f', ' ')).toBe(reason);
});
