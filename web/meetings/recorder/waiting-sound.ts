/**
 * Sound that waits on this device while nobody records: its page or the whole browser was gone before the server had it. Any page of
 * the person sends it, whichever organization they work in now.
 */
import { waitAfter } from '#shared/wait-after.ts';
import { keysOnDevice } from '#web/foundation/device/device-storage.ts';
import { nativeHost } from '#web/foundation/host.ts';
import { uploadListenPiece } from '../listening/sound/sending.ts';
import { meetingsApi } from '../queries.ts';
import { RECORDING_KEYS } from '../state.ts';
import { asRecorderPiece } from './browser-recorder.ts';
import { hold, meetingsBeingRecorded } from './hold-meeting.ts';
import { forgetEnd, keptPieces, pressedEnds } from './kept-sound.ts';
import type { RecorderPiece } from './meeting-recorder.ts';
import { nativeRecorderPiece } from './native-recorder.ts';
import { tellPresses } from './presses.ts';
import { isRefusedForGood } from './refused.ts';
import { uploadMeetingPiece } from './sender.ts';

const SENDING = 'varno.sending-sound';

async function meetingsWithSound(): Promise<string[]> {
  const here = (await keptPieces()).map(({ meetingId }) => meetingId);
  const onPhone = nativeHost?.recorder ? keysOnDevice().filter((key) => key.startsWith(RECORDING_KEYS)) : [];
  return [...new Set([...here, ...onPhone.map((key) => key.slice(RECORDING_KEYS.length))])];
}

/** Phones record rooms by themselves, and calls in the page. */
async function piecesOf(meetingId: string): Promise<RecorderPiece[]> {
  const phone = nativeHost?.recorder;
  const here = (await keptPieces(meetingId)).map(asRecorderPiece);
  if (!phone || here.length > 0) return here;
  const pieces = await phone.pieces(meetingId);
  return pieces.map((piece) => nativeRecorderPiece(phone, meetingId, piece));
}

/** A phone that cannot tell keeps nobody from signing out. */
export async function hasWaitingSound(): Promise<boolean> {
  const meetings = await meetingsWithSound();
  const pieces = await Promise.all(meetings.map((meetingId) => piecesOf(meetingId).catch(() => [])));
  return pieces.some(({ length }) => length > 0);
}

/** And tells of meetings that were ended here when the server could not hear it. */
export async function sendWaitingSound(): Promise<void> {
  const letGo = await hold(SENDING);
  if (!letGo) return;
  try {
    for (const meetingId of await meetingsWithSound()) {
      const pieces = await piecesOf(meetingId);
      // Asked last: somebody may have gone on with it meanwhile, and the latest piece is then not whole yet.
      const recorded = await meetingsBeingRecorded();
      const left = pieces.filter(({ heard }) => !recorded.includes(heard?.session ?? meetingId));
      if (left.length > 0) await tellPresses(meetingId);
      for (const piece of left) await sendPiece(meetingId, piece);
    }
    for (const { meetingId, at } of await pressedEnds()) {
      if ((await meetingsBeingRecorded()).includes(meetingId)) continue;
      await tellPresses(meetingId);
      await meetingsApi.end(meetingId, at).catch((error: unknown) => {
        if (!isRefusedForGood(error)) throw error;
      });
      await forgetEnd(meetingId);
    }
  } finally {
    letGo();
  }
}

async function sendPiece(meetingId: string, piece: RecorderPiece): Promise<void> {
  const sound = await piece.blob().catch(() => null);
  // It stays for the next time, and the others do not wait for it.
  if (!sound) return;
  try {
    if (piece.heard) {
      const sent = await uploadListenPiece(piece.heard, { ...piece, sound });
      if (sent === 'retry') throw new Error('It did not get through.');
    } else await uploadMeetingPiece(meetingId, piece, sound);
  } catch (error) {
    if (!isRefusedForGood(error)) throw error;
  }
  await piece.done();
}

/** After each failure in a row it waits for twice as long. */
const FIRST_RETRY_MS = 30_000;
const LAST_RETRY_MS = 10 * 60_000;

/** Returns what ends it. */
export function keepSendingWaitingSound(): () => void {
  let timer: ReturnType<typeof setTimeout> | undefined;
  let failures = 0;
  const trySending = async () => {
    clearTimeout(timer);
    try {
      await sendWaitingSound();
      failures = 0;
    } catch {
      clearTimeout(timer);
      timer = setTimeout(send, waitAfter(failures, FIRST_RETRY_MS, LAST_RETRY_MS));
      failures += 1;
    }
  };
  const send = () => void trySending();
  send();
  addEventListener('online', send);
  return () => {
    clearTimeout(timer);
    removeEventListener('online', send);
  };
}
