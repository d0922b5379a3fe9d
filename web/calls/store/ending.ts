/** The end of a call on this page, whoever brings it about. */
import type { Word } from '#shared/words.ts';
import { callStore, NO_CALL } from '#web/foundation/call-state.ts';
import { declineCall, leaveCall } from '../queries.ts';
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
  const { call, phase, parked, waiting, screenOn, lockScreen } = callStore.get();
  const place = call && { callId: call.id, deviceKey: session.deviceKey };
  if (screenOn) stopPhoneScreen();
  closeMedia();
  if (place) {
    // Nobody here turned it down, so when it rings again somebody means it.
    if (reason !== 'missed') finished.add(place.callId);
    keepMuted(place.callId, false);
    // It is over here, whether the server hears of it or not: then it misses the beats.
    const told = tell === 'decline' ? declineCall(place.callId) : tell && leaveCall(place, hangUp);
    told?.catch(() => {});
    if (!phoneKnows) tellEnded(place.callId);
  }
  // What could not even begin is told too.
  const endedReason = call || error ? reason : null;
  callStore.set({ ...NO_CALL, parked, waiting, lockScreen, endedReason, error: error ?? null });
  const wasInCall = phase === 'connecting' || phase === 'live';
  if (wasInCall && !hasNext && reason !== 'moved') setTimeout(() => afterCall.goOn());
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
