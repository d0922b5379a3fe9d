/*
 * Sends synthetic sound through the server, ffmpeg and a local speech server, and compares the
 * transcript with what was played. The sound has one tone a second and the speech server answers
 * with the tones' names, so a missing, doubled or misplaced second shows up in the list. Tests
 * begin a meeting, move the clock on, send pieces dated back from then, and wait until nothing is
 * being written down. They share one host, one clock and one speech server, so a test that changes
 * how that server hears sets it back to `hearTones`.
 */
import { execFileSync } from 'node:child_process';
import { afterAll, beforeAll, expect, test, vi } from 'vitest';
import { nowInMs } from '#server/core/clock.ts';
import { all, get, sql, update, write } from '#server/core/database.ts';
import { jobs } from '#server/core/jobs.ts';
import { settings } from '#server/core/settings.ts';
import { openTestServer, passTime } from '#server/core/testing.ts';
import { startSpeechServer } from '#server/outside/speech/speech-server.ts';
import { hearTones, speakTones, toneName } from '#server/outside/speech/tones.ts';
import type { ChangedMeeting, MeetingLive } from '#shared/records/meetings.ts';
import { rowOf } from './meetings.ts';
import { keepPiece } from './pieces.ts';
import { quietPlace } from './quiet-place.ts';
import { isTellingApart } from './speakers.ts';
import { commandIn } from './spoken-commands.ts';
import { allWrittenDown, goOnWritingDown } from './writing-down.ts';

// Real programs read and write all this sound.
vi.setConfig({ testTimeout: 90_000 });
const server = openTestServer();
const ann = server.join(server.organization(), 'Ann Lee', 'owner');
const speech = await startSpeechServer();
afterAll(speech.stop);
/**
 * Without this nobody is woken when sound comes, and `allWrittenDown` would resolve at once with
 * nothing written.
 */
const stop = goOnWritingDown();
afterAll(stop);

beforeAll(async () => {
  settings.speech.url = speech.address;
  speech.hear(hearTones);
  await ann.ask('PATCH', '/ketto-ai', { enabled: true });
});

const RATE = 48_000;
const meeting = speakTones(50, RATE);

/** As a browser records it: `from` and `to` in seconds. */
function recorded(from: number, to: number): Uint8Array<ArrayBuffer> {
  // `slice` copies, so `samples.buffer` below holds just this stretch; with `subarray` it would be
  // the whole meeting. Seconds 20 to 30 are samples 960,000 to 1,440,000.
  const samples = meeting.slice(from * RATE, to * RATE);
  const parameters = `-v error -f s16le -ar ${RATE} -ac 1 -i - -c:a libopus -b:a 32k -f webm -`;
  return new Uint8Array(
    execFileSync('ffmpeg', parameters.split(' '), { input: new Uint8Array(samples.buffer) }),
  );
}

/** Browsers begin a piece before they end the last one, and on a busy computer need longer for it. */
const OVERLAPS = [0, 0.15, 0.9, 0.3, 1.6];

/**
 * One host begins all these meetings, and a host has one meeting for each key, so every test needs
 * a new one.
 */
let keys = 0;
async function begin() {
  const { body } = await ann.ask<ChangedMeeting>('POST', '/sibbo/meetings', {
    clientKey: `hearing-${keys++}`,
  });
  const { id } = body.meeting;
  const path = `/sibbo/meetings/${id}`;
  const press = async (what: string, ago = 0) =>
    (await ann.ask<ChangedMeeting>('POST', `${path}/${what}`, { ago })).body.meeting;
  // Recorded sound counts from the announcement, so it is pressed before the tests move the clock
  // and date pieces back.
  await press('announcement');
  // `ago` is how many seconds before now the piece ended, and `seconds` how long its sender says
  // it is. The recording itself may be longer, by the overlap with the piece before. `more` comes
  // last in the headers, so that a test can name a device.
  const send = async (
    seq: number,
    sound: Uint8Array<ArrayBuffer>,
    seconds: number,
    ago: number,
    more = {},
  ) => {
    const headers = {
      authorization: `Bearer ${ann.token}`,
      'x-ketto-request': '1',
      'content-type': 'audio/webm',
      'x-audio-seq': String(seq),
      'x-audio-seconds': seconds.toFixed(1),
      'x-audio-ago': String(ago),
      ...more,
    };
    const answer = await server.fetch(`/api/v1${path}/audio`, { method: 'POST', headers, body: sound });
    expect(answer.status).toBe(200);
  };
  const said = () =>
    all<{ text: string }>(sql`select text from meetingLines where meetingId = ${id} order by at, seq`).map(
      ({ text }) => text,
    );
  const live = async () => (await ann.ask<MeetingLive>('GET', `${path}/live`)).body;
  return { id, press, send, said, live };
}
/**
 * `to` is left out: `tones(20, 30)` are the ten names of seconds 20 to 29.
 */
const tones = (from: number, to: number) =>
  Array.from({ length: to - from }, (_, place) => toneName(from + place));

test('each second of a meeting is in the transcript once, wherever its pieces end', async () => {
  const { press, send, said, live } = await begin();
  passTime(60_000);
  const borders = [0, 9.4, 19.5, 29.35, 39.6, 50];
  for (const [place, to] of borders.slice(1).entries()) {
    // The third round sends piece 5 for 19.5 to 29.35, but its sound begins at 18.6, 0.9 seconds
    // early. What it repeats must not be written down again.
    const from = borders[place] ?? 0;
    await send(3 + place, recorded(from - (OVERLAPS[place] ?? 0), to), to - from, 50 - to);
    await allWrittenDown();
  }
  // Most words stand there while the meeting still goes on; the last bit may wait for a next piece
  // until the end is pressed.
  expect(said().length).toBeGreaterThan(30);
  await press('end');
  await allWrittenDown();
  expect(said()).toEqual(tones(0, 50));
  const { meeting: told } = await live();
  expect(told).toMatchObject({ state: 'ended', summaryStatus: 'draft' });
  expect(Math.abs(told.billableSeconds - 50)).toBeLessThan(2);
});

test('what comes late stands where it was said, and what was said in a pause does not stand there', async () => {
  const { press, send, said } = await begin();
  passTime(120_000);
  // The second half comes first. In between, somebody had pressed "Pause" for half a minute.
  await press('pause', 70);
  await press('resume', 40);
  // Counted back from now, the pause lasted from 70 to 40 seconds ago. Piece 80 is from 30 to 20
  // seconds ago and piece 4 from 85 to 75, so both count. Piece 60, from 60 to 50, lies within the
  // pause, and its tones 10 to 19 must be missing.
  await send(80, recorded(20, 30), 10, 20);
  await send(4, recorded(0, 10), 10, 75);
  await send(60, recorded(10, 20), 10, 50);
  await press('end');
  await allWrittenDown();
  expect(said()).toEqual([...tones(0, 10), ...tones(20, 30)]);
});

test('a moment that two pieces share is there once, also when the second one comes much later', async () => {
  const { press, send, said } = await begin();
  passTime(60_000);
  await send(3, recorded(0, 10), 10, 40);
  await press('end');
  await allWrittenDown();
  expect(said()).toEqual(tones(0, 10));
  // It is dated from 40 to 34 seconds ago, right after the first piece, but its sound starts 1.1
  // seconds earlier. The meeting has ended and its first ten tones are written, so the shared part
  // has to be recognized against lines that already stand there.
  await send(4, recorded(8.9, 16), 6, 34);
  await allWrittenDown();
  expect(said()).toEqual(tones(0, 16));
});

test('where two devices record one room, each word is there once and each minute counts once', async () => {
  const { press, send, said, live } = await begin();
  passTime(60_000);
  const [phone, laptop] = ['the phone', 'the laptop'].map((device) => ({ 'x-audio-device': device }));
  const began = performance.now();
  const piece = (seq: number, from: number, device = {}) => {
    const sound = recorded(from, from + 10);
    // Making and sending sound takes real time, which the server's clock counts, too. Adding it
    // keeps the pieces in place: one from second 15, sent two seconds after the start, ended 37
    // seconds ago.
    return send(seq, sound, 10, 50 - from + (performance.now() - began) / 1000, device);
  };
  // The laptop took over while the phone had no line; both call a piece their third.
  await piece(3, 0, phone);
  await allWrittenDown();
  await piece(3, 15, laptop);
  await allWrittenDown();
  await piece(4, 10, phone);
  // The laptop sends the same piece under the same number again. Phone and laptop cover 0 to 20
  // and 15 to 25, so 25 seconds count: neither the five they share nor the repeated ten are added.
  await piece(3, 15, laptop);
  await press('end');
  await allWrittenDown();
  expect(said()).toEqual(tones(0, 25));
  expect(Math.round((await live()).meeting.billableSeconds)).toBe(25);
});

test('after the end an engine that can tells who spoke, by one recording of all of it', async () => {
  const isAnn = (tone: string) => [0, 1, 2, 3, 8, 9, 10, 11].includes(Number(tone.slice(1)));
  settings.speech.model = 'one that tells speakers apart';
  // The engine calls Ann B, yet she is expected as Speaker 1: numbers follow who speaks first, not
  // the engine's letters.
  speech.hear(
    (samples, rate) =>
      hearTones(samples, rate).map((heard) => ({ ...heard, speaker: isAnn(heard.text) ? 'B' : 'A' })),
    { tellsSpeakers: true },
  );
  const { id, press, send } = await begin();
  passTime(60_000);
  await send(1, recorded(0, 6), 6, 50);
  // Somebody paused it meanwhile.
  await send(20, recorded(6, 12), 6, 30);
  await press('end');
  await allWrittenDown();
  // Set back only after everything is written, since speakers are told apart after the end.
  speech.hear(hearTones);
  const lines = all<{ text: string; label: string }>(
    sql`select text, label from meetingLines where meetingId = ${id} order by at`,
  );
  expect(lines).toEqual(
    tones(0, 12).map((text) => ({ text, label: isAnn(text) ? 'Speaker 1' : 'Speaker 2' })),
  );
});

test('the summary does not wait for an engine that hangs, and has its speakers once it answers', async () => {
  const answering = Promise.withResolvers<void>();
  settings.speech.model = 'one that hangs';
  speech.hear((samples, rate) => hearTones(samples, rate).map((heard) => ({ ...heard, speaker: 'A' })), {
    tellsSpeakers: true,
    hangs: answering.promise,
  });
  // Time alone does not start a summary; the jobs have to run to notice that the wait has been
  // long enough.
  const stopJobs = jobs.start?.();
  const { id, press, send, live } = await begin();
  passTime(60_000);
  await send(1, recorded(0, 6), 6, 40);
  await press('end');
  // `allWrittenDown` would not return here, as it also waits for the speakers, and the engine
  // answers only when `answering` is resolved.
  await vi.waitUntil(isTellingApart, 20_000);
  expect((await live()).summary).toBeNull();
  passTime(5 * 60_000);
  await vi.waitUntil(async () => (await live()).summary, 20_000);
  answering.resolve();
  // The summary is there already, so the higher revision shows that the late answer has reached
  // it.
  await vi.waitUntil(async () => (await live()).summary?.revision === 1, 20_000);
  stopJobs?.();
  speech.hear(hearTones);
  expect(get(sql`select distinct label from meetingLines where meetingId = ${id}`)).toEqual({
    label: 'Speaker 1',
  });
});

test('in a call each piece stands under the name of whoever spoke, also where two speak at once', async () => {
  const { id, press } = await begin();
  write(() => update('meetings', { source: 'varno_call' }, sql`id = ${id}`));
  passTime(60_000);
  // Goes to `keepPiece` directly, because `send` cannot say who spoke. Ann speaks from 44 to 40
  // seconds ago and Bo from 42 to 38, so they overlap for two seconds; their different tones show
  // whose words are whose.
  const say = (seq: number, from: number, secondsAgo: number, label: string) =>
    keepPiece(
      rowOf(id),
      {
        seq,
        seconds: 4,
        type: 'audio/webm',
        isGoingOn: true,
        speaker: {
          label,
          personId: label === 'Ann Lee' ? ann.membershipId : null,
          from: nowInMs() - (secondsAgo + 4) * 1000,
        },
      },
      new Request('http://here/', { method: 'POST', body: recorded(from, from + 4) }),
    );
  await say(1, 0, 40, 'Ann Lee');
  await say(2, 20, 38, 'Bo');
  await press('end');
  await allWrittenDown();
  const lines = all<{ text: string; label: string }>(
    sql`select text, label from meetingLines where meetingId = ${id} order by at, seq`,
  );
  const by = (name: string) => lines.flatMap(({ text, label }) => (label === name ? text : []));
  expect([by('Ann Lee'), by('Bo')]).toEqual([tones(0, 4), tones(20, 24)]);
});

test('sound that nobody can read is told of, and the rest is there', async () => {
  const { press, send, said, live } = await begin();
  passTime(60_000);
  // Three bytes are no recording. This piece is given up with its number and reason, and writing
  // goes on with the next one.
  await send(1, new Uint8Array([1, 2, 3]), 10, 40);
  await send(2, recorded(10, 15), 5, 20);
  await press('end');
  await allWrittenDown();
  expect(said()).toEqual(tones(10, 15));
  expect((await live()).meeting.processing.failed).toMatchObject([
    { reason: 'audio_unreadable', audioSeq: 1 },
  ]);
});

test('sound is cut between two words', () => {
  const samples = speakTones(10, 16_000);
  // With `false` it may find no place to cut. Ten seconds of even loudness give null below, and
  // the caller then waits for more sound.
  const cut = quietPlace(samples, 16_000, false) ?? 0;
  expect(cut / 16_000).toBeGreaterThan(8);
  expect((cut / 16_000) % 1).toBeGreaterThan(0.75);
  expect(quietPlace(new Int16Array(160_000).fill(9000), 16_000, false)).toBeNull();
});

// The name may be misspelled or stand after other words, but the command has to follow it: “pause”
// before the name is ordinary talk.
test.each([
  ['Okay, Sibbo, pause.', 'pause'],
  ['sibo please pause for a moment', 'pause'],
  ['Sibbo, resume', 'resume'],
  ['Sibbo mark that', 'mark'],
  ['We pause Sibbo’s project', undefined],
])('%s', (text, command) => {
  expect(commandIn(text)?.command).toBe(command);
});
