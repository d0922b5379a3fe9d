/** The end of a call on this page, whoever brings it about. */
import type { Word } from '#shared/words.ts';
import { wasRefused } from '#web/foundation/api.ts';
import { type CallState, callStore, NO_CALL } from '#web/foundation/call-state.ts';
import { untilNextTry } from '#web/foundation/next-try.ts';
import { type CallPlace, declineCall, leaveCall } from '../queries.ts';
import { stopKeepingAlive } from './alive.ts';
import { keepMuted } from './choices.ts';
import { stopWatchingHeat } from './heat.ts';
import { tellEnded } from './phone.ts';
import { stopPhoneScreen } from './presenting.ts';
import { finished, session } from './session.ts';
import { stopCheckingSound } from './sound.ts';

type Ending = {
  /** What the server is told. */
  tell?: 'leave' | 'decline';
  /** The person ended it: of a call of two that is the end for both. */
  hangUp?: boolean;
  error?: Word;
  /** The phone itself ended it. */
  phoneKnows?: boolean;
  /** Another call follows at once, so nothing else takes its place. */
  hasNext?: boolean;
};

/** What comes after a call: the one on hold, or one that waits. `holding.ts`, which stands on this, says so. */
export const afterCall = { goOn: () => {} };

export function endCall(
  reason: string | null,
  { tell, hangUp = false, error, phoneKnows = false, hasNext = false }: Ending = {},
): void {
  const before = callStore.get();
  const { call, phase, parked, waiting, screenOn, lockScreen } = before;
  const place = call && { callId: call.id, deviceKey: session.deviceKey };
  if (screenOn) stopPhoneScreen();
  closeMedia();
  if (place) {
    // Nobody here turned it down, so when it rings again somebody means it.
    if (reason !== 'missed') finished.add(place.callId);
    // Whoever was only cut off, and comes back, is as they were.
    if (hangUp) keepMuted(place.callId, false);
    // It is over here, whether the server hears of it or not.
    if (tell === 'decline') declineCall(place.callId).catch(() => {});
    else if (tell) void tellLeft(place, hangUp);
    if (!phoneKnows) tellEnded(place.callId);
  }
  // What could not even begin is told too.
  const endedReason = call || error ? reason : null;
  const lost = lostAfter(before, reason);
  callStore.set({ ...NO_CALL, parked, lost, waiting, lockScreen, endedReason, error: error ?? null });
  const wasInCall = phase === 'connecting' || phase === 'live';
  if (wasInCall && !hasNext && reason !== 'moved') setTimeout(() => afterCall.goOn());
}

/** What one press leads back to: the call that just broke off, or an earlier one. */
function lostAfter({ call, cameraOn, lost }: CallState, reason: string | null): CallState['lost'] {
  if (!call) return lost;
  const { id: callId, title } = call;
  if (reason === 'lost') return { callId, title, video: cameraOn };
  // Also whoever did not hear that the others rang them again.
  return lost?.callId === callId && reason !== 'missed' ? null : lost;
}

/** By then the server has missed the beats. */
const MOST_TRIES = 7;

/** The others wait for it, so the server is told until it has heard it, or the person has come back to the call. */
export async function tellLeft(place: CallPlace, hangUp: boolean): Promise<void> {
  for (let failures = 0; failures < MOST_TRIES; failures += 1) {
    try {
      await leaveCall(place, hangUp);
      return;
    } catch (error) {
      // Without a key of its own this page would speak for the person's other windows, too.
      if (wasRefused(error) || place.deviceKey === null) return;
    }
    await untilNextTry(failures);
    if (!finished.has(place.callId)) return;
  }
}

/** Lets go of everything that belongs to the call: no timer and no device runs on. */
export function closeMedia(): void {
  stopKeepingAlive();
  stopCheckingSound();
  stopWatchingHeat();
  session.media?.close();
  session.media = null;
  session.deviceKey = null;
  session.wantsCamera = false;
  session.isNative = false;
}

export function leave(): void {
  const { phase, call } = callStore.get();
  if (phase === 'incoming') endCall('declined', { tell: 'decline' });
  else if (call) endCall('left', { tell: 'leave', hangUp: true });
}
