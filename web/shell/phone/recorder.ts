/** Records meetings also while the phone is locked. */
import type { PhoneRecorder } from '#web/foundation/host/phone-host.ts';
import { pageAddress } from './kept/phone-folder.ts';
import { endOf, VarnoRecorder } from './native-plugins.ts';
import { webFetch } from './phone-fetch.ts';

export const phoneRecorder: PhoneRecorder = {
  start: (options) => VarnoRecorder.start(options),
  pause: () => VarnoRecorder.pause(),
  resume: () => VarnoRecorder.resume(),
  stop: () => VarnoRecorder.stop(),
  // Missing fields become null or false here, and only a real `true` counts as recording or
  // paused.
  state: async () => {
    const { meetingId, recording, paused } = await VarnoRecorder.state();
    return { meetingId: meetingId ?? null, recording: recording === true, paused: paused === true };
  },
  pieces: async (meetingId) => (await VarnoRecorder.pieces({ meetingId })).pieces,
  // A piece is fetched by the page address of its file. A failed request and an answer that is not
  // ok end in the same error, so the caller never gets an error page as sound.
  read: async ({ path, type }) => {
    const answer = await webFetch(pageAddress(path)).catch(() => null);
    if (!answer?.ok) throw new Error('A piece of the recording could not be read.');
    // Wrapped anew so that the blob carries the type the caller named, whatever type the answer
    // came with.
    return new Blob([await answer.blob()], { type });
  },
  done: (meetingId, seq) => VarnoRecorder.done({ meetingId, seq }),
  onPiece: (listener) => endOf(VarnoRecorder.addListener('piece', listener)),
  // The event's data is held back; the listener is called with nothing.
  onInterrupted: (listener) => endOf(VarnoRecorder.addListener('interrupted', () => listener())),
};
