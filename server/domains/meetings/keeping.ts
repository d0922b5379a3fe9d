/**
 * How long meetings are kept: their sound for a month, and what was said for as long as the settings say. When that is deleted, the sound
 * goes too: the same words are in it.
 */
import { fromNow, now } from '#server/core/clock.ts';
import { all, run, type Sql, sql, update } from '#server/core/database.ts';
import { removeFile } from '#server/core/files.ts';
import { repeatingJob } from '#server/core/jobs.ts';
import { settings } from '#server/core/settings.ts';
import { dropDrafts } from '#server/domains/work/public/meeting-tasks.ts';
import { DAY_MS } from '#shared/vocabulary/durations.ts';
import { type MeetingRow, tellOfMeeting } from './meetings.ts';

export const beginForgetting = repeatingJob('forget-old-meetings', DAY_MS, () => {
  const { soundDays, wordsDays } = settings.meetings;
  for (const meeting of endedBefore(soundDays, hasOldSound)) forgetSound(meeting);
  if (wordsDays > 0)
    for (const meeting of endedBefore(wordsDays, sql`transcriptDeletedAt is null`)) forgetWords(meeting);
});

/** As long as it waits to be written down, its words stand nowhere else. */
const isOldSound = sql`fileId is not null and state <> 'waiting'`;
const hasOldSound = sql`summaryStatus <> 'pending'
  and exists (select 1 from meetingPieces where meetingId = meetings.id and ${isOldSound})`;

const endedBefore = (days: number, which: Sql) =>
  all<MeetingRow>(sql`select * from meetings where endedAt < ${fromNow(-days * DAY_MS)} and ${which}`);

/** Part of a write. */
function forgetSound(meeting: MeetingRow): void {
  const files = all<{ fileId: string }>(
    sql`select fileId from meetingPieces where meetingId = ${meeting.id} and ${isOldSound}`,
  );
  for (const { fileId } of files) removeFile(fileId);
  update('meetings', { audioDeletedAt: now() }, sql`id = ${meeting.id}`);
  tellOfMeeting(meeting);
}

/** What people promised there, and tasks that nobody but the host has seen, hold the same words. */
const WITH_WORDS = [
  sql`meetingLines`,
  sql`meetingNotes`,
  sql`meetingSummaries`,
  sql`meetingPromises`,
  sql`meetingTroubles`,
];

/** Part of a write. What was posted stays where it was posted. */
function forgetWords(meeting: MeetingRow): void {
  const { id, summaryStatus } = meeting;
  for (const table of WITH_WORDS) run(sql`delete from ${table} where meetingId = ${id}`);
  dropDrafts(id);
  update('meetingPieces', { state: 'dropped' }, sql`meetingId = ${id} and state = 'waiting'`);
  forgetSound(meeting);
  const isApproved = summaryStatus === 'approved';
  update(
    'meetings',
    { transcriptDeletedAt: now(), summaryStatus: isApproved ? 'approved' : 'none' },
    sql`id = ${id}`,
  );
  tellOfMeeting(meeting);
}
