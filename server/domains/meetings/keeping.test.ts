/*
 * Lets the forgetting job run on two days over one ended meeting, with other limits each time. The
 * first day only sound is old enough, the second day the words are. The job reads the settings
 * anew at each run, so they are changed between the days. Results are read from the tables and
 * through the routes that people use.
 */
import { randomUUID } from 'node:crypto';
import { expect, test } from 'vitest';
import { now } from '#server/core/clock.ts';
import { all, get, insert, sql, write } from '#server/core/database.ts';
import { jobs } from '#server/core/jobs.ts';
import { settings } from '#server/core/settings.ts';
import { openTestServer, passTime } from '#server/core/testing.ts';
import type { MeetingLive, TranscriptView } from '#shared/records/meetings.ts';
import { DAY_MS } from '#shared/vocabulary/durations.ts';
import { beginForgetting } from './keeping.ts';
import { makeMeeting } from './public/testing.ts';

test('old sound goes once it is written down, and words go with all that came of them', async () => {
  const server = openTestServer();
  const ann = server.join(server.organization(), 'Ann Lee', 'owner');
  const { organizationId, membershipId: personId } = ann;
  // Sound stays while a summary is pending, so the meeting needs another status for the first day
  // to remove anything.
  const id = makeMeeting(ann, { endedAt: now(), summaryStatus: 'approved' });
  const path = `/sibbo/meetings/${id}`;
  write(() => {
    ['written', 'waiting'].forEach((state, seq) => {
      const fileId = randomUUID();
      insert('files', { id: fileId, organizationId, name: state, size: 1, createdAt: now() });
      const piece = { meetingId: id, seq, state, fileId, type: 'audio/webm', seconds: 10 };
      insert('meetingPieces', { ...piece, fromAt: now(), toAt: now() });
    });
    insert('meetingLines', { meetingId: id, seq: 0, at: now(), pieceSeq: 0, text: 'So.', label: 'Speaker' });
    insert('meetingPromises', { id: 'one', organizationId, meetingId: id, personId, text: 'Call Ann' });
  });
  const files = () => all<{ name: string }>(sql`select name from files`).map(({ name }) => name);
  const promises = async () => (await ann.ask<{ data: unknown[] }>('GET', '/sibbo/promises')).body.data;
  settings.meetings.soundDays = 0;
  beginForgetting();
  const stop = jobs.start?.();
  const oneDay = async () => {
    // The extra second matters because a meeting must have ended before the limit, not at it:
    // after two such days it is two days and two seconds old, just past a `wordsDays` of 2.
    passTime(DAY_MS + 1000);
    // Nothing here tells when the job is done, so it gets a moment of real time.
    await new Promise((resolve) => setTimeout(resolve, 50));
  };
  await oneDay();
  expect([files(), (await promises()).length]).toEqual([['waiting'], 1]);

  // Nobody is to hear what nobody may read any more.
  settings.meetings.soundDays = 30;
  // At 30 days this sound is far too young to go by its own age, so only the deleting of words can
  // take it.
  write(() => {
    insert('files', { id: 'kept', organizationId, name: 'kept', size: 1, createdAt: now() });
    const piece = {
      meetingId: id,
      seq: 2,
      state: 'written',
      fileId: 'kept',
      type: 'audio/webm',
      seconds: 10,
    };
    insert('meetingPieces', { ...piece, fromAt: now(), toAt: now() });
  });
  settings.meetings.wordsDays = 2;
  await oneDay();
  stop?.();
  // The waiting sound goes as well, since its piece is marked as dropped before files are removed.
  expect([files(), await promises(), get(sql`select 1 from meetingLines`)]).toEqual([[], [], undefined]);
  expect((await ann.ask<TranscriptView>('GET', `${path}/transcript`)).body).toMatchObject({
    deletedAt: expect.any(String),
    lines: [],
  });
  expect((await ann.ask<MeetingLive>('GET', `${path}/live`)).body.meeting.summaryStatus).toBe('approved');
});
