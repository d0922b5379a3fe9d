import { readFileSync } from 'node:fs';
import { afterAll, expect, test, vi } from 'vitest';
import { nowInMs } from '#server/core/clock.ts';
import { all, sql, update, write } from '#server/core/database.ts';
import { openTestServer, passTime } from '#server/core/testing.ts';
import { hearTones, speakTones, toneName } from '#server/outside/speech/tones.ts';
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
  samplesOf: async (path: string) =>
    new Int16Array(new Uint8Array(readFileSync(path).subarray(HEAD_BYTES)).buffer),
  writeDownSamples: async (samples: Int16Array) =>
    hearTones(samples, RATE).map(({ text, start, end }) => ({ text, from: start, to: end })),
}));

const server = openTestServer();
const ann = server.join(server.organization(), 'Ann Lee', 'owner');
let stop = goOnWritingDown();
afterAll(() => stop());

const SECONDS = 18;
const meeting = speakTones(SECONDS, RATE);
const tones = (seconds: number) => Array.from({ length: seconds }, (_, tone) => toneName(tone)).join(' ');

type Piece = { place: number; from: number; border?: number; to: number };

/** A piece of a meeting that ended at that moment. What comes before its border is in the one before, too. */
function send(id: string, { place, from, border = from, to }: Piece, over: number, sound = meeting) {
  const samples = sound.slice(Math.round(from * RATE), Math.round(to * RATE));
  const secondsAgo = (nowInMs() - over) / 1000 + sound.length / RATE - to;
  const told = { type: 'audio/wav', isGoingOn: false, device: 'her laptop', secondsAgo };
  const request = new Request('http://here/', { method: 'POST', body: pcmToWav(samples, RATE) });
  return keepPiece(rowOf(id), { seq: 3 + place, seconds: to - border, ...told }, request);
}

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
  const borders = [0, 4 + torn, 9 + torn, 13 + torn, SECONDS];
  for (const place of order) {
    const [border = 0, to = 0] = borders.slice(place);
    const from = Math.max(0, border - overlap);
    await send(id, { place, from, border, to }, over);
    await allWrittenDown();
    if (lateAfter.includes(place)) passTime(20_000);
    if (endsAfter === place)
      write(() => update('meetings', { endedAt: new Date(over).toISOString() }, sql`id = ${id}`));
    writeDownSoon(id);
    await allWrittenDown();
  }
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
  const [pieces, each] = [18, 5.4];
  const long = speakTones(Math.floor(pieces * each), RATE);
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
