/*
 * Checks that a transcript has every word exactly once, in whichever order, overlap or delay the
 * pieces of a meeting arrive. The sound is a row of tones, one each second, and a replaced speech
 * module turns them back into names, so the expected text can be worked out exactly. `send` cuts a
 * piece out of that sound and keeps it, the writer works through what waits, and `heardIn` reads
 * the lines back. The clock is moved by hand, and `writeDownSoon` then wakes the writer, because
 * moving the clock alone does not. `sentence` and `stop` are shared by the tests, so one that
 * changes them has to put them back.
 */
import { readFileSync } from 'node:fs';
import { afterAll, expect, test, vi } from 'vitest';
import { nowInMs } from '#server/core/clock.ts';
import { all, run, sql, update, write } from '#server/core/database.ts';
import { openTestServer, passTime } from '#server/core/testing.ts';
import { hearTones, speakTones, toneName } from '#server/outside/speech/tones.ts';
import { partsOf } from '#shared/parts-of.ts';
import { pcmToWav } from '#shared/vocabulary/wave-file.ts';
import { rowOf } from './meetings.ts';
import { keepPiece } from './pieces.ts';
import { makeMeeting } from './public/testing.ts';
import { writeDownSoon } from './waking.ts';
import { allWrittenDown, goOnWritingDown } from './writing-down.ts';

const RATE = 16_000;
const HEAD_BYTES = 44;

// Without programs and requests, so that many ways of arriving can be tried.
vi.mock('#server/domains/voice/public/sound.ts', async (original) => ({
  ...(await original<object>()),
  hasSpeechEngine: () => true,
  tellsSpeakersApart: async () => false,
  // Copying the bytes after the head gives them a buffer of their own. Without the copy, `.buffer`
  // would be the whole underlying memory, head included.
  samplesOf: async (path: string) =>
    new Int16Array(new Uint8Array(readFileSync(path).subarray(HEAD_BYTES)).buffer),
  // Vitest runs this factory before the constants of this module are set, so `RATE` and `sentence`
  // may only be read inside the functions, when they are called. That also lets a test change
  // `sentence` as it goes.
  writeDownSamples: async (samples: Int16Array) =>
    partsOf(hearTones(samples, RATE), sentence).map((tones) => ({
      text: tones.map(({ text }) => text).join(' '),
      from: tones[0]?.start ?? 0,
      to: tones.at(-1)?.end ?? 0,
    })),
}));
/** So many tones make one for the engine. */
let sentence = 1;

const server = openTestServer();
const ann = server.join(server.organization(), 'Ann Lee', 'owner');
let stop = goOnWritingDown();
// Looks up `stop` only at the end, because tests replace it when they start the writer again.
afterAll(() => stop());

const SECONDS = 18;
const meeting = speakTones(SECONDS, RATE);
/**
 * The transcript to expect: one name for each second, with a space between them.
 */
const tones = (seconds: number) => Array.from({ length: seconds }, (_, tone) => toneName(tone)).join(' ');

type Piece = { place: number; from: number; border?: number; to: number; device?: string };

/** A piece of a meeting that ended at that moment. What comes before its border is in the one before, too. */
function send(
  id: string,
  { place, from, border = from, to, device = 'her laptop' }: Piece,
  over: number,
  sound = meeting,
) {
  const samples = sound.slice(Math.round(from * RATE), Math.round(to * RATE));
  // `over` is when the whole sound ended. If that was 20 seconds ago and the sound lasts 18, a
  // piece that goes to 9.2 ended 20 + 18 - 9.2 = 28.8 seconds ago.
  const secondsAgo = (nowInMs() - over) / 1000 + sound.length / RATE - to;
  const told = { type: 'audio/wav', isGoingOn: false, device, secondsAgo };
  const request = new Request('http://here/', { method: 'POST', body: pcmToWav(samples, RATE) });
  // The row is read afresh, so an end set in the meantime is seen. `seconds` leaves out the
  // overlap and counts only what is new since the border.
  return keepPiece(rowOf(id), { seq: 3 + place, seconds: to - border, ...told }, request);
}

/**
 * Joins the lines with single spaces, so the result does not depend on how the words were divided
 * into lines.
 */
function heardIn(id: string): string {
  const lines = all<{ text: string }>(
    sql`select text from meetingLines where meetingId = ${id} order by at, seq`,
  );
  return lines.map(({ text }) => text).join(' ');
}

type Way = {
  /** In which their pieces come. */
  order: readonly number[];
  /** So much of the one before is in each piece, too. */
  overlap: number;
  /** After these it takes so long until the next one comes that the rest is written down. */
  lateAfter: readonly number[];
  /** The meeting is over by then. */
  endsAfter?: number;
};

const WAYS: readonly Way[] = [
  { order: [0, 1, 2, 3], overlap: 0, lateAfter: [0, 1, 2] },
  { order: [0, 1, 2, 3], overlap: 0.3, lateAfter: [1] },
  { order: [0, 1, 2, 3], overlap: 2.7, lateAfter: [2], endsAfter: 1 },
  { order: [3, 2, 1, 0], overlap: 0, lateAfter: [3, 1] },
  { order: [0, 2, 3, 1], overlap: 0.9, lateAfter: [2, 3], endsAfter: 3 },
  { order: [1, 3, 0, 2], overlap: 0.1, lateAfter: [] },
];

async function heardAfter({ order, overlap, lateAfter, endsAfter }: Way, torn: number): Promise<string> {
  const id = makeMeeting(ann);
  passTime(SECONDS * 1000);
  const over = nowInMs();
  // Torn at 0.2, the borders are 0, 4.2, 9.2, 13.2 and 18, so each inner one cuts through a tone.
  const borders = [0, 4 + torn, 9 + torn, 13 + torn, SECONDS];
  for (const place of order) {
    // The first two that are left are this piece's beginning and end: place 1 gives 4.2 and 9.2.
    const [border = 0, to = 0] = borders.slice(place);
    // The first piece has nothing before it to overlap with, so it stays at 0.
    const from = Math.max(0, border - overlap);
    await send(id, { place, from, border, to }, over);
    await allWrittenDown();
    // Twenty seconds without a new piece are enough for the writer to stop waiting and write down
    // the rest.
    if (lateAfter.includes(place)) passTime(20_000);
    if (endsAfter === place)
      write(() => update('meetings', { endedAt: new Date(over).toISOString() }, sql`id = ${id}`));
    writeDownSoon(id);
    await allWrittenDown();
  }
  // Whatever the last pieces left open is written down now.
  passTime(20_000);
  writeDownSoon(id);
  await allWrittenDown();
  return heardIn(id);
}

test.each(WAYS)(
  'a word that is torn where two pieces meet is there once: %o',
  async (way) => {
    for (const torn of [0.2, 0.4, 0.6]) {
      expect(await heardAfter(way, torn), `torn at ${torn}`).toBe(tones(SECONDS));
    }
  },
  60_000,
);

test('what waited for a long time is written down in turn, and no word is torn', async () => {
  // 18 times 5.4 is 97.2, so the sound lasts 97 seconds and the last piece is cut short there.
  // These are more pieces than one passage takes, so several have to follow each other.
  const [pieces, each] = [18, 5.4];
  const long = speakTones(Math.floor(pieces * each), RATE);
  // The writer rests until all pieces are there, so that they really have waited.
  stop();
  const id = makeMeeting(ann);
  passTime(200_000);
  const over = nowInMs();
  for (let place = 0; place < pieces; place++)
    await send(
      id,
      { place, from: place * each, to: Math.min((place + 1) * each, long.length / RATE) },
      over,
      long,
    );
  stop = goOnWritingDown();
  await allWrittenDown();
  passTime(20_000);
  writeDownSoon(id);
  await allWrittenDown();
  expect(heardIn(id)).toBe(tones(Math.floor(pieces * each)));
}, 60_000);

test('where one of two devices leaves in mid-word, the transcript goes on with the other', async () => {
  const room = speakTones(50, RATE);
  const id = makeMeeting(ann);
  // The meeting ends 50 seconds from now, so each piece is sent at the very moment it ends.
  const over = nowInMs() + 50_000;
  passTime(4400);
  await send(id, { place: 0, from: 0, to: 4.4 }, over, room);
  await allWrittenDown();
  for (let place = 0; place < 9; place++) {
    // The phone goes on at 4.4, where the laptop stopped in the middle of a tone.
    passTime(5000);
    const [from, to] = [place * 5 + 4.4, place * 5 + 9.4];
    await send(id, { place, from, to, device: 'his phone' }, over, room);
    await allWrittenDown();
  }
  // The last piece ends at 49.4, within the fiftieth tone, so only 49 are whole.
  expect(heardIn(id)).toBe(tones(49));
});

test('what two devices have heard is there once, and so is what only one of them has', async () => {
  const id = makeMeeting(ann);
  passTime(SECONDS * 1000);
  const over = nowInMs();
  // The laptop has 0 to 8.1 and the phone 4 to 18, so both have heard what lies between 4 and 8.1.
  await send(id, { place: 0, from: 0, to: 8.1 }, over);
  await allWrittenDown();
  // Its times are never quite the same.
  await send(id, { place: 0, from: 4, to: SECONDS, device: 'his phone' }, over - 150);
  await allWrittenDown();
  passTime(20_000);
  writeDownSoon(id);
  await allWrittenDown();
  expect(heardIn(id)).toBe(tones(SECONDS));
});

test.each([
  ['the same sentences', 1, 1],
  ['others', 3, 4],
])(
  'lines keep their speakers when a late piece has much written down once more, in %s',
  async (_, before, after) => {
    const long = speakTones(130, RATE);
    const id = makeMeeting(ann);
    passTime(200_000);
    const over = nowInMs();
    // Sends with the writer stopped, so that it finds all these pieces at once when it starts
    // again.
    const sendAll = async (places: readonly number[]) => {
      stop();
      for (const place of places)
        await send(id, { place, from: place * 10, to: place * 10 + 10 }, over, long);
      passTime(20_000);
      stop = goOnWritingDown();
      await allWrittenDown();
    };
    const lines = () =>
      all<{ seq: number; text: string; label: string }>(
        sql`select seq, text, label from meetingLines where meetingId = ${id} order by at, seq`,
      );
    sentence = before;
    await sendAll([0, 1, 2, 3, 4, 5]);
    write(() => run(sql`update meetingLines set label = 'Speaker 1' where meetingId = ${id}`));
    // Piece 6 is left out, which leaves a gap from 60 to 70 seconds between the two speakers.
    await sendAll([7, 8, 9, 10, 11, 12]);
    write(() =>
      run(sql`update meetingLines set label = 'Speaker 2' where meetingId = ${id} and label = 'Speaker'`),
    );
    const known = lines();
    // In the second case sentences are now four tones long instead of three, so what is written
    // once more is divided differently.
    sentence = after;
    await sendAll([6]);
    sentence = 1;
    expect(heardIn(id)).toBe(tones(130));
    // One label for each tone, which can be compared even where the lines are divided differently.
    const speakers = lines().flatMap(({ text, label }) => text.split(' ').map(() => label));
    // Tones 60 to 69 came with the late piece and never got a speaker by hand, so they are left
    // out.
    expect(speakers.toSpliced(60, 10)).toEqual([
      ...Array(60).fill('Speaker 1'),
      ...Array(60).fill('Speaker 2'),
    ]);
    if (before === after) expect(lines().toSpliced(60, 10)).toEqual(known);
  },
);
