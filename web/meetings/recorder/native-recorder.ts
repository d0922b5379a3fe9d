/** The phone's own recorder, which goes on while the screen is locked and the page is gone. */
import type { PhoneRecorder, RecordedPiece } from '#web/foundation/host/phone-host.ts';
import { type MeetingRecorder, PIECE_SECONDS, type RecorderPiece } from './meeting-recorder.ts';
import { recordingDevice, storeNextPieceSeq } from './numbers.ts';

/**
 * Whatever is recorded stays with the phone until `done` names it, so an adapter made anew for the
 * same meeting still finds the pieces left from before.
 */
export function createNativeMeetingRecorder(phone: PhoneRecorder, meetingId: string): MeetingRecorder {
  const begin = async (firstSeq: number) => {
    await phone.start({ meetingId, firstSeq, pieceSeconds: PIECE_SECONDS });
    // Comes after the start, so that a start that fails uses up no number.
    storeNextPieceSeq(meetingId, firstSeq);
  };
  const state = async () => {
    const { meetingId: recorded, recording, paused } = await phone.state();
    // The phone may be busy with another meeting, which counts here as neither recording nor
    // paused.
    const isThis = recorded === meetingId;
    return { recording: isThis && recording, paused: isThis && paused };
  };
  return {
    kind: 'native',
    background: true,
    start: begin,
    pause: async () => {
      await phone.pause();
    },
    // The phone may have ended the app, and with it the recording.
    resume: async (firstSeq) => {
      if ((await state()).recording) await phone.resume();
      else await begin(firstSeq);
    },
    stop: async () => {
      await phone.stop();
    },
    status: state,
    pending: async () =>
      (await phone.pieces(meetingId)).map((piece) => nativeRecorderPiece(phone, meetingId, piece)),
    onPiece: (listener) =>
      phone.onPiece(({ seq }) => {
        // Stored before the listener runs: piece 12 makes the next number 13, and a piece that
        // arrives late cannot lower it.
        storeNextPieceSeq(meetingId, seq);
        listener();
      }),
    // The time of the message stands in for the last sound.
    onInterrupted: (listener) => phone.onInterrupted(() => listener(Date.now())),
  };
}

/**
 * Without `endedAt`, the upload leaves out how long ago the piece ended.
 */
export const nativeRecorderPiece = (
  phone: PhoneRecorder,
  meetingId: string,
  piece: RecordedPiece,
): RecorderPiece => ({
  seq: piece.seq,
  seconds: piece.seconds,
  device: recordingDevice(),
  blob: () => phone.read(piece),
  done: () => phone.done(meetingId, piece.seq),
});
