/*
 * Drives the meeting routes through a test server as one owner, with a clock that `passTime` moves
 * on by hand. `begin` opens a meeting and hands back closures bound to its path, so each test
 * reads as a timeline of presses, pieces of sound and looks at the result. The tests share the
 * server, the account and the settings, and their order matters: the first counts all stored
 * files, and the last relies on minutes that earlier ones have used.
 */
import { beforeAll, expect, test } from 'vitest';
import { all, sql } from '#server/core/database.ts';
import { jobs } from '#server/core/jobs.ts';
import { settings } from '#server/core/settings.ts';
import { openTestServer, passTime } from '#server/core/testing.ts';
import type { ChangedMeeting, MeetingListRow, MeetingLive, SentPiece } from '#shared/records/meetings.ts';
import { sibboMeetingRule } from '#shared/rules/meeting-records.ts';
import { MINUTE_MS } from '#shared/vocabulary/durations.ts';

const server = openTestServer();
const ann = server.join(server.organization(), 'Ann Lee', 'owner');
beforeAll(async () => {
  await ann.ask('PATCH', '/ketto-ai', { enabled: true });
});

/**
 * Gives each meeting its own client key, since the same key leads back to the same meeting.
 */
let keys = 0;

async function begin() {
  const key = `test-meeting-${keys++}`;
  const started = await ann.ask<ChangedMeeting>('POST', '/sibbo/meetings', { clientKey: key });
  expect(started.status).toBe(200);
  const { id } = started.body.meeting;
  // A repeated request with the same key must find the first meeting, not open a second one.
  const again = await ann.ask<ChangedMeeting>('POST', '/sibbo/meetings', { clientKey: key });
  expect(again.body.meeting.id).toBe(id);
  const path = `/sibbo/meetings/${id}`;
  const press = async (what: string, ago?: number) =>
    (await ann.ask<ChangedMeeting>('POST', `${path}/${what}`, ago === undefined ? undefined : { ago })).body
      .meeting;
  // Each piece claims ten seconds, whatever its single byte holds. With `ago` null the header is
  // left out, and `more` comes last so that it can replace any header before it.
  const send = async (seq: number, ago: number | null, more: Record<string, string> = {}) => {
    const answer = await server.fetch(`/api/v1${path}/audio`, {
      method: 'POST',
      headers: {
        authorization: `Bearer ${ann.token}`,
        'x-ketto-request': '1',
        'content-type': 'audio/webm',
        'x-audio-seq': String(seq),
        'x-audio-seconds': '10.0',
        ...(ago !== null && { 'x-audio-ago': String(ago) }),
        ...more,
      },
      body: new Uint8Array([seq]),
    });
    const body = (await answer.json()) as SentPiece & { error: { code: string; message: string } };
    // A refusal has an error and no result, so `code` is then its message; otherwise it is what
    // became of the piece.
    return { status: answer.status, code: body.error?.message ?? body.result.status, meeting: body.meeting };
  };
  const live = async () => (await ann.ask<MeetingLive>('GET', `${path}/live`)).body;
  return { id, path, press, send, live };
}

test('what was recorded before a pause or the end counts, however late it comes', async () => {
  const { id, press, send, live } = await begin();
  // Nothing has been announced yet, so no sound is taken.
  expect(await send(1, 0)).toMatchObject({ status: 409, code: expect.stringContaining('ended') });
  await press('announcement');
  passTime(2 * MINUTE_MS);
  // Counted in seconds from the announcement, it is 120 now, so the pause begins at 90. The resume
  // comes at 240, which makes 150 seconds; the precision of -3 allows half a second either way.
  expect((await press('pause', 30)).state).toBe('paused');
  passTime(2 * MINUTE_MS);
  const { pauses } = await press('resume');
  expect(Date.parse(pauses[0]?.to ?? '') - Date.parse(pauses[0]?.from ?? '')).toBeCloseTo(150_000, -3);
  // Recorded before the pause, within it, and after it, by a device that was offline.
  expect((await send(4, 160)).code).toBe('stored');
  expect((await send(20, 60)).code).toBe('dropped_paused');
  passTime(MINUTE_MS);
  // At 300 seconds, a piece that ended 45 seconds ago covers 245 to 255, which is after the resume
  // at 240.
  expect((await send(240, 45)).code).toBe('stored');
  expect((await send(240, 45)).code).toBe('duplicate');
  expect((await press('end', 30)).state).toBe('ended');
  // The end was set back to 270. This piece stopped at 264 and still counts, while the next one
  // stopped at 295 and is refused.
  expect((await send(241, 36)).code).toBe('stored');
  expect(await send(300, 5)).toMatchObject({ status: 409, code: 'This meeting has ended.' });
  const { meeting } = await live();
  expect(meeting).toMatchObject({
    billableSeconds: 30,
    billedMinutes: 1,
    summaryStatus: 'pending',
    endedBy: 'host',
  });
  expect(sibboMeetingRule.parse(meeting)).toEqual(meeting);
  // The piece dropped in the pause keeps a row but no file, hence four rows and three files. The
  // duplicate and the refused pieces add neither.
  expect(all(sql`select 1 from meetingPieces where meetingId = ${id}`)).toHaveLength(4);
  expect(all(sql`select 1 from files`)).toHaveLength(3);
});

test('where two devices record, one that stops by itself pauses nothing, and a pressed pause counts for both', async () => {
  const { path, press, send, live } = await begin();
  const [laptop, phone] = ['the laptop', 'the phone'];
  const stops = async (device: string, ago: number) =>
    (await ann.ask<ChangedMeeting>('POST', `${path}/pause`, { ago, device, byItself: true })).body.meeting;
  const from = (device: string) => ({ 'x-audio-device': device, 'x-audio-going-on': '1' });
  await press('announcement');
  passTime(MINUTE_MS);
  await send(50, 0, from(laptop));
  await send(50, 4, from(phone));
  expect((await stops(laptop, 2)).state).toBe('live');
  // The phone has no line, so nobody seems to record any more, until it has one again.
  passTime(MINUTE_MS);
  // The phone was last heard a minute ago, so it no longer keeps the meeting live when the laptop
  // stops.
  expect((await stops(laptop, 20)).state).toBe('paused');
  // The phone had recorded on, so the pause that nobody pressed is taken back altogether, not just
  // closed.
  expect(await send(110, 5, from(phone))).toMatchObject({
    code: 'stored',
    meeting: { state: 'live', pauses: [] },
  });
  passTime(MINUTE_MS);
  expect((await press('pause', 30)).state).toBe('paused');
  expect((await send(170, 5, from(phone))).code).toBe('dropped_paused');
  expect((await live()).meeting.pauses).toMatchObject([{ to: null, byItself: false }]);
});

test('fifteen quiet minutes end a meeting, and so do four hours', async () => {
  const stop = jobs.start?.();
  // `passTime` only moves the clock, so the jobs need a moment to do their work.
  const settled = () => new Promise((resolve) => setTimeout(resolve, 50));
  const [quiet, long] = [await begin(), await begin()];
  await quiet.press('announcement');
  await long.press('announcement');
  // A paused meeting is not ended for silence, so this one lasts until the longest time.
  await long.press('pause');
  passTime(11 * MINUTE_MS);
  expect((await quiet.live()).meeting.autoEnd).toMatchObject({ reason: 'silence', warning: true });
  passTime(5 * MINUTE_MS);
  await settled();
  const { meeting } = await quiet.live();
  expect(meeting).toMatchObject({ state: 'ended', endedBy: 'silence', summaryStatus: 'none' });
  // No sound ever came, so the meeting ends back at its announcement, not when the silence was
  // noticed.
  expect(meeting.endedAt).toBe(meeting.announcement.announcedAt);
  // 16 minutes have passed already, and 15 times 15 more make 241, just over four hours.
  for (let left = 15; left > 0; left--) {
    passTime(15 * MINUTE_MS);
    await settled();
  }
  expect((await long.live()).meeting).toMatchObject({ state: 'ended', endedBy: 'max_length' });
  const { body } = await ann.ask<{ meetings: MeetingListRow[] }>('GET', '/sibbo/meetings');
  expect(body.meetings.map((row) => row.meeting.id)).toContain(long.id);
  stop?.();
});

test('without minutes a new meeting is refused, and one that runs goes on', async () => {
  // The first test has billed one minute to this organization, so a total of 1 is used up.
  settings.meetings.minutes = 1;
  const { status, body } = await ann.ask<{ error: { code: string } }>('POST', '/sibbo/meetings', {
    clientKey: 'one-too-many',
  });
  expect([status, body.error.code]).toEqual([409, 'quota_exceeded']);
  expect((await ann.ask('GET', '/sibbo/meetings/status')).body).toMatchObject({
    available: true,
    minutes: { over: true, left: 0, total: 1 },
  });
  // Zero means no limit.
  settings.meetings.minutes = 0;
});
