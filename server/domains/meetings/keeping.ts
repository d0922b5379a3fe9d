/** How long meetings are kept: their sound for a month, and what was said for as long as the settings say. */
import { fromNow, now } from '#server/core/clock.ts';
import { all, get, run, sql, update, write } from '#server/core/database.ts';
import { removeFile } from '#server/core/files.ts';
import { dueJob, scheduleIn } from '#server/core/jobs.ts';
import { settings } from '#server/core/settings.ts';
import { type MeetingRow, tellOfMeeting } from './meetings.ts';

const A_DAY = 24 * 60 * 60_000;

const forgetOldMeetings = dueJob('forget-old-meetings', () => {
  const { soundDays, wordsDays } = settings.meetings;
  for (const meeting of endedBefore(soundDays, 'audioDeletedAt')) forgetSound(meeting);
  if (wordsDays > 0)
    for (const meeting of endedBefore(wordsDays, 'transcriptDeletedAt')) forgetWords(meeting);
  scheduleIn(forgetOldMeetings, A_DAY, {});
});

const endedBefore = (days: number, still: 'audioDeletedAt' | 'transcriptDeletedAt') => {
  const isThere = still === 'audioDeletedAt' ? sql`audioDeletedAt is null` : sql`transcriptDeletedAt is null`;
  return all<MeetingRow>(
    sql`select * from meetings where endedAt < ${fromNow(-days * A_DAY)} and ${isThere}`,
  );
};

/** Part of a write. */
function forgetSound(meeting: MeetingRow): void {
  const files = all<{ fileId: string }>(
    sql`select fileId from meetingPieces where meetingId = ${meeting.id} and fileId is not null`,
  );
  for (const { fileId } of files) removeFile(fileId);
  update('meetings', { audioDeletedAt: now() }, sql`id = ${meeting.id}`);
  tellOfMeeting(meeting);
}

/** Part of a write. What was posted stays where it was posted. */
function forgetWords(meeting: MeetingRow): void {
  for (const table of [sql`meetingLines`, sql`meetingNotes`, sql`meetingSummaries`]) {
    run(sql`delete from ${table} where meetingId = ${meeting.id}`);
  }
  update('meetings', { transcriptDeletedAt: now(), summaryStatus: 'none' }, sql`id = ${meeting.id}`);
  tellOfMeeting(meeting);
}

/** Looks once a day, however often the server starts. */
export function beginForgetting(): void {
  const waits = get(sql`select 1 from jobs where job = ${forgetOldMeetings.name}`);
  if (!waits) write(() => scheduleIn(forgetOldMeetings, A_DAY, {}));
}
