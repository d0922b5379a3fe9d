import type { MeetingListRow } from '#shared/records/meetings.ts';

const endOf = ({ meeting: { endedAt, createdAt } }: MeetingListRow) => Date.parse(endedAt ?? createdAt);

/** Meetings that are over: first the summaries that wait for approval, the oldest of them first, then the latest. */
export function meetingRows(all: readonly MeetingListRow[]) {
  const over = all.filter(({ meeting }) => meeting.state === 'ended' && meeting.announcement.announcedAt);
  const isDraft = ({ meeting }: MeetingListRow) => meeting.summaryStatus === 'draft';
  const waiting = over.filter(isDraft).toSorted((one, other) => endOf(one) - endOf(other));
  const others = over.filter((row) => !isDraft(row)).toSorted((one, other) => endOf(other) - endOf(one));
  return { rows: [...waiting, ...others], waiting };
}

const AWAY_MS = 60_000;
const A_DAY = 24 * 60 * 60_000;

/** A meeting that goes on, and of which nothing has come for a minute: its device may be gone, so another one may go on with it. */
export const meetingLeftOpen = (
  all: readonly MeetingListRow[],
  now = Date.now(),
): MeetingListRow | undefined =>
  all.find(
    ({ meeting, heardFromAt }) =>
      meeting.state !== 'ended' &&
      meeting.announcement.announcedAt !== null &&
      now - Date.parse(meeting.createdAt) < A_DAY &&
      now - Date.parse(heardFromAt ?? meeting.createdAt) > AWAY_MS,
  );
