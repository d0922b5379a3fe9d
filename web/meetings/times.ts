/** Times, minutes and names of meetings in words. */

import type {
  MeetingListRow,
  MeetingPause,
  MinutesAllowance,
  SibboMeeting,
} from '#shared/records/meetings.ts';
import { DAY_MS } from '#shared/vocabulary/durations.ts';
import { hoursText } from '#web/foundation/countdown.tsx';
import {
  atNoon,
  formatNumber,
  longWeekdayText,
  shortDayText,
  shortTimeText,
} from '#web/foundation/format.ts';
import { translate, withCommas } from '#web/foundation/words.ts';

/** 9:05, or 1:00:00 */
export const durationClock = (seconds: number): string => hoursText(Math.max(0, Math.floor(seconds)));

/** "Tue, Mar 3", for a day such as 2026-03-03. */
export const dueDayText = (day: string): string => shortDayText(atNoon(day));

/** How long it was recorded so far, without its pauses. */
export function recordedSeconds(
  { announcement, endedAt, pauses }: Pick<SibboMeeting, 'announcement' | 'endedAt' | 'pauses'>,
  now = Date.now(),
): number {
  // Recording counts from the announcement, so without one there is nothing to count.
  if (!announcement.announcedAt) return 0;
  const from = Date.parse(announcement.announcedAt);
  const to = endedAt ? Date.parse(endedAt) : now;
  // A pause counts only for the part that lies between start and end; one that is still open runs
  // on to `to`. Announced at 10:00 and now 10:30, a pause from 9:55 to 10:05 takes 5 minutes and
  // one open since 10:20 takes 10, which leaves 15 minutes, or 900 seconds.
  const paused = pauses.reduce((sum, pause) => {
    const end = pause.to ? Math.min(Date.parse(pause.to), to) : to;
    return sum + Math.max(0, end - Math.max(Date.parse(pause.from), from));
  }, 0);
  return Math.max(0, to - from - paused) / 1000;
}

export function recordedWords(seconds: number): string {
  if (seconds < 30) return translate('Less than a minute recorded');
  // From 30 seconds on it rounds to the nearest minute: 89 seconds give 1, 90 give 2.
  const n = Math.max(1, Math.round(seconds / 60));
  return n === 1 ? translate('1 minute recorded') : translate('{n} minutes recorded', { n });
}

export const pauseLine = ({ from, to }: Pick<MeetingPause, 'from' | 'to'>): string =>
  to
    ? translate('Paused from {from} to {to}', { from: shortTimeText(from), to: shortTimeText(to) })
    : translate('Paused since {from}', { from: shortTimeText(from) });

/** In the live step and once the meeting is saved. */
export const quietPauseLine = (pause: Pick<MeetingPause, 'from' | 'to'>): string =>
  pause.to
    ? translate('Paused from {from} to {to}, nothing recorded', {
        from: shortTimeText(pause.from),
        to: shortTimeText(pause.to),
      })
    : pauseLine(pause);

export function minutesHeadline({ over, left, total }: MinutesAllowance): string {
  if (over) return translate('You have used all your Sibbo minutes for this month.');
  return translate('{left} of {total} Sibbo minutes left this month', {
    left: formatNumber(left),
    total: formatNumber(total),
  });
}

export const minutesUsedLine = ({ used, total }: MinutesAllowance): string =>
  translate('Used {used} of your {total} Sibbo minutes this month', {
    used: formatNumber(used),
    total: formatNumber(total),
  });

/** What a meeting in the list still has to say for itself. */
export function meetingRowState({ meeting, posted }: MeetingListRow): string | null {
  // The order matters: a deleted transcript silences the row only where there is no summary, and
  // must be tested before the plain 'none', which would say that no sound came in. What is left
  // after 'draft' is called posted or approved.
  const { summaryStatus, transcriptDeletedAt } = meeting;
  if (summaryStatus === 'none' && transcriptDeletedAt) return null;
  if (summaryStatus === 'pending') return translate('Sibbo is writing the summary');
  if (summaryStatus === 'failed') return translate('No summary');
  if (summaryStatus === 'none') return translate('No sound received');
  if (summaryStatus === 'draft') return null;
  return posted ? translate('Posted') : translate('Approved');
}

export const startOfMeeting = ({ announcement, createdAt }: SibboMeeting): string =>
  announcement.announcedAt ?? createdAt;

/**
 * Five names give two shown and 3 more; a single name gives 0 more, not -1.
 */
export const splitClientNames = (names: readonly string[], most = 2) => ({
  shown: withCommas(names.slice(0, most)),
  more: Math.max(0, names.length - most),
});

export function clientNamesText(names: readonly string[]): string {
  const { shown, more } = splitClientNames(names);
  return more > 0 ? `${shown} +${formatNumber(more)}` : shown;
}

/**
 * Copies the date first, as `setHours` changes the one it is called on.
 */
const noonOf = (date: Date) => new Date(date).setHours(12, 0, 0, 0);

/** `today`: such as 2026-11-03. */
export function approveMeetingWords(at: string, today: string, now = new Date()): string {
  const held = new Date(at);
  const day = new Date(atNoon(today));
  // Noon to noon counts calendar days and not hours: a meeting at 23:50 on 2 November is one day
  // back on 3 November, even ten minutes later. Rounding takes up the hour that a clock change
  // adds or removes. A `today` that gives no valid date falls back to `now`.
  const days = Math.round((noonOf(Number.isNaN(day.getTime()) ? now : day) - noonOf(held)) / DAY_MS);
  if (days <= 0) return translate("Approve the summary of today's meeting");
  if (days === 1) return translate("Approve the summary of yesterday's meeting");
  // Stops at six days back: at seven, the weekday would be the same as today's.
  if (days < 7) return translate("Approve the summary of {day}'s meeting", { day: longWeekdayText(at) });
  return translate('Approve the summary of the meeting on {date}', { date: shortDayText(at) });
}
