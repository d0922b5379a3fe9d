/** The sounds of a call that rings, made by the browser itself. */
import { callStore } from '#web/foundation/call-state.ts';
import { nativeHost } from '#web/foundation/host.ts';
import { tellPhone } from './phone.ts';
import { session } from './session.ts';
import { wantsRingback } from './waiting-for-answer.ts';

/** When each note begins, in milliseconds, and its pitch. */
const NOTES = [
  [0, 659.25],
  [380, 880],
  [1200, 659.25],
  [1580, 880],
] as const;
/**
 * The last note begins at 1.58 s and ends 0.962 s later, so about 1.5 s of each cycle are silent.
 * Notes are planned 2.5 s ahead by a timer that runs each second, so it may come some 1.5 s late
 * before a cycle is missed.
 */
const CYCLE_S = 4;
const AHEAD_S = 2.5;
const SCHEDULE_EVERY_MS = 1000;
/**
 * An exponential ramp cannot reach zero, so silence is a very small gain instead.
 */
const SILENT = 0.0001;

export type Tone = { start: () => void; stop: () => void };

function createTone(level: number): Tone {
  let playing: { context: AudioContext; master: GainNode; timer: ReturnType<typeof setInterval> } | null =
    null;

  function start(): void {
    if (playing) return;
    try {
      const context = new AudioContext();
      const master = new GainNode(context, { gain: level });
      master.connect(context.destination);
      // Outlives the single runs of schedule, so no cycle is planned twice. Begun at 0.05, the
      // first run plans that cycle and moves on to 4.05, which is planned once the clock has
      // passed 1.55.
      let next = context.currentTime + 0.05;
      const schedule = () => {
        // A browser may hold sound back until the person has used the page, so each run tries
        // again. The clock of a suspended context stands still, and no notes pile up meanwhile.
        if (context.state === 'suspended') context.resume().catch(() => {});
        for (; next < context.currentTime + AHEAD_S; next += CYCLE_S) {
          for (const [at, pitch] of NOTES) playNote(context, master, next + at / 1000, pitch);
        }
      };
      schedule();
      playing = { context, master, timer: setInterval(schedule, SCHEDULE_EVERY_MS) };
    } catch {
      stop();
    }
  }

  function stop(): void {
    if (!playing) return;
    const { context, master, timer } = playing;
    // Forgotten before the fade ends, so that a start during it builds its own context.
    playing = null;
    clearInterval(timer);
    try {
      master.gain.cancelScheduledValues(context.currentTime);
      master.gain.setTargetAtTime(SILENT, context.currentTime, 0.04);
    } finally {
      // Closing at once would cut the sound off with a click. After 300 ms, more than seven times
      // the time constant of 0.04 s, the fade is as good as over.
      setTimeout(() => context.close().catch(() => {}), 300);
    }
  }
  return { start, stop };
}

/**
 * Rises within 12 ms and dies away until 0.912 s. The sines stop 50 ms after that, when they can
 * no longer be heard. The second sine is an octave higher at a quarter of the loudness.
 */
function playNote(context: AudioContext, master: GainNode, at: number, pitch: number): void {
  const envelope = new GainNode(context, { gain: SILENT });
  envelope.gain.setValueAtTime(SILENT, at);
  envelope.gain.exponentialRampToValueAtTime(0.8, at + 0.012);
  envelope.gain.exponentialRampToValueAtTime(SILENT, at + 0.912);
  envelope.connect(master);
  for (const [times, share] of [
    [1, 1],
    [2, 0.25],
  ] as const) {
    const sine = new OscillatorNode(context, { frequency: pitch * times });
    const loudness = new GainNode(context, { gain: share });
    sine.connect(loudness).connect(envelope);
    sine.start(at);
    sine.stop(at + 0.962);
  }
}

/** Of several windows only one rings: together they would sound like a fault. */
function inOneWindow({ start, stop }: Tone): Tone {
  let release: (() => void) | undefined;
  let isWanted = false;
  return {
    start: () => {
      if (isWanted) return;
      isWanted = true;
      // Without the Web Locks API the windows cannot agree, so this one rings regardless.
      if (!navigator.locks) {
        start();
        return;
      }
      // With ifAvailable the callback gets null at once when another window holds the lock, so
      // this window stays silent instead of queueing. The lock comes asynchronously, so stop may
      // have been called meanwhile, and isWanted is looked at again.
      const ringing = navigator.locks.request('varno.call.ringtone', { ifAvailable: true }, async (lock) => {
        if (!lock || !isWanted) return;
        start();
        // The lock is held for as long as this promise is open. Calling release from stop lets
        // another window have it.
        await new Promise<void>((resolve) => {
          release = resolve;
        });
      });
      ringing.catch(() => {});
    },
    stop: () => {
      isWanted = false;
      release?.();
      release = undefined;
      stop();
    },
  };
}

const ringtone = inOneWindow(createTone(0.12));
const ringback = createTone(0.06);

/** Plays what the state of the person's calls asks for. */
export function followWithTones(): void {
  const state = callStore.get();
  // A phone rings by itself.
  if (state.phase === 'incoming' && !nativeHost) ringtone.start();
  else ringtone.stop();
  if (!wantsRingback(state)) {
    stopRingback();
    stopRingback = () => {};
  } else if (session.isNative) {
    // The function itself marks that the phone was already told, so further changes of state do
    // not tell it again.
    if (stopRingback === stopPhoneRingback) return;
    stopRingback = stopPhoneRingback;
    tellPhone((phone) => phone.ringback?.(true));
  } else {
    stopRingback = ringback.stop;
    ringback.start();
  }
}

/** Whoever carries the sound plays it, and stops it. */
let stopRingback = () => {};
/**
 * Kept as one constant because followWithTones compares it by identity.
 */
const stopPhoneRingback = () => tellPhone((phone) => phone.ringback?.(false));
