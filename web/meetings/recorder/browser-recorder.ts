/**
 * Records in the page. Each piece is a recording of its own, of which the browser hands over each second, so that no more than one
 * is lost whatever happens to the page.
 */

import { sleep } from '#web/foundation/sleep.ts';
import { clockAhead, watchSleep } from './clock-watch.ts';
import { forgetSound, type KeptPiece, keepSound, keptPieces, soundOf } from './kept-sound.ts';
import { type MeetingRecorder, PIECE_SECONDS } from './meeting-recorder.ts';
import { recordingDevice, storeNextPieceSeq } from './numbers.ts';

/** The best first. */
export const recorderMimeTypes = [
  'audio/webm;codecs=opus',
  'audio/webm',
  'audio/mp4',
  'audio/ogg;codecs=opus',
] as const;

/** Speech needs no more; four hours of it take 53 MB. */
const BITS_PER_SECOND = 32_000;
const A_SECOND = 1000;
/** Nobody tells a page that the lid was closed. Its seconds come late then, and the sound of that time is missing. */
const LATE_MS = 4000;
const MOST_MISSING_S = 3;
/** Whoever plugs in a headset has no microphone for a moment. */
const MOST_MUTED_MS = 2000;
/** A page that was only busy gets all of them at once. */
const BURST_MS = 600;

type Running = { machine: MediaRecorder; piece: KeptPiece; stopped: Promise<void> };

export function createBrowserMeetingRecorder(meetingId: string): MeetingRecorder {
  const device = recordingDevice();
  let microphone: MediaStream | null = null;
  let nextSeq = 0;
  let [isStarted, isPaused, isStopped] = [false, false, false];
  /** Counts what was pressed: a microphone that opens late may not be wanted any more. */
  let presses = 0;
  let current: Running | null = null;
  let hasSlept = async () => true;
  const running = new Set<Running>();
  const pieceListeners = new Set<() => void>();
  const interruptionListeners = new Set<(lastSoundAt: number) => void>();

  /** Whether it is still wanted. */
  async function openMicrophone(): Promise<boolean> {
    const press = presses;
    const audio = { echoCancellation: true, noiseSuppression: true };
    const opened = await navigator.mediaDevices.getUserMedia({ audio });
    if (press !== presses) {
      for (const track of opened.getTracks()) track.stop();
      return false;
    }
    microphone = opened;
    hasSlept = watchSleep();
    for (const track of opened.getAudioTracks()) {
      const isOurs = () => !isPaused && !isStopped && microphone === opened;
      track.addEventListener('ended', () => {
        if (isOurs()) interrupt(current?.piece.to ?? Date.now());
      });
      // While a phone rings, some browsers go on with silence.
      track.addEventListener('mute', () => {
        const mutedAt = Date.now();
        setTimeout(() => {
          if (isOurs() && track.muted) interrupt(mutedAt);
        }, MOST_MUTED_MS);
      });
    }
    return true;
  }

  function startPiece(then?: () => void): void {
    if (!microphone || isPaused || isStopped) return;
    const type = recorderMimeTypes.find((one) => MediaRecorder.isTypeSupported(one));
    const machine = new MediaRecorder(microphone, {
      ...(type && { mimeType: type }),
      audioBitsPerSecond: BITS_PER_SECOND,
    });
    const from = Date.now();
    const seq = nextSeq;
    nextSeq += 1;
    storeNextPieceSeq(meetingId, seq);
    const piece: KeptPiece = { meetingId, seq, from, to: from, type: '', device };
    const { promise: stopped, resolve: tellStopped } = Promise.withResolvers<void>();
    const one: Running = { machine, piece, stopped };
    let count = 0;
    let [begun, ahead] = [from, clockAhead()];
    const late: Blob[] = [];
    let deciding: Promise<void> | undefined;
    let isOver = false;

    const jump = () => clockAhead() - ahead;
    /** Somebody has set it: the times of this piece go with it. */
    const followClock = () => {
      const by = jump();
      begun += by;
      piece.from += by;
      piece.to += by;
      ahead += by;
    };
    const keep = (sound: Blob) => {
      if (jump() < -A_SECOND) followClock();
      piece.to = Date.now();
      piece.type ||= bareMimeType(machine.mimeType || type || 'audio/webm');
      keepSound({ ...piece }, count, sound);
      count += 1;
      if (count >= PIECE_SECONDS && current === one) startPiece(() => machine.stop());
    };
    /** Seconds of which there is no sound. */
    const missing = () => (Date.now() - begun) / A_SECOND - count - late.length;
    /** Either the page was busy, or the device slept: then nothing since the last sound was meant to be recorded. */
    const decide = async () => {
      const isJump = missing() > MOST_MISSING_S && missing() - jump() / A_SECOND <= MOST_MISSING_S;
      if (isJump && !(await hasSlept())) followClock();
      deciding = undefined;
      const waited = late.splice(0);
      if (missing() - waited.length > MOST_MISSING_S) {
        isOver = true;
        interrupt(piece.to);
      } else for (const sound of waited) keep(sound);
    };
    machine.addEventListener('dataavailable', ({ data }) => {
      if (data.size === 0 || isOver) return;
      const isLate = Date.now() - piece.to > LATE_MS;
      if (!isLate && !deciding) keep(data);
      else {
        late.push(data);
        deciding ??= sleep(BURST_MS).then(decide);
      }
    });
    const finish = () => {
      running.delete(one);
      // The next one has begun meanwhile. What both have counts once.
      if (current && current !== one) current.piece.from = Math.max(current.piece.from, piece.to);
      if (count > 0) for (const tell of pieceListeners) tell();
      // Nobody here has stopped it: the browser gave up.
      if (current === one) interrupt(piece.to);
      tellStopped();
    };
    machine.addEventListener('stop', () => void (deciding ? deciding.finally(finish) : finish()));
    if (then) machine.addEventListener('start', then, { once: true });
    // Where this fails, the piece before goes on.
    machine.start(A_SECOND);
    running.add(one);
    current = one;
  }

  /**
   * What was recorded so far becomes a piece. Whoever goes on before that is done has another microphone by then, which stays open.
   */
  async function endPieces(): Promise<void> {
    const opened = microphone;
    current = null;
    const ending = [...running];
    for (const { machine } of ending) if (machine.state !== 'inactive') machine.stop();
    await Promise.all(ending.map(({ stopped }) => stopped));
    for (const track of opened?.getTracks() ?? []) track.stop();
    if (microphone === opened) microphone = null;
  }

  async function pause(): Promise<void> {
    presses += 1;
    isPaused = true;
    await endPieces();
  }

  function interrupt(lastSoundAt: number): void {
    if (isPaused || isStopped) return;
    void pause();
    for (const tell of interruptionListeners) tell(lastSoundAt);
  }

  async function start(firstSeq: number): Promise<void> {
    presses += 1;
    const press = presses;
    nextSeq = Math.max(firstSeq, nextSeq);
    [isStarted, isPaused, isStopped] = [true, false, false];
    try {
      if (await openMicrophone()) startPiece();
    } catch (error) {
      if (press !== presses) return;
      isPaused = true;
      throw error;
    }
  }

  return {
    kind: 'web',
    background: false,
    start,
    pause,
    resume: async (firstSeq) => {
      if (!isStarted || isStopped || isPaused) await start(firstSeq);
    },
    stop: async () => {
      presses += 1;
      isStopped = true;
      await endPieces();
    },
    status: () => Promise.resolve({ recording: isStarted && !isStopped, paused: isPaused }),
    pending: async () => {
      const pieces = await keptPieces(meetingId);
      const unfinished = new Set([...running].map(({ piece }) => piece.seq));
      return pieces.filter(({ seq }) => !unfinished.has(seq)).map(asRecorderPiece);
    },
    onPiece: (listener) => {
      pieceListeners.add(listener);
      return () => pieceListeners.delete(listener);
    },
    onInterrupted: (listener) => {
      interruptionListeners.add(listener);
      return () => interruptionListeners.delete(listener);
    },
  };
}

const LENGTH = { least: 0.5, most: 180 };

export const asRecorderPiece = (piece: KeptPiece) => ({
  seq: piece.seq,
  seconds: Math.min(Math.max((piece.to - piece.from) / 1000, LENGTH.least), LENGTH.most),
  endedAt: piece.to,
  ...(piece.heard && { heard: piece.heard }),
  ...(piece.device && { device: piece.device }),
  blob: () => soundOf(piece),
  done: () => forgetSound(piece),
});

export const bareMimeType = (type: string): string => (type.split(';')[0] ?? '').trim().toLowerCase();
