/** How far the recording of a meeting has come on this device. */
import { newClientKey } from '#web/foundation/client-key.ts';
import { keepOnDevice, PERSONAL, readFromDevice } from '#web/foundation/device/device-storage.ts';
import { onThisClock } from '#web/foundation/server-clock.ts';
import { RECORDING_KEYS } from '../state.ts';
import { recordedHere } from './kept-sound.ts';

const seqKey = (meetingId: string) => RECORDING_KEYS + meetingId;

const numberUnder = (key: string): number => {
  const kept = Number(readFromDevice(key));
  return Number.isFinite(kept) && kept > 0 ? kept : 0;
};

export const storedNextPieceSeq = (meetingId: string): number => numberUnder(seqKey(meetingId));

/** It only ever rises. */
export function storeNextPieceSeq(meetingId: string, seq: number): void {
  if (seq + 1 > storedNextPieceSeq(meetingId)) keepOnDevice(seqKey(meetingId), String(seq + 1));
}

const DEVICE = `${PERSONAL}recorder`;

/** By which the server tells apart two devices that record the same meeting. */
export function recordingDevice(): string {
  const known = readFromDevice(DEVICE);
  if (known) return known;
  const name = newClientKey();
  keepOnDevice(DEVICE, name);
  return name;
}

/**
 * The first number of what is recorded now: the second of the meeting, by which the server knows when it was. One is always left
 * out after what came before, so that nothing seems to follow it at once.
 */
export async function firstPieceSeq({ id, createdAt }: { id: string; createdAt: string }): Promise<number> {
  const { nextSeq = 0 } = (await recordedHere(id)) ?? {};
  const next = Math.max(storedNextPieceSeq(id), nextSeq);
  const second = Math.floor((Date.now() - onThisClock(Date.parse(createdAt))) / 1000);
  return Math.max(next > 0 ? next + 1 : 0, second, 0);
}
