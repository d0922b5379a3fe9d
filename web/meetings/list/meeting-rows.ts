import type { MeetingListRow } from '#shared/records/meetings.ts';
import { DAY_MS } from '#shared/vocabulary/durations.ts';

const endOf = ({ meeting: { endedAt, createdAt } }: MeetingListRow) => Date.parse(endedAt ?? createdAt);

/** Meetings that are over: first the summaries that wait for approval, the oldest of them first, then the latest. */
export function meetingRows(all: readonly MeetingListRow[]) {
  const over = all.filter(({ meeting }) => meeting.state === 'ended' && meeting.announcement.announcedAt);
  const isDraft = ({ meeting }: MeetingListRow) => meeting.summaryStatus === 'draft';
  const waiting = over.filter(isDraft).toSorted((one, other) => endOf(one) - endOf(other));
  const others = over.filter((row) => !isDraft(row)).toSorted((one, other) => endOf(other) - endOf(one));
  return { rows: [...waiting, ...others], waiting };
}

/** In a room: it goes on, or was left in the middle. */
export const isOpen = ({ meeting }: MeetingListRow): boolean =>
  meeting.source === 'in_person' &&
  meeting.state !== 'ended' &&
  meeting.announcement.announcedAt !== null &&
  Date.now() - Date.parse(meeting.createdAt) < DAY_MS;

const AWAY_MS = 60_000;

/** Nothing has come of it for a minute: its device may be gone, so another one may go on with it. */
export const meetingLeftOpen = (all: readonly MeetingListRow[]): MeetingListRow | undefined =>
  all.find(
    (row) => isOpen(row) && Date.now() - Date.parse(row.heardFromAt ?? row.meeting.createdAt) > AWAY_MS,
  );
