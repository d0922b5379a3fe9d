/** Starting calls, answering them, and what becomes of their connection. */
import type { Call } from '#shared/records/calls.ts';
import type { JoinCall } from '#shared/rules/calls.ts';
import { voiceNoteRegistry } from '#web/files/public/voice-note-registry.ts';
import { callStore, PARKED_CALL } from '#web/foundation/call-state.ts';
import { isAnythingOwnAtStake } from '#web/foundation/device/ask-before-leaving.ts';
import { keepOnDevice } from '#web/foundation/device/device-storage.ts';
import { finishRecordings } from '#web/foundation/dictation/record-sound.ts';
import { sleep } from '#web/foundation/sleep.ts';
import { joinCall, postCall, readCall, readOwnCall, workIn } from '../queries.ts';
import { askSoon, keepAlive, waitForLine } from './alive.ts';
import { isMutedIn, keepMuted } from './choices.ts';
import { endCall, tellLeft } from './ending.ts';
import { watchHeat } from './heat.ts';
import { askForMarks } from './marks.ts';
import { openMedia, refreshPeople, setCamera, setMic, turnMicAsBefore } from './media.ts';
import { putOnHold, stayOnHold } from './parking.ts';
import {
  keepSpeaker,
  phoneCalls,
  readOutput,
  setSpeaker,
  tellConnected,
  tellPhone,
  tellStarted,
  wantsSpeaker,
} from './phone.ts';
import { stopPhoneScreen } from './presenting.ts';
import {
  applyCall,
  change,
  finished,
  isCurrent,
  isStillIn,
  NOT_CONNECTED,
  placeOf,
  session,
} from './session.ts';
import { checkSoundOf } from './sound.ts';

type StartOptions = { video?: boolean; ring?: readonly string[] };
/** `known`: the call, when the page has read it just now. */
type AcceptOptions = {
  video?: boolean;
  /** On phones; without it that is chosen anew. */
  speaker?: boolean | undefined;
  orgId?: string;
  known?: Call;
};

const carriesSound = () => phoneCalls()?.nativeAudio === true;
/** What the server is told of a page that comes to a call. `deviceKey`: it has been there all the while. */
const howToJoin = (deviceKey: string | null = null): JoinCall => ({
  ...(carriesSound() && { nativeAudio: true }),
  ...(deviceKey && { deviceKey }),
});

/** Only one call begins at a time. Of those that are accepted meanwhile the last one follows. */
let underway: { callId: string | null } | null = null;
let queued: { callId: string; options: AcceptOptions } | null = null;

export const isBusy = (): boolean => underway !== null;
export const isAccepting = (callId: string): boolean => underway?.callId === callId;

async function alone(callId: string | null, work: () => Promise<void>): Promise<void> {
  underway = { callId };
  try {
    await work();
  } finally {
    underway = null;
    const next = queued;
    queued = null;
    if (next && !finished.has(next.callId)) setTimeout(() => void accept(next.callId, next.options));
  }
}

export async function start(
  conversationId: string,
  { video = false, ring = [] }: StartOptions = {},
): Promise<void> {
  if (isBusy() || callStore.get().phase !== 'idle') return;
  await alone(null, async () => {
    pauseOtherMedia();
    change({ phase: 'connecting', error: null, endedReason: null });
    try {
      const call = await postCall(conversationId, ring, carriesSound());
      session.deviceKey = call.deviceKey ?? null;
      change({ call });
      tellStarted(call, video);
      await goLive(call, video);
    } catch {
      endCall('lost', { tell: 'leave', error: NOT_CONNECTED });
    }
  });
}

/** Answers a call that rings, or joins one that runs. Without an id it is the one that the page shows. */
export async function accept(callId = callStore.get().call?.id, options: AcceptOptions = {}): Promise<void> {
  if (!callId || isStillIn(callId)) return;
  if (isBusy()) {
    if (!isAccepting(callId)) queued = { callId, options };
    return;
  }
  await alone(callId, async () => {
    const { phase, call: before, parked, waiting } = callStore.get();
    putOnHold({ keepsOther: parked?.callId === callId });
    if (waiting?.id === callId) change({ waiting: null });
    // Another one that rings goes on ringing beside it.
    if (phase === 'incoming' && before?.id !== callId) {
      change({ phase: 'connecting', call: null, waiting: before });
    }
    let hasBegun = false;
    try {
      finished.delete(callId);
      if (options.orgId) await makeActive(options.orgId);
      const { call: current } = callStore.get();
      const known = options.known ?? (current?.id === callId ? current : await readCall(callId));
      if (known.endedAt !== null) {
        change({ call: known });
        endCall(known.reason);
        return;
      }
      if (callStore.get().parked?.callId === callId) {
        keepOnDevice(PARKED_CALL, null);
        change({ parked: null });
      }
      pauseOtherMedia();
      change({ phase: 'connecting', call: known, error: null, endedReason: null });
      tellStarted(known, options.video ?? false);
      hasBegun = true;
      const call = await joinCall(callId, howToJoin());
      if (!isStillIn(callId)) {
        giveBack(call);
        return;
      }
      if (call.endedAt !== null) {
        await takeEnd(call);
        return;
      }
      session.deviceKey = call.deviceKey ?? null;
      change({ call });
      await goLive(call, options.video ?? false, options.speaker);
    } catch {
      // Whoever gave up or put it on hold meanwhile needs no explanation.
      const isWanted = hasBegun ? isStillIn(callId) : !finished.has(callId);
      if (isWanted) endCall('lost', { tell: 'leave', error: NOT_CONNECTED });
    }
  });
}

/** Ended or put on hold here while the server still let the person in: it must not keep a place that nobody takes. */
function giveBack({ id: callId, deviceKey: key }: Call): void {
  const deviceKey = key ?? null;
  if (!stayOnHold(callId, deviceKey)) void tellLeft({ callId, deviceKey }, true);
}

async function goLive(call: Call, video: boolean, speaker?: boolean): Promise<void> {
  if (call.live) {
    const media = await openMedia(call, (why) => void lose(call.id, why));
    if (!isStillIn(call.id)) {
      media.close();
      return;
    }
    session.media = media;
    refreshPeople();
    askForMarks();
  }
  change({ phase: 'live' });
  keepAlive(call.id, (reason) => void takeEnd({ id: call.id, reason, mergedInto: null }));
  if (!call.live) return;
  checkSoundOf(call.id, () => repair(call.id));
  const wantsCamera = video || session.wantsCamera;
  if (phoneCalls()) {
    setSpeaker(speaker ?? wantsSpeaker(wantsCamera), true);
    tellConnected(call, wantsCamera);
    void readOutput(call.id);
  }
  // Somebody may take their time to allow it, and hears the others meanwhile.
  void turnMicAsBefore(call.id).then(() => keepSpeaker(call.id));
  session.wantsCamera = wantsCamera;
  void turnCameraAsWanted(call.id);
}

/** Not before it is known how warm the phone is. */
async function turnCameraAsWanted(callId: string): Promise<void> {
  await watchHeat(callId);
  if (session.wantsCamera && isStillIn(callId)) await setCamera(true);
}

type Ended = { id: string; reason: string | null; mergedInto: string | null };

/** The server says that the call is over. Those of a call that was merged into another one follow there. */
export async function takeEnd({ id, reason, mergedInto }: Ended): Promise<void> {
  if (!isCurrent(id)) return;
  if (reason !== 'merged') {
    endCall(reason, reason === 'lost' ? { error: NOT_CONNECTED } : {});
    return;
  }
  const target = mergedInto ?? (await readOwnCall(placeOf(id)).catch(() => null))?.mergedInto;
  if (!isCurrent(id)) return;
  const wasMuted = isMutedIn(id);
  const { cameraOn } = callStore.get();
  endCall('merged', { hasNext: Boolean(target) });
  if (!target) return;
  // Whoever was muted is not heard because somebody else puts calls together.
  keepMuted(target, wasMuted);
  await accept(target, { video: cameraOn });
}

async function lose(callId: string, why: 'moved' | 'ended' | 'lost'): Promise<void> {
  if (why === 'moved') endCall('moved');
  else if (why === 'lost' && phoneCalls()) await comeBack(callId);
  else await checkWhetherGone(callId, why === 'ended');
}

const COME_BACK_AFTER_MS = [0, 2000, 5000];

/** Lines break again and again as people walk or ride, and the call goes on. */
async function comeBack(callId: string): Promise<void> {
  const before = session.media;
  for (const wait of COME_BACK_AFTER_MS) {
    if (wait > 0) await sleep(wait);
    if (session.media !== before || !isStillIn(callId)) return;
    try {
      await connectAnew(callId);
      return;
    } catch {
      const call = await readCall(callId).catch(() => null);
      if (call && call.endedAt !== null) {
        await takeEnd(call);
        return;
      }
    }
  }
  if (session.media === before && isStillIn(callId)) endCall('lost', { tell: 'leave', error: NOT_CONNECTED });
}

/** `roomFinished`: whatever carried the media has closed the room, which the server may know or not. */
export async function checkWhetherGone(callId: string, roomFinished: boolean): Promise<void> {
  const { media } = session;
  const call = await askSoon(callId);
  if (session.media !== media || !isStillIn(callId)) return;
  if (call && call.endedAt !== null) await takeEnd(call);
  else if (roomFinished) endCall('room_finished', { tell: 'leave' });
  else endCall('lost', { tell: 'leave', error: NOT_CONNECTED });
}

/**
 * For sound that does not pass: whoever carries it connects anew. Answers false where the line itself was broken: once it is back,
 * so is the room, and closed before then it could not be joined again.
 */
export async function repair(callId: string): Promise<boolean> {
  if (session.isNative) {
    await phoneCalls()
      ?.reconnectAudio?.()
      .catch(() => {});
    await sleep(RECONNECTED_MS);
    return true;
  }
  const before = session.media;
  if (!before) return true;
  const isWanted = () => session.media === before && isStillIn(callId);
  const wasBroken = await waitForLine(callId, isWanted);
  if (wasBroken || !isWanted()) return !wasBroken;
  before.close();
  await comeBack(callId);
  return true;
}

const RECONNECTED_MS = 1500;

/** Joins the room once more, from the same page: what it presents goes on. */
async function connectAnew(callId: string): Promise<void> {
  const before = session.media;
  const isWanted = () => session.media === before && isStillIn(callId);
  // It would go on beside a call that does not know of it.
  if (callStore.get().screenOn) stopPhoneScreen();
  const call = await joinCall(callId, howToJoin(session.deviceKey));
  if (!isStillIn(callId)) giveBack(call);
  if (!isWanted()) return;
  if (call.endedAt !== null || !call.live) {
    await takeEnd(call);
    return;
  }
  // The key from before counts for nothing any more, also for whoever leaves right now.
  session.deviceKey = call.deviceKey ?? null;
  const media = await openMedia(call, (why) => void lose(callId, why));
  if (!isWanted()) {
    media.close();
    return;
  }
  session.media = media;
  // What has changed while it connected is newer than that answer: the marks hang on what is presented.
  applyCall(call);
  const { call: known } = callStore.get();
  change({ call: known && { ...known, live: call.live }, screenOn: false });
  askForMarks();
  tellPhone((phone) => phone.connected({ callId, ...(call.deviceKey && { deviceKey: call.deviceKey }) }));
  const { micOn } = callStore.get();
  if (session.isNative) media.markMic(micOn);
  else if (micOn) void setMic(true).then(() => keepSpeaker(callId));
  void media.setHeatStep(session.heat.step);
  if (session.wantsCamera) void setCamera(true);
  refreshPeople();
}

/**
 * The screens follow the window's own event. People talk wherever they work: a page that holds something unfinished, such as a form,
 * stays as it is.
 */
export async function makeActive(organizationId: string): Promise<void> {
  if (isAnythingOwnAtStake()) return;
  if (await workIn(organizationId)) dispatchEvent(new Event('varno:org-switched'));
}

function pauseOtherMedia(): void {
  finishRecordings();
  voiceNoteRegistry.pauseAll();
  for (const media of document.querySelectorAll<HTMLMediaElement>('audio, video')) {
    if (!media.paused && !media.srcObject) media.pause();
  }
}
