/** Calls that ring for the person, one after the other, and what the server tells of them. */
import type { Call } from '#shared/records/calls.ts';
import type { LiveEvent } from '#shared/records/live-events.ts';
import { wasRefused } from '#web/foundation/api.ts';
import { callStore } from '#web/foundation/call-state.ts';
import { nativeHost } from '#web/foundation/host.ts';
import { declineCall, readCall, readOwnCall } from '../queries.ts';
import { endCall } from './ending.ts';
import { isAccepting, isBusy, takeEnd } from './joining.ts';
import { lookWhile } from './look-while.ts';
import { lookAtParked } from './parking.ts';
import { giveWayToPresenter } from './presenting.ts';
import { applyCall, change, finished, isCurrent, isInCall, placeOf, session } from './session.ts';

const LOOK_EVERY_MS = 10_000;

let checking: string | null = null;
/** While one rings there is no place for others: they follow once it is answered or declined. */
const ringLater = new Set<string>();

const ringsForMe = ({ people, identity, endedAt }: Call): boolean => {
  const self = people.find(({ membershipId }) => membershipId === identity);
  return endedAt === null && (!self || self.state === 'ringing');
};

/** Whoever was only cut off may be rung again. */
const isDoneWith = (callId: string): boolean =>
  finished.has(callId) && callStore.get().lost?.callId !== callId;

export async function ring(callId: string): Promise<void> {
  const { call, parked, waiting } = callStore.get();
  const isKnown = [call?.id, parked?.callId, waiting?.id, checking].includes(callId) || isAccepting(callId);
  // A phone that carries the sound shows a second call itself.
  if (isKnown || isDoneWith(callId) || (isInCall() && session.isNative)) return;
  if (!hasPlace()) {
    ringLater.add(callId);
    return;
  }
  checking = callId;
  const rings = await readCall(callId).catch(() => null);
  const hasStopped = checking !== callId;
  if (!hasStopped) checking = null;
  const isWanted = !hasStopped && !isDoneWith(callId) && !isAccepting(callId);
  if (rings && ringsForMe(rings) && isWanted) show(rings);
  ringNext();
}

/** Meanwhile another one may have come, or been answered. */
function show(rings: Call): void {
  if (!hasPlace()) ringLater.add(rings.id);
  else if (isInCall()) change({ waiting: rings });
  else change({ phase: 'incoming', call: rings, error: null, endedReason: null });
}

const hasPlace = () => {
  const { phase, waiting } = callStore.get();
  return checking === null && !isBusy() && phase !== 'incoming' && waiting === null;
};

/** After every change of the state. */
export function ringNext(): void {
  const [next] = ringLater;
  if (!next || !hasPlace()) return;
  ringLater.delete(next);
  void ring(next);
}

export function handleEvent(event: LiveEvent): void {
  if (event.type !== 'call') return;
  const { action, callId } = event;
  const { phase, parked, waiting } = callStore.get();
  if (action === 'stop') {
    ringLater.delete(callId);
    // What is being read of it may be older.
    if (checking === callId) checking = null;
  }
  if (action === 'ring') void ring(callId);
  else if (waiting?.id === callId) void lookAtWaiting(callId, action === 'stop');
  else if (parked?.callId === callId) void lookAtParked();
  else if (isCurrent(callId) && !isAccepting(callId)) {
    if (action === 'stop' && phase === 'incoming') stopRinging(callId);
    else void lookAtCurrent(callId);
  }
}

/** On a phone it may have stopped because the person has just answered it on the phone's own screen. */
const ANSWERED_WITHIN_MS = 1500;

function stopRinging(callId: string): void {
  const stop = () => {
    const isStillRinging = isCurrent(callId) && callStore.get().phase === 'incoming' && !isAccepting(callId);
    if (isStillRinging) endCall('missed', { phoneKnows: true });
  };
  if (nativeHost) setTimeout(stop, ANSWERED_WITHIN_MS);
  else stop();
}

async function lookAtWaiting(callId: string, hasStopped: boolean): Promise<void> {
  const call = hasStopped ? null : await readCall(callId).catch(() => undefined);
  // Without an answer it goes on ringing.
  if (call === undefined || callStore.get().waiting?.id !== callId) return;
  if (!call || !ringsForMe(call)) change({ waiting: null });
}

async function lookAtCurrent(callId: string): Promise<void> {
  const call = await readOwnCall(placeOf(callId)).catch(() => null);
  if (!call || !isCurrent(callId) || isAccepting(callId)) return;
  // Nobody is taken along to a call that they never answered.
  if (callStore.get().phase === 'incoming' && !ringsForMe(call)) endCall('missed');
  else if (call.endedAt !== null) await takeEnd(call);
  else {
    applyCall(call);
    giveWayToPresenter();
  }
}

/** That it stopped may have been told while the page was offline. */
export const watchRinging = lookWhile(
  () => callStore.get().phase === 'incoming' || callStore.get().waiting !== null,
  LOOK_EVERY_MS,
  () => {
    const { phase, call, waiting } = callStore.get();
    if (waiting) void lookAtWaiting(waiting.id, false);
    if (phase === 'incoming' && call) void lookAtCurrent(call.id);
  },
);

/** The call that broke off goes on for as long as somebody talks there. */
export const watchLost = lookWhile(
  () => callStore.get().lost !== null,
  LOOK_EVERY_MS,
  () => void lookAtLost(),
);

async function lookAtLost(): Promise<void> {
  const { lost } = callStore.get();
  if (!lost) return;
  const isOver = await readCall(lost.callId).then(({ endedAt }) => endedAt !== null, wasRefused);
  if (isOver && callStore.get().lost === lost) change({ lost: null });
}

export function decline(callId = callStore.get().call?.id, { phoneKnows = false } = {}): void {
  const { waiting, phase } = callStore.get();
  if (!callId) return;
  if (waiting?.id === callId) change({ waiting: null });
  if (isCurrent(callId)) {
    if (phase === 'incoming') endCall('declined', { tell: 'decline', phoneKnows });
    return;
  }
  finished.add(callId);
  declineCall(callId).catch(() => {});
}
