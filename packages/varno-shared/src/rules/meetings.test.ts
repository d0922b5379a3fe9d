/*
 * Checks the request rules for meetings, the reading of stored meetings and notes, and the
 * clean-up of board plans. A table runs single values through `safeParse`, which reports a refusal
 * instead of throwing. The other tests use `parse` and look at what comes out, since those rules
 * replace or drop values rather than refuse them.
 */
import { expect, test } from 'vitest';
import { boardPlanRule, withoutLooseEnds } from './meeting-boards.ts';
import { liveNoteRule, sibboMeetingRule } from './meeting-records.ts';
import { meetingStartRule, promiseChangeRule, speakerNamingRule, summaryEditRule } from './meetings.ts';

const id = '11111111-2222-4333-8444-555555555555';
const emptySummary = { overview: '', decisions: [], nextSteps: [], openQuestions: [] };

// Rows differ from their neighbours in one point: seven characters are too few for a key and eight
// are enough. `SPEAKER  12` passes because case and the number of spaces do not matter.
test.each([
  ['a short key', meetingStartRule, { clientKey: 'abcdefg' }, false],
  ['a key with a full stop', meetingStartRule, { clientKey: 'abcdefg.h' }, false],
  ['a key', meetingStartRule, { clientKey: 'aB3_-567' }, true],
  ['a speaker', speakerNamingRule, { label: 'SPEAKER  12', membershipId: id }, true],
  ['no speaker’s number', speakerNamingRule, { label: 'Speaker', membershipId: id }, false],
  ['four digits', speakerNamingRule, { label: 'Speaker 1234', membershipId: id }, false],
  ['an empty decision', summaryEditRule, { ...emptySummary, decisions: [' '] }, false],
  ['an empty summary', summaryEditRule, emptySummary, true],
  ['no change', promiseChangeRule, {}, false],
  ['no ticket any more', promiseChangeRule, { ticketId: null }, true],
])('%s', (_, rule, value, isRight) => {
  expect(rule.safeParse(value).success).toBe(isRight);
});

test('what another version says otherwise is read as far as it can be', () => {
  const at = '2026-11-03T10:00:00.000Z';
  expect(liveNoteRule.parse({ n: 1, label: 'wish', text: 'Tea', seq: null, at }).label).toBe('note');
  // `startCheck` is there but malformed, so its `catch` makes it null. `processing` and `endedBy`
  // are absent and get their defaults.
  const meeting = sibboMeetingRule.parse({
    id,
    source: 'in_person',
    state: 'live',
    host: id,
    announcement: { text: '', announcedAt: null },
    acceptingAudio: false,
    createdAt: at,
    endedAt: null,
    pauses: [],
    billableSeconds: 0,
    billedMinutes: null,
    summaryStatus: 'none',
    startCheck: { reason: 5 },
  });
  expect(meeting).toMatchObject({
    processing: { pending: 0, retrying: 0, waiting: [], failed: [] },
    startCheck: null,
    endedBy: null,
  });
});

test('a board’s bars and arrows that lead to nothing are left out', () => {
  const bar = (number: number) => ({ label: 'May', value: 1, number });
  const plan = {
    title: 'Plan',
    decisions: [],
    actions: [],
    questions: [],
    risks: [],
    flow: {
      nodes: [
        { id: 'n1', label: 'Ask' },
        { id: 'n2', label: 'Do' },
      ],
      edges: [
        { from: 'n1', to: 'n2' },
        { from: 'n1', to: 'n8' },
      ],
    },
    charts: [
      { title: 'Sales', bars: [bar(0), bar(1), bar(9)] },
      { title: 'Nothing', bars: [bar(0), bar(9)] },
    ],
    timeline: [],
  };
  // A bar's `number` is an index into this list, so 0 and 1 stay and 9 goes. That leaves "Nothing"
  // with one bar, too few for a chart, and the whole chart goes.
  const right = withoutLooseEnds(boardPlanRule.parse(plan), ['480', '90']);
  expect(right.flow?.edges).toEqual([{ from: 'n1', to: 'n2' }]);
  expect(right.charts.map(({ bars }) => bars.length)).toEqual([2]);
  expect(boardPlanRule.safeParse({ ...plan, charts: [{ title: 'One', bars: [bar(0)] }] }).success).toBe(
    false,
  );
});
