/** A phone that grows warm sends and shows less, and pauses the camera before it would switch itself off. */
import { wordKey } from '#shared/words.ts';
import { callStore } from '#web/foundation/call-state.ts';
import type { PowerReading, ThermalState } from '#web/foundation/host/phone-calls.ts';
import { sleep } from '#web/foundation/sleep.ts';
import { factsLine } from '../media/video-facts.ts';
import { nextStep, targetStep } from '../media/video-quality.ts';
import { reportVideo } from '../queries.ts';
import { pauseCamera, setCamera, warnOfWarmth } from './media.ts';
import { phoneCalls } from './phone.ts';
import { change, isStillIn, platform, session } from './session.ts';

const LOOK_EVERY_MS = 30_000;
const FIRST_REPORT_MS = 60_000;
/**
 * Six looks of 30 seconds: a report every three minutes, besides the first one and those at each
 * change of step.
 */
const LOOKS_PER_REPORT = 6;
/** Nobody waits longer for their camera. */
const READ_WITHIN_MS = 1500;

const COOLED = wordKey('Your phone has cooled down, so your video is back.');

type Reading = { thermal: ThermalState | null; power: PowerReading | null };

/**
 * There is one watch at a time. Stopping puts an empty function back, so stopping twice does no
 * harm.
 */
let stop = () => {};

export function stopWatchingHeat(): void {
  stop();
  stop = () => {};
}

/** Resolves with the first readings, or soon without them. */
export async function watchHeat(callId: string): Promise<void> {
  stopWatchingHeat();
  const phone = phoneCalls();
  const reading: Reading = { thermal: null, power: null };
  // Since when the target has been below the current step; null while it is not.
  let coolerSince: number | null = null;
  let hasWarned = false;
  let looks = 0;
  session.heat = { step: 0, hasPausedCamera: false };

  const report = () => void reportFacts(callId, reading);
  // Compares the step with what the readings ask for. At step 2 with a target of 1, the first look
  // passes 0 ms to `nextStep` and the look 30 seconds later passes 30,000. A target that rises
  // again in between resets the clock.
  const judge = () => {
    if (!isStillIn(callId)) return;
    const { step } = session.heat;
    const target = targetStep(reading.thermal, reading.power, callStore.get().quality);
    coolerSince = target < step ? (coolerSince ?? Date.now()) : null;
    const next = nextStep(step, target, Date.now() - (coolerSince ?? Date.now()));
    if (next === step) return;
    session.heat.step = next;
    // Each step down takes its own minute.
    coolerSince = target < next ? Date.now() : null;
    const { media } = session;
    if (next >= 2 && callStore.get().sharp) {
      change({ sharp: false });
      void media?.setSharp(false);
    }
    // The step also stays in `session.heat`, from which a new connection takes it over.
    void media?.setHeatStep(next);
    const { cameraOn } = callStore.get();
    // At step 3 the camera pauses. Below it the camera returns only if `hasPausedCamera` is set,
    // so one that the person turned off stays off.
    if (next === 3 && cameraOn) void pauseCamera();
    else if (step === 3 && session.heat.hasPausedCamera) void bringCameraBack();
    else if (next === 2 && cameraOn && !hasWarned) {
      hasWarned = true;
      warnOfWarmth();
    }
    report();
  };
  // A failed reading keeps the last known one.
  const readPower = async () => {
    reading.power = (await phone?.power().catch(() => null)) ?? reading.power;
  };

  const readThermal = async () => {
    const state = (await phone?.thermal().catch(() => null)) ?? null;
    // What the phone has told meanwhile is newer.
    reading.thermal ??= state;
  };

  const unsubscribe = phone?.onThermal(({ state }) => {
    reading.thermal = state;
    judge();
  });
  const first = setTimeout(report, FIRST_REPORT_MS);
  // Runs without a phone around the page, too: the readings stay null then, and the reports still
  // go out.
  const looking = setInterval(() => {
    looks += 1;
    if (looks % LOOKS_PER_REPORT === 0) report();
    void readPower().then(judge);
  }, LOOK_EVERY_MS);
  stop = () => {
    clearTimeout(first);
    clearInterval(looking);
    unsubscribe?.();
  };
  if (!phone) return;
  const readings = Promise.all([readPower(), readThermal()]).then(judge);
  // The race cancels nothing: readings that come later are still judged, when the camera may
  // already be on.
  await Promise.race([readings, sleep(READ_WITHIN_MS)]);
}

async function bringCameraBack(): Promise<void> {
  const { media } = session;
  // Cleared before the wait, so that another judgement meanwhile does not turn the camera on a
  // second time. The notice appears only if the connection is the same and the camera really came
  // on.
  session.heat.hasPausedCamera = false;
  await setCamera(true);
  if (session.media === media && callStore.get().cameraOn) change({ notice: COOLED });
}

async function reportFacts(callId: string, { thermal, power }: Reading): Promise<void> {
  const facts = await session.media?.videoFacts().catch(() => null);
  // The call may have ended while the facts were gathered. A report that fails is dropped, since
  // nothing in the call depends on it.
  if (!facts || !isStillIn(callId)) return;
  const { quality, sharp } = callStore.get();
  const video = factsLine(facts, thermal, session.heat.step, quality, power, sharp);
  reportVideo(callId, { platform: platform(), video }).catch(() => {});
}
