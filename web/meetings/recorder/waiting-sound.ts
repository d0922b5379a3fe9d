/**
 * Sound that waits on this device while nobody records: its page or the whole browser was gone before the server had it. Any page of
 * the person sends it, whichever organization they work in now.
 */

import { wasRefused } from '#web/foundation/api.ts';
import { keysOnDevice } from '#web/foundation/device/device-storage.ts';
import { nativeHost } from '#web/foundation/host.ts';
import { asRecorderPiece } from './browser-recorder.ts';
import { keptPieces } from './kept-sound.ts';
import type { RecorderPiece } from './meeting-recorder.ts';
import { nativeRecorderPiece } from './native-recorder.ts';
import { uploadMeetingPiece } from './sender.ts';

const lockOf = (meetingId: string) => `varno.recording.${meetingId}`;

/** What the page that records a meeting holds for as long as it lives. Null: another page has it. */
export function holdMeeting(meetingId: string): Promise<(() => void) | null> {
  const { locks } = navigator as Partial<Navigator>;
  if (!locks) return Promise.resolve(() => {});
  return new Promise((resolve) => {
    const hold = (lock: Lock | null) => {
      if (!lock) {
        resolve(null);
        return undefined;
      }
      return new Promise<void>((letGo) => {
        resolve(letGo);
      });
    };
    locks.request(lockOf(meetingId), { ifAvailable: true }, hold).catch(() => resolve(() => {}));
  });
}

async function waitingMeetings(): Promise<string[]> {
  if (!nativeHost?.recorder) return [...new Set((await keptPieces()).map(({ meetingId }) => meetingId))];
  const beginning = 'sibbo.seq.';
  return keysOnDevice()
    .filter((key) => key.startsWith(beginning))
    .map((key) => key.slice(beginning.length));
}

async function piecesOf(meetingId: string): Promise<RecorderPiece[]> {
  const phone = nativeHost?.recorder;
  if (!phone) return (await keptPieces(meetingId)).map(asRecorderPiece);
  const pieces = await phone.pieces(meetingId);
  return pieces.map((piece) => nativeRecorderPiece(phone, meetingId, piece));
}

let sending: Promise<void> | null = null;

export function sendWaitingSound(): Promise<void> {
  sending ??= sendAll()
    .catch(() => {})
    .finally(() => {
      sending = null;
    });
  return sending;
}

async function sendAll(): Promise<void> {
  for (const meetingId of await waitingMeetings()) {
    // oxlint-disable-next-line no-await-in-loop -- one piece after the other
    const letGo = await holdMeeting(meetingId);
    // Its own page sends it.
    if (!letGo) continue;
    try {
      // oxlint-disable-next-line no-await-in-loop
      for (const piece of await piecesOf(meetingId)) await sendPiece(meetingId, piece);
    } finally {
      letGo();
    }
  }
}

/** What does not get through now is tried again when the line is back, or the next page opens. */
async function sendPiece(meetingId: string, piece: RecorderPiece): Promise<void> {
  try {
    await uploadMeetingPiece(meetingId, piece, await piece.blob());
  } catch (error) {
    if (!wasRefused(error) || error.code === 'incomplete') throw error;
  }
  await piece.done();
}

/** Returns what ends it. */
export function keepSendingWaitingSound(): () => void {
  const send = () => void sendWaitingSound();
  send();
  addEventListener('online', send);
  return () => removeEventListener('online', send);
}
