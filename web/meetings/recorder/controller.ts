/** Takes a meeting in a room from its set-up to its summary. One for the whole page; a failed step tells so in the state's `error`. */
import type { MeetingListRow, SibboMeeting, SummaryPlace } from '#shared/records/meetings.ts';
import { ApiError } from '#web/foundation/api.ts';
import { newClientKey } from '#web/foundation/client-key.ts';
import { nativeHost } from '#web/foundation/host.ts';
import { askQimoConsent } from '#web/foundation/qimo-consent.ts';
import { sleep } from '#web/foundation/sleep.ts';
import { translate } from '#web/foundation/words.ts';
import { isOpen } from '../list/meeting-rows.ts';
import { meetingsApi, readMeetings } from '../queries.ts';
import { getRecorderState, resetRecorder, setRecorderState } from '../state.ts';
import { holdMeeting, meetingIsFree } from './hold-meeting.ts';
import { forgetEnd, keepEnd, keptPresses, pressedEnds, recordedHere } from './kept-sound.ts';
import type { MeetingRecorder } from './meeting-recorder.ts';
import { firstPieceSeq, storedNextPieceSeq } from './numbers.ts';
import { notePress, tellPresses, withPresses } from './presses.ts';
import {
  attachedRecorder,
  attachRecorder,
  detachRecorder,
  followPause,
  holdScreenAwake,
  pauseRecordingFor,
  recorderErrorText,
  runPieceSender,
} from './sender.ts';

const DRAIN_MS = 60_000;
const ROUND_MS = 1500;

/** The same for every attempt, so that a lost answer begins no second meeting: a place chosen since is set on the first. */
let startKey: { key: string; place: SummaryPlace | null } | null = null;
/** When the person first pressed "End". */
let endPressedAt: number | null = null;
let letGo: (() => void) | null = null;

function forgetMeeting(): void {
  detachRecorder();
  letGo?.();
  letGo = null;
  endPressedAt = null;
}

const isRecording = () => ['recording', 'ending'].includes(getRecorderState().phase);
const isHandled = (meetingId: string) => getRecorderState().meetingId === meetingId;

const openSetup = (): void => {
  if (getRecorderState().phase === 'closed') resetRecorder({ phase: 'setup' });
  else setRecorderState({ minimized: false });
};

/** Answers whether it was opened: a meeting that another page records stays there. */
async function openMeeting({
  meeting,
  place: told,
}: Pick<MeetingListRow, 'meeting' | 'place'>): Promise<boolean> {
  const { id } = meeting;
  const { phase } = getRecorderState();
  // One in a call goes on there.
  if (meeting.source !== 'in_person' && meeting.state !== 'ended') return false;
  if (isRecording() || (phase !== 'closed' && isHandled(id))) {
    setRecorderState({ minimized: false });
    return isHandled(id);
  }
  const about = { meetingId: id, meeting, place: told && { kind: told.kind, id: told.id } };
  if (meeting.state === 'ended') resetRecorder({ phase: 'done', ...about });
  else if (!meeting.announcement.announcedAt) resetRecorder({ phase: 'announce', ...about });
  else return goOnWith(meeting, about);
  return true;
}

async function goOnWith(
  told: SibboMeeting,
  about: Pick<ReturnType<typeof getRecorderState>, 'meetingId' | 'meeting' | 'place'>,
): Promise<boolean> {
  const hold = await holdMeeting(told.id);
  if (!hold) return false;
  letGo = hold;
  const recorder = attachRecorder(told.id);
  const untold = await keptPresses(told.id);
  const meeting = withPresses(told, untold);
  const here = { ...about, meeting, untold };
  const pressed = await pressedEnd(meeting.id);
  if (pressed) {
    // The page was gone before the server heard of it.
    endPressedAt = pressed.at;
    resetRecorder({ phase: 'ending', ...here });
    void end();
    return true;
  }
  const { recording, paused } = await recorder.status().catch(() => ({ recording: false, paused: false }));
  resetRecorder({
    phase: 'recording',
    ...here,
    background: recorder.background,
    paused: !recording || paused,
    pausedBy: recording ? (paused ? 'device' : null) : 'restart',
  });
  // Nothing has been recorded since the page was gone.
  if ((!recording || paused) && meeting.state === 'live') {
    const recorded = await recordedHere(meeting.id);
    notePress({ what: 'pause', at: recorded?.soundAt ?? Date.now(), byItself: true });
  }
  void runPieceSender();
  return true;
}

const pressedEnd = async (meetingId: string) =>
  (await pressedEnds()).find((end) => end.meetingId === meetingId);

/**
 * By itself only the device that recorded a meeting goes on with it, once no other page of it does. What was ended here ends without
 * the dialog.
 */
async function takeUp(row: Pick<MeetingListRow, 'meeting' | 'place'>, signal: AbortSignal): Promise<void> {
  const { id } = row.meeting;
  const isFree = () => getRecorderState().phase === 'closed' && !signal.aborted;
  const isOurs = storedNextPieceSeq(id) > 0 || (await recordedHere(id)) !== undefined;
  if (!isOurs || (await pressedEnd(id)) || !isFree() || (await openMeeting(row))) return;
  await meetingIsFree(id, signal);
  const left = (await readMeetings()).find(({ meeting }) => meeting.id === id);
  if (left && isOpen(left) && isFree()) await openMeeting(left);
}

function close(): void {
  const { phase, busy } = getRecorderState();
  // It begins to record at this moment.
  const isBeginning = phase === 'announce' && busy;
  if (isRecording() || isBeginning) setRecorderState({ minimized: true });
  else {
    forgetMeeting();
    startKey = null;
    resetRecorder();
  }
}

async function start(): Promise<void> {
  const { place } = getRecorderState();
  setRecorderState({ busy: true, error: null, noMinutes: false });
  startKey ??= { key: newClientKey(), place };
  const { key, place: first } = startKey;
  try {
    const { meeting } = await meetingsApi.start(first, key);
    if (first?.id !== place?.id) await meetingsApi.setPlace(meeting.id, place);
    // Whoever has closed the dialog meanwhile begins another one next time.
    if (startKey?.key !== key) return;
    startKey = null;
    setRecorderState({ phase: 'announce', meetingId: meeting.id, meeting, busy: false });
  } catch (error) {
    if (startKey?.key !== key) return;
    setRecorderState({ busy: false });
    if (askQimoConsent(error, () => void start())) return;
    if (error instanceof ApiError && error.code === 'quota_exceeded') setRecorderState({ noMinutes: true });
    else setRecorderState({ error: recorderErrorText(error) });
  }
}

/** Everybody in the room has heard it. */
async function announced(): Promise<void> {
  const { meetingId } = getRecorderState();
  if (!meetingId) return;
  setRecorderState({ busy: true, error: null });
  try {
    const { meeting } = await meetingsApi.announce(meetingId);
    letGo = await holdMeeting(meetingId);
    const recorder = attachRecorder(meetingId);
    setRecorderState({
      phase: 'recording',
      meetingId,
      meeting,
      busy: false,
      paused: false,
      pausedBy: null,
    });
    await record(recorder, meeting, 'start');
  } catch (error) {
    setRecorderState({ busy: false, minimized: false, error: recorderErrorText(error) });
  }
}

async function record(
  recorder: MeetingRecorder,
  meeting: SibboMeeting,
  how: 'start' | 'resume',
): Promise<void> {
  const asked = Date.now();
  // Microphones take their time, above all where somebody has to allow them.
  const isOver = () => getRecorderState().phase !== 'recording' || !isHandled(meeting.id);
  const firstSeq = await firstPieceSeq(meeting);
  if (isOver() || getRecorderState().paused) return;
  try {
    await recorder[how](firstSeq);
  } catch (error) {
    if (isOver()) return;
    pauseRecordingFor('device', asked);
    setRecorderState({ error: micProblemText(error) });
    return;
  }
  if (isOver()) {
    await recorder.stop().catch(() => {});
    return;
  }
  if (getRecorderState().paused) {
    await recorder.pause().catch(() => {});
    return;
  }
  if (!recorder.background) holdScreenAwake(true);
  void runPieceSender();
}

async function cancel(): Promise<void> {
  const { meetingId } = getRecorderState();
  if (meetingId) void meetingsApi.end(meetingId).catch(() => {});
  forgetMeeting();
  resetRecorder();
}

async function pause(): Promise<void> {
  const { meetingId, paused } = getRecorderState();
  if (!meetingId || paused) return;
  pauseRecordingFor('button');
  setRecorderState({ error: null });
}

/** It records at once: what is said until the server has answered, or until there is a line again, would be lost. */
async function resume(): Promise<void> {
  const { meetingId, paused } = getRecorderState();
  if (!meetingId || !paused) return;
  setRecorderState({ paused: false, pausedBy: null, error: null });
  notePress({ what: 'resume', at: Date.now() });
  const { meeting } = getRecorderState();
  if (meeting) await record(attachedRecorder() ?? attachRecorder(meetingId), meeting, 'resume');
}

/** Sends what is left, for a minute at most, and answers how many pieces stay. */
async function drain(recorder: MeetingRecorder): Promise<number> {
  const until = Date.now() + DRAIN_MS;
  for (;;) {
    const { length } = await recorder.pending().catch(() => []);
    setRecorderState({ waiting: length });
    if (length === 0 || Date.now() > until) return length;
    await runPieceSender();
    const left = await recorder.pending().catch(() => []);
    if (left.length > 0) await sleep(ROUND_MS);
  }
}

/** `force`: without what could not be sent. */
async function end({ force = false } = {}): Promise<void> {
  const { meetingId } = getRecorderState();
  if (!meetingId) return;
  endPressedAt ??= Date.now();
  // The browser may be gone before the server hears of it.
  void keepEnd({ meetingId, at: endPressedAt });
  setRecorderState({ phase: 'ending', busy: true, error: null, minimized: false });
  const recorder = attachedRecorder();
  await recorder?.stop().catch(() => {});
  holdScreenAwake(false);
  const n = recorder && !force ? await drain(recorder) : 0;
  if (n > 0) {
    const error =
      n === 1
        ? translate(
            'A piece of the recording could not be sent yet. Try again when you are online, or end without it.',
          )
        : translate(
            '{n} pieces of the recording could not be sent yet. Try again when you are online, or end without them.',
            { n },
          );
    setRecorderState({ busy: false, error });
    endLater(meetingId);
    return;
  }
  try {
    await tellPresses(meetingId);
    const { meeting } = await meetingsApi.end(meetingId, endPressedAt);
    void forgetEnd(meetingId);
    if (force) for (const piece of (await recorder?.pending().catch(() => [])) ?? []) void piece.done();
    finishEnd(meeting);
  } catch (error) {
    setRecorderState({ busy: false, error: recorderErrorText(error) });
    endLater(meetingId);
  }
}

const NEXT_TRY_MS = 10_000;
let nextTry: ReturnType<typeof setTimeout> | undefined;

/** Whoever pressed "End" without a line has done their part: the meeting ends by itself once all of it is sent. */
function endLater(meetingId: string): void {
  const isLeft = () =>
    isHandled(meetingId) && getRecorderState().phase === 'ending' && !getRecorderState().busy;
  const tryAgain = async () => {
    if (!isLeft() || endPressedAt === null) return;
    try {
      const left = await attachedRecorder()?.pending();
      if (left?.length) throw new Error('Some of it still waits.');
      await tellPresses(meetingId);
      const { meeting } = await meetingsApi.end(meetingId, endPressedAt);
      void forgetEnd(meetingId);
      if (isLeft()) finishEnd(meeting);
    } catch {
      if (isLeft()) endLater(meetingId);
    }
  };
  clearTimeout(nextTry);
  nextTry = setTimeout(() => void tryAgain(), NEXT_TRY_MS);
}

/** Who has hidden the dialog hears of the summary when it is there. */
function finishEnd(meeting: SibboMeeting): void {
  if (!getRecorderState().minimized) {
    finish(meeting);
    return;
  }
  forgetMeeting();
  resetRecorder();
}

function finish(meeting: SibboMeeting): void {
  forgetMeeting();
  setRecorderState({
    phase: 'done',
    meeting,
    busy: false,
    paused: false,
    waiting: 0,
    problem: null,
    minimized: false,
  });
}

let isEnding = false;

/**
 * The server has ended it. Where sound still waits here, that is sent first: after fifteen minutes without a line the server took the
 * meeting for over, and goes on with it once it hears what was said.
 */
async function endedBySibbo(meeting: SibboMeeting): Promise<void> {
  const recorder = attachedRecorder();
  if (!isHandled(meeting.id) || getRecorderState().phase !== 'recording' || isEnding) return;
  isEnding = true;
  try {
    const waiting = (await recorder?.pending().catch(() => [])) ?? [];
    if (waiting.length > 0) {
      await runPieceSender();
      return;
    }
    setRecorderState({ paused: true });
    await recorder?.stop().catch(() => {});
    if (recorder && (await drain(recorder)) > 0) {
      // It stays on the device, and goes once there is a line.
      forgetMeeting();
      setRecorderState({ phase: 'done', meeting, busy: false, minimized: false });
      return;
    }
    if (getRecorderState().phase === 'recording') finish(meeting);
  } finally {
    isEnding = false;
  }
}

export const recorderController = {
  openSetup,
  openMeeting,
  takeUp,
  minimize: (minimized: boolean) => setRecorderState({ minimized }),
  close,
  setPlace: (place: SummaryPlace | null) => setRecorderState({ place }),
  start,
  announced,
  cancel,
  pause,
  resume,
  end,
  endedBySibbo,
  /** Before `update`: it looks at what was known until now. */
  sawPaused: followPause,
  update: (meeting: SibboMeeting) => {
    if (isHandled(meeting.id)) setRecorderState({ meeting: withPresses(meeting, getRecorderState().untold) });
  },
};

/** Whether anything here takes down sound. */
export const canRecordSound = (): boolean =>
  hasNativeRecorder() || ('MediaRecorder' in globalThis && 'mediaDevices' in navigator);
export const hasNativeRecorder = (): boolean => nativeHost?.recorder !== undefined;

/** Browsers tell it by the error's name, phones by a code. */
export function micProblemText(error: unknown): string {
  const { name, code } = (error ?? {}) as { name?: string; code?: string };
  switch ((error instanceof DOMException ? name : code) ?? '') {
    case 'NotAllowedError':
    case 'SecurityError':
    case 'denied':
      return translate(
        'The microphone is blocked. Allow it for Halvo Varno in your settings, then tap Resume.',
      );
    case 'NotFoundError':
      return translate('No microphone was found on this device.');
    case 'NotReadableError':
    case 'busy':
      return translate('Another app is using the microphone. Close it, then tap Resume.');
    default:
      return translate('The microphone could not start. Tap Resume to try again.');
  }
}
