/**
 * Sends what was recorded, the oldest piece first, and keeps it until the server has it. There is one sender in a page, and it
 * outlives the recorder's dialog.
 */
import type { SentPiece, SibboMeeting } from '#shared/records/meetings.ts';
import type { UploadFailureReport } from '#shared/rules/meetings.ts';
import { ApiError, sendBytes } from '#web/foundation/api.ts';
import { keepAwake } from '#web/foundation/device/keep-awake.ts';
import { nativeHost } from '#web/foundation/host.ts';
import { translate } from '#web/foundation/words.ts';
import { meetingsApi } from '../queries.ts';
import { getRecorderState, hasRecorded, type RecorderState, setRecorderState } from '../state.ts';
import { createBrowserMeetingRecorder } from './browser-recorder.ts';
import { askToKeep, isDeviceFull } from './kept-sound.ts';
import type { MeetingRecorder, RecorderPiece } from './meeting-recorder.ts';
import { createNativeMeetingRecorder } from './native-recorder.ts';
import { notePress, tellPresses, withPresses } from './presses.ts';
import { isRefusedForGood } from './refused.ts';

/** How long it waits after each failure in a row. */
export const pieceRetrySeconds = [1, 2, 4, 8, 15, 30];

/**
 * The sender serves this recorder alone. Without one, a run ends at its next turn.
 */
let attached: MeetingRecorder | null = null;
let endListening = () => {};
let running: Promise<void> | null = null;
let retryTimer: ReturnType<typeof setTimeout> | undefined;
/**
 * Failures since a piece was last stored. They choose the wait before the next try.
 */
let failures = 0;
let letSleep: (() => void) | null = null;
const reported = new Set<string>();

export const attachedRecorder = (): MeetingRecorder | null => attached;

export function attachRecorder(meetingId: string): MeetingRecorder {
  // The former recorder's listeners go first, or its interruptions would still pause the new one.
  endListening();
  const phone = nativeHost?.recorder;
  const recorder = phone
    ? createNativeMeetingRecorder(phone, meetingId)
    : createBrowserMeetingRecorder(meetingId);
  if (!phone) askToKeep();
  const ends = [
    recorder.onPiece(() => void runPieceSender()),
    recorder.onInterrupted((lastSoundAt) => pauseRecordingFor('device', lastSoundAt)),
    isDeviceFull.subscribe(() => setRecorderState({ problem: isDeviceFull.get() ? noRoomText() : null })),
  ];
  // Puts an empty function in its own place, so that a second call ends nothing twice.
  endListening = () => {
    for (const end of ends) end();
    endListening = () => {};
  };
  attached = recorder;
  hasRecorded.set(true);
  setRecorderState({ background: recorder.background });
  return recorder;
}

/** Does not stop it. */
export function detachRecorder(): void {
  endListening();
  attached = null;
  // A run that is under way is not broken off: it finishes its piece and then finds no recorder.
  clearTimeout(retryTimer);
  holdScreenAwake(false);
}

export function holdScreenAwake(isOn: boolean): void {
  // The former hold is let go before a new one is taken, so two are never held at once.
  letSleep?.();
  letSleep = isOn ? keepAwake() : null;
}

/** One at a time, however many ask for it. */
export function runPieceSender(): Promise<void> {
  // Whoever asks during a run gets the same promise. A piece that arrives meanwhile is still
  // found, because the loop asks for the pending ones on each turn.
  running ??= sendAll().finally(() => {
    running = null;
  });
  return running;
}

async function sendAll(): Promise<void> {
  /** They are tried again later, and nothing waits behind them. */
  const unreadable = new Set<number>();
  for (;;) {
    // Read anew on each turn, since the recorder may have been detached or the meeting closed
    // during the last upload.
    const recorder = attached;
    const { meetingId } = getRecorderState();
    if (!recorder || !meetingId) return;
    // A list that cannot be read counts as empty and ends this run. The pieces themselves are not
    // touched.
    const pieces = await recorder.pending().catch(() => []);
    setRecorderState({ waiting: pieces.length });
    const oldest = pieces.find(({ seq }) => !unreadable.has(seq));
    if (!oldest || !(await sendMeetingPiece(meetingId, oldest, unreadable))) return;
  }
}

/** Whether the next one may follow. */
async function sendMeetingPiece(
  meetingId: string,
  piece: RecorderPiece,
  unreadable: Set<number>,
): Promise<boolean> {
  let sound: Blob;
  try {
    sound = await piece.blob();
  } catch (error) {
    reportPieceProblem(meetingId, 'read_failed', error);
    setRecorderState({
      problem: translate(
        'This phone could not read part of the recording. It is kept, and Sibbo keeps trying.',
      ),
    });
    // Passed over for this run only. The set is made anew with the next one, which the timer below
    // starts.
    unreadable.add(piece.seq);
    retryLater();
    return true;
  }
  try {
    // If this fails, the piece is not uploaded and waits for the next try, so sound never
    // overtakes a press.
    await tellPresses(meetingId);
    const { paused } = getRecorderState();
    const { result, meeting } = await uploadMeetingPiece(meetingId, piece, sound, !paused);
    // Only after the server has answered. If the upload breaks off, the piece is still pending and
    // is sent again under the same number.
    await piece.done();
    failures = 0;
    const isIgnored = result.command === 'ignored_in_person';
    setRecorderState({
      problem: isIgnored
        ? translate('Sibbo heard “Sibbo, resume”. In person, tap Resume to carry on.')
        : isDeviceFull.get()
          ? noRoomText()
          : null,
    });
    // The answer carries the meeting, and this is how a pause that was spoken or pressed elsewhere
    // reaches this device.
    followPause(meeting);
    return true;
  } catch (error) {
    // True when the piece was refused for good and is dropped. The loop then goes on, with no
    // wait.
    const lost = await tellOfRefusal(piece, error);
    if (lost) return true;
    const isOffline = error instanceof ApiError && error.code === 'network';
    reportPieceProblem(meetingId, isOffline ? 'network' : 'server', error);
    setRecorderState({ problem: isOffline ? offlineText() : recorderErrorText(error) });
    return retryLater();
  }
}

const offlineText = () =>
  translate('Offline. The recording is kept on this device and sent when you are back online.');
const noRoomText = () =>
  translate('There is no room left on this device. Keep this page open: the recording waits here.');

/** What the server never takes is in nobody's way any more, and the person hears of it. */
async function tellOfRefusal(piece: RecorderPiece, error: unknown): Promise<boolean> {
  if (!isRefusedForGood(error)) return false;
  await piece.done();
  const hasEnded = error instanceof ApiError && error.code === 'conflict';
  // The open dialog looks at the meeting, stops the recorder and tells why.
  if (hasEnded) setRecorderState({ problem: null, minimized: false });
  else {
    setRecorderState({
      error: translate('Some seconds of the recording could not be saved: {why}', {
        why: recorderErrorText(error),
      }),
    });
  }
  return true;
}

export function uploadMeetingPiece(
  meetingId: string,
  { seq, seconds, endedAt, device }: Pick<RecorderPiece, 'seq' | 'seconds' | 'endedAt' | 'device'>,
  sound: Blob,
  isGoingOn = false,
): Promise<SentPiece> {
  // The end of the piece is sent as an age, which does not depend on the two clocks agreeing: 2.5
  // s ago becomes `2.500`, and an end that seems to lie ahead becomes `0.000`.
  return sendBytes<SentPiece>('POST', `/sibbo/meetings/${encodeURIComponent(meetingId)}/audio`, sound, {
    'Content-Type': sound.type || 'audio/mp4',
    'X-Audio-Seq': String(seq),
    'X-Audio-Seconds': seconds.toFixed(1),
    ...(endedAt !== undefined && { 'X-Audio-Ago': (Math.max(0, Date.now() - endedAt) / 1000).toFixed(3) }),
    ...(isGoingOn && { 'X-Audio-Going-On': '1' }),
    ...(device && { 'X-Audio-Device': device }),
  });
}

function retryLater(): false {
  // No failure before gives 1 s, three give 8 s, and from five on it stays at 30 s.
  const seconds = pieceRetrySeconds[Math.min(failures, pieceRetrySeconds.length - 1)] ?? 30;
  failures += 1;
  // Only one retry waits at a time; a new failure replaces the timer of the last.
  clearTimeout(retryTimer);
  retryTimer = setTimeout(() => void runPieceSender(), seconds * 1000);
  return false;
}

addEventListener('online', () => void runPieceSender());

/** The recording stops here. `at`: from when on there is nothing. */
export function pauseRecordingFor(cause: 'button' | 'device', at = Date.now()): void {
  const { paused, meetingId } = getRecorderState();
  // A second cause during a pause adds no press, so the pause keeps its first time and cause.
  if (paused || !meetingId) return;
  stopFor(cause);
  notePress({ what: 'pause', at, byItself: cause !== 'button' });
}

function stopFor(cause: RecorderState['pausedBy']): void {
  // Set before the recorder has answered, so a further call already finds the pause and returns.
  setRecorderState({ paused: true, pausedBy: cause });
  void attached?.pause().catch(() => {});
  holdScreenAwake(false);
}

/**
 * Somebody said “Sibbo, pause”, or pressed it on another device. An answer may be older than the press that ended that pause, and
 * where another device stopped by itself, this one goes on.
 */
export function followPause(told: SibboMeeting): void {
  const { phase, meetingId, meeting, paused, untold } = getRecorderState();
  // Presses the server has not heard of are applied first, so a resume still waiting to be told
  // closes the pause. Pauses a device made by itself do not count.
  const open = withPresses(told, untold).pauses.find(({ to, byItself }) => to === null && !byItself);
  if (!open || phase !== 'recording' || meetingId !== told.id || paused) return;
  // With a pause known here from 10:00 to 10:05, an answer that shows one open since 10:02 is out
  // of date, while one open since 10:06 is new. The times are ISO strings, which sort as text.
  const isOver = meeting?.pauses.some(({ from, to }) => to !== null && to >= open.from && from <= open.from);
  if (!isOver) stopFor(open.pausedVia);
}

export function recorderErrorText(error: unknown): string {
  return error instanceof Error && error.message
    ? error.message
    : translate('Something went wrong. Try again.');
}

/** The same problem once for each meeting. */
function reportPieceProblem(meetingId: string, reason: UploadFailureReport['reason'], error: unknown): void {
  const status = error instanceof ApiError && error.status > 0 ? error.status : undefined;
  // Only a plain name of up to 40 letters is passed on; anything else is left out.
  const name = error instanceof Error && /^[A-Za-z]{1,40}$/.test(error.name) ? error.name : undefined;
  // A missing part stays empty, as in `m:read_failed::NotReadableError`.
  const key = [meetingId, reason, status, name].join(':');
  if (reported.has(key)) return;
  // Marked before the report is sent, so the same problem is not reported twice meanwhile. A
  // failed report takes the mark away again.
  reported.add(key);
  const platform = nativeHost?.platform ?? 'web';
  const { waiting } = getRecorderState();
  meetingsApi
    .pieceProblem(meetingId, {
      reason,
      platform,
      waiting,
      ...(status !== undefined && { status }),
      ...(name && { error: name }),
    })
    .catch(() => reported.delete(key));
}
