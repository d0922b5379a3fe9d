/*
 * Checks what is told about the quick replies a text box showed: one outcome for a set, however
 * many things happen to it. Each row of the table acts on a set that is already followed and lists
 * the reports expected; the last test covers taking call notices out of a set.
 */
import { expect, test } from 'vitest';
import type { QuickReplySet } from '#shared/records/quick-replies.ts';
import type { QuickReplyOutcome } from '#shared/rules/quick-replies.ts';
import { dropCallNoticeItems, setReports } from './set-reports.ts';

const setOf = (id: string, ...texts: string[]): QuickReplySet => ({
  id,
  place: 'chat',
  items: texts.map((text) => ({ kind: 'phrase', ref: text, text })),
  offer: false,
  save: null,
});

type Reports = ReturnType<typeof setReports>;
/**
 * Follows set 'a' first, with 'On it.' in slot 0 and 'Yes' in slot 1, and keeps each report as id,
 * ending, slot and how.
 */
const toldAfter = (go: (reports: Reports) => void) => {
  const told: [string, QuickReplyOutcome['ended'], number | null, QuickReplyOutcome['how']][] = [];
  const reports = setReports((id, { ended, took, how }) => told.push([id, ended, took, how]));
  reports.follow(setOf('a', 'On it.', 'Yes'));
  go(reports);
  return told;
};

// In 'the next message', slot 0 was taken but not sent, so following 'b' ends 'a' as ignored and
// forgets the slot. 'No' is then sent without `took`, so 'b' is ignored too, although the text
// matches.
test.each<[what: string, go: (reports: Reports) => void, told: unknown[]]>([
  ['a text sent as it was', (r) => (r.took(0), r.sent('on it')), [['a', 'used', 0, 'as_is']]],
  ['a text sent without them', (r) => r.sent('Hello'), [['a', 'ignored', null, null]]],
  ['closed and then sent', (r) => (r.dismiss(), r.sent('Hello')), [['a', 'dismissed', null, null]]],
  ['a reaction', (r) => (r.used(1), r.follow(null)), [['a', 'used', 1, null]]],
  [
    'the next message',
    (r) => (r.took(0), r.follow(setOf('b', 'No')), r.sent('No')),
    [
      ['a', 'ignored', null, null],
      ['b', 'ignored', null, null],
    ],
  ],
  ['the same set again', (r) => r.follow(setOf('a', 'On it.')), []],
])('%s is told once', (_, go, told) => {
  expect(toldAfter(go)).toEqual(told);
});

test('a set that only announces a call is none', () => {
  expect(dropCallNoticeItems(setOf('a', 'Ben started a call.'))).toMatchObject({ id: null, items: [] });
  expect(dropCallNoticeItems(setOf('a', 'Ben started a call.', 'Yes')).id).toBe('a');
});
