/** What the phone around the page tells of calls: people answer, hold and end them on its own call screen, too. */
import { callStore } from '#web/foundation/call-state.ts';
import type { PhoneSound } from '#web/foundation/host/phone-calls.ts';
import { keepMuted } from './choices.ts';
import { endCall } from './ending.ts';
import { resumeParked } from './holding.ts';
import { accept, checkWhetherGone } from './joining.ts';
import { setMic } from './media.ts';
import { endParked, putOnHold } from './parking.ts';
import { stopScreen } from './presenting.ts';
import { decline, ring } from './ringing.ts';
import { change, isInCall, isStillIn, session } from './session.ts';

export const phoneEvents = {
  /** `orgId`: of the organization that has to be the active one for it. */
  nativeAnswer: (callId: string, orgId?: string) => accept(callId, orgId ? { orgId } : {}),

  nativeIncoming: ring,

  /** Somebody wants to see the call. */
  nativeOpen: async (callId: string): Promise<void> => {
    const { phase, parked } = callStore.get();
    if (isStillIn(callId)) dispatchEvent(new Event('varno:call-open'));
    else if (parked?.callId === callId) await resumeParked();
    else if (phase === 'idle') await accept(callId);
  },

  nativeLockScreen: (on: boolean): void => {
    if (callStore.get().lockScreen !== on) change({ lockScreen: on });
  },

  nativeMicChanged: async (on: boolean): Promise<void> => {
    const { call, micOn } = callStore.get();
    if (!call || !isInCall() || micOn === on) return;
    if (session.isNative) {
      keepMuted(call.id, !on);
      change({ micOn: on });
    } else await setMic(on);
  },

  nativeHeld: async (callId: string, on: boolean): Promise<void> => {
    const { parked } = callStore.get();
    if (on && isStillIn(callId)) {
      // With another one on hold, the two change places.
      if (parked) await resumeParked();
      else putOnHold({ phoneKnows: true });
    } else if (!on && parked?.callId === callId) await resumeParked();
  },

  nativeOutput: (output: PhoneSound): void => {
    if (isInCall()) change({ output });
  },

  /** The sound that the phone carries has ended: perhaps the call has. */
  nativeAudioLost: async (callId: string): Promise<void> => {
    if (isStillIn(callId)) await checkWhetherGone(callId, false);
  },

  nativeEnded: (callId: string, declined: boolean): void => {
    const { call, phase, parked, waiting } = callStore.get();
    const phoneKnows = true;
    if (parked?.callId === callId) endParked({ phoneKnows });
    else if (declined) decline(callId, { phoneKnows });
    // One that waits goes on waiting: somebody else's phone has stopped ringing.
    else if (waiting?.id !== callId && call?.id === callId && phase !== 'idle') {
      endCall('left', { tell: 'leave', hangUp: true, phoneKnows });
    }
  },

  nativeScreenEnded: stopScreen,
};
