/** What goes wrong between a device and the server while a meeting is recorded. */
import { afterEach, beforeEach, expect, test, vi } from 'vitest';
import type { SibboMeeting } from '#shared/records/meetings.ts';
import { ApiError, sendBytes } from '#web/foundation/api.ts';
import type { PhoneRecorder } from '#web/foundation/host/phone-host.ts';
import { pretendPhone } from '#web/foundation/host/testing.ts';
import { meetingsApi } from '../queries.ts';
import { getRecorderState, resetRecorder } from '../state.ts';
import { recorderController } from './controller.ts';
import { detachRecorder, runPieceSender } from './sender.ts';
import { disk } from './testing.ts';
import { sendWaitingSound } from './waiting-sound.ts';

vi.mock('idb', async () => (await import('./testing.ts')).madeUpDatabase);
vi.mock('../queries.ts', () => {
  // Unless a test says otherwise, each of these calls answers with a meeting that has ended and
  // has no pauses.
  const answers = () => vi.fn(async () => ({ meeting: { id: 'm', state: 'ended', pauses: [] } }));
  return {
    meetingsApi: {
      announce: answers(),
      end: answers(),
      pause: answers(),
      resume: answers(),
      pieceProblem: vi.fn(async () => {}),
    },
    readMeetings: vi.fn(async () => []),
  };
});
// Only the upload is replaced. `ApiError` stays the real class, because the sender tells errors
// apart with `instanceof`.
vi.mock('#web/foundation/api.ts', async (original) => ({
  ...(await original<object>()),
  sendBytes: vi.fn(),
}));

/**
 * Built when the module loads, before the fake timers are set, so `createdAt` comes from the real
 * clock.
 */
const meeting = {
  id: 'm',
  source: 'in_person',
  state: 'live',
  createdAt: new Date().toISOString(),
  announcement: { text: '', announcedAt: new Date().toISOString() },
  pauses: [],
} as unknown as SibboMeeting;
const stored = { result: { status: 'stored' }, meeting };
/**
 * The code `network` is what makes the sender speak of being offline. The piece is then kept and
 * tried again.
 */
const offline = new ApiError(0, 'network', 'No network.');
const pauseFrom = (at: number): SibboMeeting['pauses'][number] => ({
  from: new Date(at).toISOString(),
  to: null,
  pausedBy: 'ann',
  pausedVia: 'button',
  resumedBy: null,
  resumedVia: null,
  byItself: false,
});
/**
 * The numbers of all pieces that were tried, in order. A failed upload counts too, so a piece that
 * is tried three times appears three times.
 */
const sent = () => vi.mocked(sendBytes).mock.calls.map(([, , , headers]) => Number(headers['X-Audio-Seq']));

/** A phone that goes on recording, with these pieces still on it. */
function phoneWith(seqs: number[], read: PhoneRecorder['read'] = async () => new Blob(['sound'])) {
  // `done` shrinks this list and `pieces` reads it afresh, so the sender's loop sees on each turn
  // what is really left.
  let left = seqs;
  const done = vi.fn(async (_: string, seq: number) => {
    left = left.filter((one) => one !== seq);
  });
  const nothing = async () => {};
  const recorder: PhoneRecorder = {
    start: nothing,
    pause: nothing,
    resume: nothing,
    stop: vi.fn(nothing),
    state: async () => ({ meetingId: 'm', recording: true, paused: false }),
    pieces: async () => left.map((seq) => ({ seq, seconds: 10, path: `${seq}`, type: 'audio/mp4' })),
    read,
    done,
    onPiece: () => () => {},
    onInterrupted: () => () => {},
  };
  pretendPhone({ recorder });
  // A function, because `left` is assigned anew with each piece that is done, and a plain value
  // would stay as it was at the start.
  return { done, left: () => left };
}
const open = () => recorderController.openMeeting({ meeting, place: null });

beforeEach(() => {
  vi.useFakeTimers();
  // The reset also drops answers queued with `mockRejectedValueOnce`, which could otherwise reach
  // the next test.
  vi.mocked(sendBytes).mockReset().mockResolvedValue(stored);
  vi.mocked(meetingsApi.end).mockClear();
});
// Detaching comes first, while the timers are still the fake ones, since it clears a retry that
// may be waiting.
afterEach(() => {
  detachRecorder();
  resetRecorder();
  disk.stores.clear();
  vi.useRealTimers();
});

test('a phone that went on recording comes back running, and sends what it has, the oldest first', async () => {
  const { left } = phoneWith([3, 4, 5]);
  await open();
  // Joins a run that is already under way, or starts one, and so waits until the sender has
  // nothing more to do.
  await runPieceSender();
  expect(getRecorderState()).toMatchObject({
    phase: 'recording',
    paused: false,
    background: true,
    waiting: 0,
  });
  expect([sent(), left()]).toEqual([[3, 4, 5], []]);
});

test('without a line nothing is forgotten, and it waits longer each time', async () => {
  const { left } = phoneWith([1, 2]);
  vi.mocked(sendBytes).mockRejectedValue(offline);
  await open();
  // Moving the clock by nothing lets waiting promises settle, without reaching the retry that is
  // due after a second.
  await vi.advanceTimersByTimeAsync(0);
  expect(getRecorderState().problem).toMatch(/^Offline/);
  const tries = async (ms: number) => {
    await vi.advanceTimersByTimeAsync(ms);
    return sent().length;
  };
  // The first try is at 0 and the second at 1 s. The next wait is 2 s, so at 2.9 s there are still
  // two tries, and at 3.1 s three. Then it waits 4 s, until 7 s, and at 7.1 s there are four.
  expect([await tries(1000), await tries(1900), await tries(200), await tries(4000)]).toEqual([2, 2, 3, 4]);
  vi.mocked(sendBytes).mockResolvedValue(stored);
  // The next retry is 8 s away by now. The event starts the sender at once.
  dispatchEvent(new Event('online'));
  await vi.advanceTimersByTimeAsync(0);
  expect([left(), getRecorderState().problem]).toEqual([[], null]);
});

test('only the server itself refuses a piece for good, and one that cannot be read keeps no other', async () => {
  // Piece 1 can never be read. It has to stay on the phone without holding up 2 and 3.
  const { left } = phoneWith([1, 2, 3], async ({ seq }) => {
    if (seq === 1) throw new Error('Gone.');
    return new Blob(['sound']);
  });
  // The page of a proxy.
  vi.mocked(sendBytes).mockRejectedValueOnce(new ApiError(403, 'internal', 'Something went wrong.'));
  await open();
  await vi.advanceTimersByTimeAsync(0);
  expect(left()).toEqual([1, 2, 3]);
  // This refusal meets piece 2, which is given up. Piece 3 is then stored, and only the unreadable
  // piece 1 is left.
  vi.mocked(sendBytes).mockRejectedValueOnce(new ApiError(413, 'too_large', 'Too much.'));
  await runPieceSender();
  expect([left(), getRecorderState().error]).toEqual([[1], expect.stringContaining('Too much.')]);
});

test('an end that was pressed offline is told later, for when it was pressed, also by another page', async () => {
  const { done, left } = phoneWith([7, 8, 9]);
  vi.mocked(sendBytes).mockRejectedValue(offline);
  await open();
  const pressedAt = Date.now();
  const ending = recorderController.end();
  // The end has to settle within this time. Nothing moves the clock afterwards, so the `await`
  // below would hang.
  await vi.advanceTimersByTimeAsync(70_000);
  await ending;
  expect(getRecorderState()).toMatchObject({ phase: 'ending', busy: false });
  expect(getRecorderState().error).toMatch(/^3 pieces/);
  expect([left(), vi.mocked(meetingsApi.end).mock.calls]).toEqual([[7, 8, 9], []]);

  // The browser is killed, and opened again with a line.
  detachRecorder();
  // What the page held in memory is gone, while the made-up database and `localStorage` remain, as
  // after a real restart.
  resetRecorder();
  vi.mocked(sendBytes).mockResolvedValue(stored);
  // The pretend phone never reports a new piece, so the number that follows piece 9 is put there
  // by hand.
  localStorage.setItem('sibbo.seq.m', '10');
  await sendWaitingSound();
  expect(done).toHaveBeenCalledTimes(3);
  // The time is that of the press, more than a minute before the server hears of it.
  expect(meetingsApi.end).toHaveBeenCalledExactlyOnceWith('m', pressedAt);
  // An end that was told must not be told again.
  await sendWaitingSound();
  expect(meetingsApi.end).toHaveBeenCalledOnce();
});

test('an end that was pressed offline needs no second press once there is a line', async () => {
  phoneWith([7]);
  vi.mocked(sendBytes).mockRejectedValue(offline);
  await open();
  const ending = recorderController.end();
  await vi.advanceTimersByTimeAsync(70_000);
  await ending;
  expect(meetingsApi.end).not.toHaveBeenCalled();
  recorderController.close();
  vi.mocked(sendBytes).mockResolvedValue(stored);
  // Longer than the longest wait between tries, 30 s, so a retry falls into it however many
  // failures came before.
  await vi.advanceTimersByTimeAsync(45_000);
  expect(meetingsApi.end).toHaveBeenCalledOnce();
  expect(getRecorderState().phase).toBe('closed');
});

test('closed while the recording begins, the dialog is only hidden; ended meanwhile, nothing is recorded', async () => {
  phoneWith([]);
  const notYet = { ...meeting, announcement: { text: '', announcedAt: null } };
  await recorderController.openMeeting({ meeting: notYet, place: null });
  // The usual answer would be a meeting that has ended. This one is live and announced, so that
  // the recording can begin.
  vi.mocked(meetingsApi.announce).mockResolvedValueOnce({ meeting });
  // Not awaited, so that the dialog is closed in the middle of it.
  const beginning = recorderController.announced();
  recorderController.close();
  await beginning;
  expect(getRecorderState()).toMatchObject({ phase: 'recording', meetingId: 'm', minimized: true });

  recorderController.update(meeting);
  await recorderController.pause();
  // Both are begun before either has finished, and the end has to win over the resume.
  const resuming = recorderController.resume();
  const ending = recorderController.end();
  await vi.advanceTimersByTimeAsync(0);
  await Promise.all([resuming, ending]);
  expect(getRecorderState()).toMatchObject({ phase: 'done', paused: false });
});

test('who ends without the rest gives up what could not be sent, and nothing else', async () => {
  const { left } = phoneWith([1]);
  vi.mocked(sendBytes).mockRejectedValue(offline);
  await open();
  const ending = recorderController.end();
  await vi.advanceTimersByTimeAsync(70_000);
  await ending;
  expect(getRecorderState().error).toMatch(/^A piece/);
  // The server has ended it meanwhile: that changes nothing here.
  await recorderController.endedBySibbo(meeting);
  // One piece is still unsent, so the dialog may not go on to `done` by itself.
  expect(getRecorderState().phase).toBe('ending');
  await recorderController.end({ force: true });
  expect([getRecorderState().phase, left()]).toEqual(['done', []]);
});

test('who pauses and resumes without a line is recorded, and the server hears of both before it gets the sound', async () => {
  phoneWith([]);
  await open();
  const told: string[] = [];
  let isOffline = true;
  // A call is noted only once it gets through, so `told` is the order in which the server learned
  // of things, without the failed tries.
  const answering = (what: string) => async () => {
    if (isOffline) throw offline;
    told.push(what);
    return { meeting };
  };
  vi.mocked(meetingsApi.pause).mockImplementation(answering('pause'));
  vi.mocked(meetingsApi.resume).mockImplementation(answering('resume'));
  // The fake clock moves only by hand, so the moment of the later press is known beforehand.
  const [pausedAt, resumedAt] = [Date.now(), Date.now() + 60_000];
  await recorderController.pause();
  expect(getRecorderState().meeting?.pauses).toMatchObject([{ to: null }]);
  await vi.advanceTimersByTimeAsync(60_000);
  await recorderController.resume();
  expect(getRecorderState()).toMatchObject({ paused: false, busy: false, error: null });
  // An answer from before.
  recorderController.sawPaused({ ...meeting, pauses: [pauseFrom(pausedAt)] });
  // The old answer shows the pause as still open, but it was ended here since then, so the
  // recorder may not stop again.
  expect(getRecorderState().paused).toBe(false);

  // The page is gone before there is a line.
  detachRecorder();
  resetRecorder();
  phoneWith([60]);
  localStorage.setItem('sibbo.seq.m', '60');
  isOffline = false;
  vi.mocked(sendBytes).mockImplementation(async () => {
    told.push('sound');
    return stored;
  });
  await sendWaitingSound();
  expect(told).toEqual(['pause', 'resume', 'sound']);
  // The third argument, whether the device did it by itself, is left out of the comparison.
  expect(vi.mocked(meetingsApi.resume).mock.lastCall?.slice(0, 2)).toEqual(['m', resumedAt]);
});
