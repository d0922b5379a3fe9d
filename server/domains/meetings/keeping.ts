/**
 * How long meetings are kept: their sound for a month, and what was said for as long as the settings say. When that is deleted, the sound
 * goes too: the same words are in it.
 */
import { fromNow, now } from '#server/core/clock.ts';
import { all, get, run, type Sql, sql, update, write } from '#server/core/database.ts';
import { removeFile } from '#server/core/files.ts';
import { dueJob, scheduleIn } from '#server/core/jobs.ts';
import { settings } from '#server/core/settings.ts';
import { dropDrafts } from '#server/domains/work/public/meeting-tasks.ts';
import { type MeetingRow, tellOfMeeting } from './meetings.ts';

const A_DAY = 24 * 60 * 60_000;

const forgetOldMeetings = dueJob('forget-old-meetings', () => {
  const { soundDays, wordsDays } = settings.meetings;
  for (const meeting of endedBefore(soundDays, hasOldSound)) forgetSound(meeting);
  if (wordsDays > 0)
    for (const meeting of endedBefore(wordsDays, sql`transcriptDeletedAt is null`)) forgetWords(meeting);
  scheduleIn(forgetOldMeetings, A_DAY, {});
});

/** As long as it waits to be written down, its words stand nowhere else. */
const isOldSound = sql`fileId is not null and state <> 'waiting'`;
const hasOldSound = sql`summaryStatus <> 'pending'
  and exists (select 1 from meetingPieces where meetingId = meetings.id and ${isOldSound})`;

const endedBefore = (days: number, which: Sql) =>
  all<MeetingRow>(sql`select * from meetings where endedAt < ${fromNow(-days * A_DAY)} and ${which}`);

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

/** Looks once a day, however often the server starts. */
export function beginForgetting(): void {
  const waits = get(sql`select 1 from jobs where job = ${forgetOldMeetings.name}`);
  if (!waits) write(() => scheduleIn(forgetOldMeetings, A_DAY, {}));
}
