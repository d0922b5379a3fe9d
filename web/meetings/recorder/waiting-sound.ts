/**
 * Sound that waits on this device while nobody records: its page or the whole browser was gone before the server had it. Any page of
 * the person sends it, whichever organization they work in now.
 */
import { wasRefused } from '#web/foundation/api.ts';
import { keysOnDevice } from '#web/foundation/device/device-storage.ts';
import { nativeHost } from '#web/foundation/host.ts';
import { uploadListenPiece } from '../listening/sound/sending.ts';
import { asRecorderPiece } from './browser-recorder.ts';
import { hold, meetingsBeingRecorded } from './hold-meeting.ts';
import { keptPieces } from './kept-sound.ts';
import type { RecorderPiece } from './meeting-recorder.ts';
import { nativeRecorderPiece } from './native-recorder.ts';
import { uploadMeetingPiece } from './sender.ts';

const SENDING = 'varno.sending-sound';

async function meetingsWithSound(): Promise<string[]> {
  const here = (await keptPieces()).map(({ meetingId }) => meetingId);
  const beginning = 'sibbo.seq.';
  const onPhone = nativeHost?.recorder ? keysOnDevice().filter((key) => key.startsWith(beginning)) : [];
  return [...new Set([...here, ...onPhone.map((key) => key.slice(beginning.length))])];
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

/** What does not get through now is tried again when the line is back, or the next page opens. */
export async function sendWaitingSound(): Promise<void> {
  const letGo = await hold(SENDING);
  if (!letGo) return;
  try {
    for (const meetingId of await meetingsWithSound()) {
      // oxlint-disable no-await-in-loop -- one piece after the other
      const pieces = await piecesOf(meetingId);
      // Asked last: somebody may have gone on with it meanwhile, and the latest piece is then not whole yet.
      const isRecorded = (await meetingsBeingRecorded()).includes(meetingId);
      for (const piece of isRecorded ? [] : pieces) await sendPiece(meetingId, piece);
      // oxlint-enable no-await-in-loop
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
    if (!wasRefused(error) || error.code === 'incomplete') throw error;
  }
  await piece.done();
}

/** Returns what ends it. */
export function keepSendingWaitingSound(): () => void {
  const send = () => void sendWaitingSound().catch(() => {});
  send();
  addEventListener('online', send);
  return () => removeEventListener('online', send);
}
