/*
 * Checks the order of the meeting list and the wording of times, with fixed clock times on one
 * day.
 */
import { expect, test } from 'vitest';
import type { MeetingListRow } from '#shared/records/meetings.ts';
import { approveMeetingWords, durationClock, recordedSeconds, recordedWords } from '../times.ts';
import { meetingRows } from './meeting-rows.ts';

const at = (clock: string) => `2026-11-03T${clock}:00.000Z`;
/**
 * Holds just the fields that sorting and filtering read, hence the cast. A null `announcedAt`
 * stands for a meeting that never began.
 */
const row = (id: string, ended: string, summaryStatus: string, announcedAt: string | null = at('08:00')) =>
  ({
    meeting: {
      id,
      state: 'ended',
      createdAt: at('08:00'),
      endedAt: at(ended),
      summaryStatus,
      announcement: { announcedAt },
    },
  }) as MeetingListRow;

test('drafts come first, the oldest of them on top, and a meeting that never began is not there', () => {
  const { rows, waiting } = meetingRows([
    row('approved', '12:00', 'approved'),
    row('late draft', '11:00', 'draft'),
    row('cancelled', '10:00', 'none', null),
    row('early draft', '09:00', 'draft'),
  ]);
  // The approved one ended last, yet drafts go before it.
  expect(rows.map(({ meeting }) => meeting.id)).toEqual(['early draft', 'late draft', 'approved']);
  expect(waiting).toHaveLength(2);
});

test('times of meetings in words', () => {
  // Below zero counts as zero; 545 seconds are 9 minutes and 5.
  expect([-5, 545, 3600].map(durationClock)).toEqual(['0:00', '9:05', '1:00:00']);
  expect([29, 30, 89, 120].map(recordedWords)).toEqual([
    'Less than a minute recorded',
    '1 minute recorded',
    '1 minute recorded',
    '2 minutes recorded',
  ]);
  const pause = (from: string, to: string | null) => ({ from: at(from), to: to && at(to) });
  const pauses = [pause('08:55', '09:10'), pause('09:50', null)] as never;
  const meeting = { announcement: { text: '', announcedAt: at('09:00') }, endedAt: at('10:00'), pauses };
  // Of the hour from 09:00, the first pause takes 10 minutes, as its part before the announcement
  // doesn't count, and the open one takes 10 up to the end.
  expect(recordedSeconds(meeting)).toBe(40 * 60);
  // Six days later the weekday is enough; after eight the date is given.
  expect(approveMeetingWords('2026-11-02T12:00:00Z', '2026-11-08')).toContain("Monday's meeting");
  expect(approveMeetingWords('2026-11-02T12:00:00Z', '2026-11-10')).toContain('the meeting on');
});
