/*
 * Drives the real recorder with a made-up MediaRecorder, microphone, disk and clock. `record`
 * starts a meeting and hands over three seconds; the tests then delay sound, mute the track, set
 * the clock or fill the disk, and look at `lost` and the kept pieces. Time moves by fake timers
 * alone, so a second of sound has to be given by hand after a second has passed.
 */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import { readServerClock } from '#web/foundation/server-clock.ts';
import { createBrowserMeetingRecorder } from './browser-recorder.ts';
import { isDeviceFull, keepSound, keptPieces, soundOf } from './kept-sound.ts';
import { disk } from './testing.ts';

vi.mock('#web/foundation/server-clock.ts', async (original) => ({
  ...(await original<object>()),
  readServerClock: vi.fn(async () => null),
}));
// Imported inside the factory because `vi.mock` is moved above the imports of the file.
vi.mock('idb', async () => (await import('./testing.ts')).madeUpDatabase);

/** The browser's recorder, which hands over a second when the test says so. */
class Machine extends EventTarget {
  /**
   * Never emptied between tests, so those that count machines compare with the length from before.
   */
  static readonly all: Machine[] = [];
  static isTypeSupported = () => true;
  state = 'inactive';
  mimeType = 'audio/webm;codecs=opus';
  start(): void {
    this.state = 'recording';
    Machine.all.push(this);
    // The event comes after `start` has returned, as in a browser; by then the recorder has made
    // the new piece its current one, and the old machine can be stopped without looking like a
    // failure.
    queueMicrotask(() => this.dispatchEvent(new Event('start')));
  }
  stop(): void {
    this.state = 'inactive';
    queueMicrotask(() => this.dispatchEvent(new Event('stop')));
  }
  /**
   * All events come at the same moment, like the backlog of a page that was busy.
   */
  give(seconds = 1): void {
    for (let one = 0; one < seconds; one++) {
      this.dispatchEvent(Object.assign(new Event('dataavailable'), { data: new Blob(['a second']) }));
    }
  }
}

const A_SECOND = 1000;
async function record() {
  const recorder = createBrowserMeetingRecorder('m');
  const lost: number[] = [];
  recorder.onInterrupted((lastSoundAt) => lost.push(lastSoundAt));
  await recorder.start(0);
  const second = async () => {
    await vi.advanceTimersByTimeAsync(A_SECOND);
    // The latest machine, as each piece has one of its own.
    Machine.all.at(-1)?.give();
  };
  for (const _ of [1, 2, 3]) {
    await second();
  }
  return { recorder, lost, second };
}

let track: EventTarget & { muted: boolean };
beforeEach(() => {
  vi.useFakeTimers();
  track = Object.assign(new EventTarget(), { stop: vi.fn(), muted: false });
  const stream = { getAudioTracks: () => [track], getTracks: () => [track] };
  vi.stubGlobal('MediaRecorder', Machine);
  Object.assign(navigator, { mediaDevices: { getUserMedia: async () => stream } });
});
afterEach(() => {
  vi.useRealTimers();
  vi.unstubAllGlobals();
  // The made-up disk is shared by all tests here, and each of them records under the meeting 'm'.
  disk.stores.clear();
});

test('after a closed lid nothing is recorded until somebody resumes, and what came before is there', async () => {
  const { recorder, lost } = await record();
  const closedAt = Date.now();
  await vi.advanceTimersByTimeAsync(25 * A_SECOND);
  Machine.all.at(-1)?.give();
  // The late second is held for 600 ms to see whether others follow. None do, some 24 seconds stay
  // missing, and the recorder interrupts.
  await vi.advanceTimersByTimeAsync(A_SECOND);
  // The time reported is that of the last sound kept, not of the moment when the gap was noticed.
  expect(lost).toEqual([closedAt]);
  expect(await recorder.status()).toEqual({ recording: true, paused: true });
  expect((await recorder.pending()).map(({ seconds }) => seconds)).toEqual([3]);
});

test('a phone call pauses the recording, also where the browser goes on with silence', async () => {
  const { lost } = await record();
  const mute = async (isOn: boolean, ms: number) => {
    track.muted = isOn;
    track.dispatchEvent(new Event(isOn ? 'mute' : 'unmute'));
    await vi.advanceTimersByTimeAsync(ms);
  };
  // The recorder looks at `muted` two seconds after the event. By then this track is on again, so
  // half a second of silence passes.
  await mute(true, 500);
  await mute(false, 5 * A_SECOND);
  expect(lost).toEqual([]);
  const rangAt = Date.now();
  await mute(true, 3 * A_SECOND);
  // The interruption is dated from the start of the mute, not from the check two seconds later.
  expect(lost).toEqual([rangAt]);
});

test('a clock that is set pauses nothing, and a device that slept is not taken for one', async () => {
  const clock = vi.mocked(readServerClock);
  // `performance.now()` does not follow `setSystemTime`. A server clock that keeps pace with it
  // means that somebody set the device's clock; one that is an hour further means that the device
  // slept.
  const serverTime = (hasSlept: boolean) => async () => performance.now() + (hasSlept ? 3_600_000 : 0);
  clock.mockImplementation(serverTime(false));
  const { recorder, lost, second } = await record();
  vi.setSystemTime(Date.now() + 3_600_000);
  await second();
  await second();
  // Leaves time for the 600 ms after which late sound is judged.
  await vi.advanceTimersByTimeAsync(A_SECOND);
  // Backwards, no second looks late; `keep` itself notices the jump and moves the times of the
  // piece.
  vi.setSystemTime(Date.now() - 3_600_000);
  await second();
  expect(lost).toEqual([]);
  clock.mockImplementation(serverTime(true));
  vi.setSystemTime(Date.now() + 3_600_000);
  await second();
  await vi.advanceTimersByTimeAsync(A_SECOND);
  expect(lost).toHaveLength(1);
  const [piece] = await recorder.pending();
  // 3 + 2 + 1 + 1 seconds went by up to the last sound kept. The hours by which the clock was set
  // are not in it, nor is the sleep.
  expect(piece && Math.round(piece.seconds)).toBe(7);
});

test('a page that was only busy for a while gets its seconds late, and keeps them', async () => {
  const before = Machine.all.length;
  const { recorder, lost, second } = await record();
  await vi.advanceTimersByTimeAsync(6 * A_SECOND);
  // At nine seconds, three are kept and six wait. After 600 ms about 0.6 are missing, under the
  // limit of 3, so all six are kept.
  Machine.all.at(-1)?.give(6);
  await vi.advanceTimersByTimeAsync(A_SECOND);
  // The tenth second ends the piece; the next one began before.
  await second();
  // Lets the start of the next machine and the stop of this one be told before the recorder is
  // stopped.
  await vi.advanceTimersByTimeAsync(0);
  await recorder.stop();
  expect([lost, Machine.all.length - before]).toEqual([[], 2]);
  const [piece] = await keptPieces('m');
  expect(piece && (await soundOf(piece)).size).toBe('a second'.length * 10);
});

test('a microphone that opens once the meeting has ended is closed again', async () => {
  const before = Machine.all.length;
  const opening = Promise.withResolvers<MediaStream>();
  const stop = vi.fn();
  const stream = { getAudioTracks: () => [], getTracks: () => [{ stop }] } as unknown as MediaStream;
  vi.spyOn(navigator.mediaDevices, 'getUserMedia').mockReturnValueOnce(opening.promise);
  const recorder = createBrowserMeetingRecorder('m');
  const starting = recorder.start(0);
  // The microphone is still being opened. This counts as a further press, by which `start` later
  // sees that it is no longer wanted.
  await recorder.stop();
  opening.resolve(stream);
  await starting;
  expect(stop).toHaveBeenCalledOnce();
  expect(Machine.all).toHaveLength(before);
});

test('while the disk is full, seconds wait in the page, and are written once there is room', async () => {
  const piece = { meetingId: 'm', seq: 1, from: 0, to: 1000, type: 'audio/webm' };
  const seconds = () => disk.stores.get('seconds')?.size ?? 0;
  disk.isFull = true;
  keepSound(piece, 0, new Blob(['one']));
  await vi.waitUntil(() => isDeviceFull.get());
  // Nothing is on the disk, yet the piece is listed and its three bytes can be read from the
  // page's memory.
  expect([seconds(), (await soundOf(piece)).size, (await keptPieces('m')).length]).toEqual([0, 3, 1]);
  disk.isFull = false;
  keepSound({ ...piece, to: 2000 }, 1, new Blob(['two']));
  await vi.waitUntil(() => !isDeviceFull.get());
  // The second sound takes the waiting one along: two entries, and 'one' with 'two' makes six
  // bytes.
  expect([seconds(), (await soundOf(piece)).size]).toEqual([2, 6]);
});
