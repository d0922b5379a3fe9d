/** A call on hold: at most one, and it outlives a reload of the page. */
import { wordKey } from '#shared/words.ts';
import { callStore, NO_CALL, PARKED_CALL, type ParkedCall } from '#web/foundation/call-state.ts';
import { keepOnDevice } from '#web/foundation/device/device-storage.ts';
import { sleep } from '#web/foundation/sleep.ts';
import { holdCall, readOwnCall } from '../queries.ts';
import { closeMedia, tellLeft } from './ending.ts';
import { lookWhile } from './look-while.ts';
import { phoneCalls, tellEnded, tellPhone } from './phone.ts';
import { stopPresenting } from './presenting.ts';
import { change, finished, isCurrent, isInCall, placeOf, session } from './session.ts';

const LOOK_EVERY_MS = 20_000;
/** When a server that did not take it is told again. */
const TELL_AGAIN_MS = [3000, 10_000, 30_000, 60_000];

export const HOLD_ENDED = wordKey('The call on hold has ended.');

const isParked = (callId: string) => callStore.get().parked?.callId === callId;

/**
 * `keepsOther`: another call that is on hold is taken back right now, and is not to end. `phoneKnows`: the phone itself has put
 * it on hold.
 */
export function putOnHold({ keepsOther = false, phoneKnows = false } = {}): void {
  const { call, cameraOn, speakerOn, screenOn, parked, waiting, lockScreen } = callStore.get();
  if (!call || !isInCall()) return;
  if (parked && !keepsOther) endParked();
  // Before anything is asked of the server: from now on they speak with somebody else.
  void session.media?.setMic(false);
  if (screenOn || call.presenting?.by === call.identity) void stopPresenting();
  const place = placeOf(call.id);
  const record: ParkedCall = {
    ...place,
    orgId: call.orgId,
    title: call.title,
    video: cameraOn,
    at: Date.now(),
    ...(phoneCalls() && { speaker: speakerOn }),
  };
  closeMedia();
  park(record);
  if (!phoneKnows) tellPhone((phone) => phone.setHeld(true, call.id));
  callStore.set({ ...NO_CALL, waiting, lockScreen, parked: record });
}

function park(record: ParkedCall): void {
  void tellHold(record);
  keepOnDevice(PARKED_CALL, JSON.stringify(record));
}

/**
 * The server has let the person in only after they had put the call on hold: it does not know of that yet. Answers whether
 * they had.
 */
export function stayOnHold(callId: string, deviceKey: string | null): boolean {
  const { parked } = callStore.get();
  if (parked?.callId !== callId) return false;
  const record = { ...parked, deviceKey };
  park(record);
  change({ parked: record });
  return true;
}

async function tellHold(record: ParkedCall): Promise<void> {
  for (const wait of [0, ...TELL_AGAIN_MS]) {
    if (wait > 0) await sleep(wait);
    if (wait > 0 && !isParked(record.callId)) return;
    try {
      await holdCall(record);
      return;
    } catch {
      // It is on hold here anyway.
    }
  }
}

type Dropping = { notice?: typeof HOLD_ENDED; phoneKnows?: boolean };

/** It is over, or goes on somewhere else. */
export function dropParked(callId: string, { notice, phoneKnows = false }: Dropping = {}): void {
  if (!isParked(callId)) return;
  if (!phoneKnows) tellEnded(callId);
  keepOnDevice(PARKED_CALL, null);
  finished.add(callId);
  change({ parked: null, ...(notice && { notice }) });
}

export function endParked({ phoneKnows = false } = {}): void {
  const { parked } = callStore.get();
  if (!parked) return;
  void tellLeft(parked, true);
  dropParked(parked.callId, { phoneKnows });
}

export async function lookAtParked(): Promise<void> {
  const { parked } = callStore.get();
  const call = parked && (await readOwnCall(parked).catch(() => null));
  if (!call || !isParked(call.id)) return;
  // The person has just put the two together.
  if (call.mergedInto !== null && isCurrent(call.mergedInto)) {
    dropParked(call.id);
    return;
  }
  const self = call.people.find(({ membershipId }) => membershipId === call.identity);
  if (call.endedAt !== null || (self && self.state !== 'joined')) dropParked(call.id, { notice: HOLD_ENDED });
}

export const watchParked = lookWhile(
  () => callStore.get().parked !== null,
  LOOK_EVERY_MS,
  () => void lookAtParked(),
);
