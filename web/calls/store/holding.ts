/** Two calls at once: taking back the one on hold, answering the one that waits, and making one of both. */
import { wordKey } from '#shared/words.ts';
import { callStore } from '#web/foundation/call-state.ts';
import { mergeCalls, readCall, readOwnCall } from '../queries.ts';
import { afterCall, endCall } from './ending.ts';
import { accept, isBusy, makeActive } from './joining.ts';
import { dropParked, HOLD_ENDED, putOnHold } from './parking.ts';
import { decline } from './ringing.ts';
import { applyCall, change, isInCall } from './session.ts';

const NOT_BACK = wordKey('The call on hold could not be taken back. Try again.');

let takingBack: string | null = null;

/** A call that goes on meanwhile takes its place. */
export async function resumeParked(): Promise<void> {
  const { parked } = callStore.get();
  if (!parked || isBusy() || takingBack === parked.callId) return;
  const { callId, orgId, video, speaker } = parked;
  takingBack = callId;
  try {
    const call =
      (parked.deviceKey && (await readOwnCall(parked).catch(() => null))) ||
      (await makeActive(orgId)
        .then(() => readCall(callId))
        .catch(() => null));
    if (call?.endedAt === null) await makeActive(orgId).catch(() => {});
    if (callStore.get().parked?.callId !== callId || isBusy()) return;
    if (!call) change({ notice: NOT_BACK });
    else if (call.endedAt === null) await accept(callId, { video, speaker, known: call });
    else {
      dropParked(callId, { notice: HOLD_ENDED });
      // Somebody may have been waiting behind it.
      afterCall.goOn();
    }
  } finally {
    takingBack = null;
  }
}

export async function answerWaiting(current: 'hold' | 'end'): Promise<void> {
  const { waiting } = callStore.get();
  if (!waiting) return;
  change({ waiting: null });
  if (current === 'end') endCall('left', { tell: 'leave', hangUp: true, hasNext: true });
  else putOnHold();
  await accept(waiting.id, { known: waiting });
}

export function declineWaiting(): void {
  const { waiting } = callStore.get();
  if (waiting) decline(waiting.id);
}

/** Fails when the server does not put them together. */
export async function merge(): Promise<void> {
  const { call, parked } = callStore.get();
  if (!call || !parked || !isInCall() || call.orgId !== parked.orgId) return;
  const merged = await mergeCalls(call.id, parked.callId);
  applyCall(merged);
  dropParked(parked.callId);
}

// The call is over: whoever is on hold is waiting, and then whoever rings.
afterCall.goOn = () => {
  const { parked, waiting, phase } = callStore.get();
  if (phase !== 'idle' || isBusy()) return;
  if (parked) void resumeParked();
  else if (waiting) change({ waiting: null, phase: 'incoming', call: waiting, endedReason: null });
};
