/*
 * Checks three steps of listening apart from each other, each with made-up input. Sine waves go
 * through the resampler in small blocks, stretches of even loudness go through the segmenter, and
 * blobs go through the queue, whose `send` reads its answers from a list. The queue runs on fake
 * time, so the second of each try can be compared exactly.
 */
import { expect, test, vi } from 'vitest';
import { listenSettings } from '#shared/vocabulary/listening.ts';
import { makeResampler16k } from './resampler.ts';
import { createSpeechSegmenter, type SpeechSegment } from './segmenter.ts';
import { createListenQueue, type HeardPiece, type Sent } from './sending.ts';

const sine = (rate: number, hertz = 440) =>
  Float32Array.from({ length: rate }, (_, at) => Math.sin((2 * Math.PI * hertz * at) / rate));

test.each([16_000, 48_000, 44_100, 22_050, 8000])('a second at %i Hz is one at 16,000 Hz', (rate) => {
  const resample = makeResampler16k(rate);
  const source = sine(rate);
  const heard: number[] = [];
  // One resampler gets all blocks in order, since it has to carry its place in the wave from one
  // to the next. At 44,100 Hz a block of 441 is 10 ms, which makes 160 samples at 16,000 Hz.
  for (let at = 0; at < rate; at += 441) heard.push(...resample(source.subarray(at, at + 441)));
  expect(Math.abs(heard.length - 16_000)).toBeLessThan(3);
  // No step where one block ends and the next begins.
  const steps = heard.slice(1).map((sample, place) => Math.abs(sample - (heard[place] ?? 0)));
  // A full 440 Hz wave at 16,000 Hz moves by at most 32,767 × 2π × 440 / 16,000, about 5,660,
  // between neighbours. A larger step is a click at a seam.
  expect(Math.max(...steps)).toBeLessThan(6000);
  // What is louder than full scale is clipped, as -1.5 would otherwise wrap around in 16 bits.
  expect(Array.from(makeResampler16k(16_000)(new Float32Array([1, -1.5])))).toEqual([32_767, -32_768]);
});

/**
 * 16 samples are one millisecond at 16,000 Hz.
 */
const sound = (ms: number, loud = 3000) => new Int16Array(ms * 16).fill(loud);

function cut(...parts: Int16Array[]) {
  const segments: SpeechSegment[] = [];
  const segmenter = createSpeechSegmenter(listenSettings.piece, (segment) => segments.push(segment));
  // As browsers hand it on, never in whole windows.
  const all = parts.flatMap((part) => [...part]);
  for (let at = 0; at < all.length; at += 1283)
    segmenter.push('ann', new Int16Array(all.slice(at, at + 1283)));
  return { segments, segmenter };
}
const lengths = (...parts: Int16Array[]) => cut(...parts).segments.map(({ ms }) => ms);

test('each time that somebody talks is one piece, from before their first letter', () => {
  // 180 ms of sound are too short to count as talk, and 220 ms are enough. The piece then has 200
  // ms from before and 700 ms of the silence after.
  expect(lengths(sound(1000, 0), sound(180), sound(900, 0))).toEqual([]);
  expect(lengths(sound(1000, 0), sound(220), sound(900, 0))).toEqual([200 + 220 + 700]);
  // A silence of 600 ms is shorter than the 700 that end a piece, so both stretches stay together.
  expect(lengths(sound(500), sound(600, 0), sound(500), sound(900, 0))).toEqual([500 + 600 + 500 + 700]);
  // 12,000 + 700 ms are cut at 10,000, and the remaining 2,700 become the next piece.
  expect(lengths(sound(12_000), sound(900, 0))).toEqual([10_000, 2700]);
  // Whoever talks on is cut where they draw breath.
  const [first, second] = lengths(sound(8000), sound(100, 500), sound(4000), sound(900, 0));
  // The cut falls at the end of the quieter 100 ms, before the limit of 10,000 is reached.
  expect([first, second]).toEqual([8100, 4000 + 700]);
  const { segments, segmenter } = cut(sound(700));
  segmenter.flush('ben');
  expect(segments).toEqual([]);
  // Somebody has pressed "Pause" a moment ago.
  segmenter.flush(undefined, 300);
  // The last 300 of 700 ms are dropped, and the piece says that it ended that long ago: 300 / 20 =
  // 15.
  expect(segments.map(({ ms, agoMs }) => [ms, Math.round(agoMs / 20)])).toEqual([[400, 15]]);
});

test('what does not get through goes again, and nothing overtakes it', async () => {
  vi.useFakeTimers();
  const answers: Sent[] = ['retry', 'retry', 'retry', 'live', 'given up', 'retry', 'live'];
  const tries: [number, number][] = [];
  const begun = Date.now();
  const onSent = vi.fn();
  const queue = createListenQueue({
    onSent,
    send: async (_, { seq }) => {
      tries.push([seq, Math.round((Date.now() - begun) / 1000)]);
      return answers.shift() ?? 'live';
    },
  });
  const heard = { path: '/calls/1/sibbo', session: 's', speaker: 'ann', name: 'Ann', at: 0 };
  const piece = (seq: number): HeardPiece => ({
    meetingId: 'm',
    seq,
    from: 0,
    to: 1000,
    type: 'audio/wav',
    heard,
  });
  for (const seq of [1, 2, 3]) queue.push(piece(seq), new Blob(['sound']));
  await vi.advanceTimersByTimeAsync(500);
  // Whoever waits for it learns that it cannot be sent now.
  await queue.drained();
  expect(queue.size()).toBe(3);
  await vi.advanceTimersByTimeAsync(20_000);
  await queue.finished();
  // The waits double from 1 to 2 to 4 seconds, hence 0, 1, 3 and 7. Once a piece is through or
  // given up the next goes at once, and its waits begin at one second again.
  expect(tries).toEqual([
    [1, 0],
    [1, 1],
    [1, 3],
    [1, 7],
    [2, 7],
    [3, 7],
    [3, 8],
  ]);
  expect(onSent.mock.calls.flat()).toEqual(['live', 'given up', 'live']);
  vi.useRealTimers();
});
