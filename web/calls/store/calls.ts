/**
 * Everything that screens can do with calls. They read the state with `useCallStore` and never change it themselves.
 *
 * session.ts   what the page holds of its call beside the state      joining.ts  starting, answering, lost connections
 * media.ts     microphone and camera                                 ending.ts   the end, whoever brings it about
 * presenting.ts  screens, files and boards for everybody             marks.ts    what the presenter draws on a file
 * ringing.ts   what rings, and the server's events                   parking.ts, holding.ts  a second call
 * alive.ts     beats, and pages that come back                       sound.ts    whether people hear each other
 * one-window.ts  nobody talks in two windows                         heat.ts     phones that grow warm
 * phone.ts      what a phone around the page is told                 phone-events.ts  what it tells
 */
import { callStore } from '#web/foundation/call-state.ts';
import { leave } from './ending.ts';
import { answerWaiting, declineWaiting, merge, resumeParked } from './holding.ts';
import { accept, makeActive, repair, start } from './joining.ts';
import { canDraw, followPresented, mark, reached, takeMark } from './marks.ts';
import {
  attachScreen,
  attachVideo,
  clearNotice,
  drawings,
  flipCamera,
  listDevices,
  pickDevice,
  setBlur,
  setCamera,
  setMic,
  setQuality,
  setSharp,
  startAudio,
} from './media.ts';
import { talkOnlyHere } from './one-window.ts';
import { endParked, putOnHold, watchParked } from './parking.ts';
import { micModes, pickOutput, setSpeaker, unlock } from './phone.ts';
import { phoneEvents } from './phone-events.ts';
import {
  canShareNative,
  canShareScreen,
  presentBoard,
  presentFile,
  shareScreen,
  stopPresenting,
  turnPage,
} from './presenting.ts';
import { decline, handleEvent, ring, ringNext, watchLost, watchRinging } from './ringing.ts';
import { applyCall, change, isCurrent, session } from './session.ts';
import { retrySound } from './sound.ts';
import { followWithTones } from './tones.ts';

drawings.take = (from, bytes) => void takeMark(from, bytes);
drawings.reached = reached;

function afterChange(): void {
  followPresented();
  followWithTones();
  watchParked();
  watchRinging();
  watchLost();
  ringNext();
  talkOnlyHere();
}
callStore.subscribe(afterChange);
afterChange();

export const calls = {
  start,
  accept,
  decline,
  leave,
  setMic,
  setCamera,
  clearNotice,
  setSharp,
  setQuality,
  setBlur,
  listDevices,
  pickDevice,
  canShareScreen,
  canShareNative,
  shareScreen,
  stopPresenting,
  presentFile,
  presentBoard,
  turnPage,
  canDraw,
  mark,
  applyCall,
  attachScreen,
  flipCamera,
  startAudio,
  attachVideo,
  /** Its end was shown. */
  dismissEnded: () => {
    if (callStore.get().phase === 'idle') change({ endedReason: null, error: null });
  },
  ring,
  handleEvent,
  hold: () => putOnHold(),
  resumeParked,
  swap: resumeParked,
  endParked: () => endParked(),
  /** Back into the call that broke off, as the person was in it. */
  rejoinLost: async () => {
    const { lost } = callStore.get();
    if (lost) await accept(lost.callId, { video: lost.video });
  },
  forgetLost: () => change({ lost: null }),
  answerWaiting,
  declineWaiting,
  merge,
  retrySound: () => {
    const { call } = callStore.get();
    return call ? retrySound(() => repair(call.id)) : Promise.resolve();
  },
  /** Makes the call's organization the active one; the page and the call stay. */
  workWhere: makeActive,
  dismissSound: () => change({ sound: null }),
  setSpeaker: (on: boolean) => setSpeaker(on),
  setSpeakerAuto: (on: boolean) => setSpeaker(on, true),
  pickOutput,
  micModes,
  unlock,
  ...phoneEvents,
};

/**
 * What the assistant listens to in this call, and how it speaks to everybody. Null without a connection: while the call is on hold, the
 * page talks in another one.
 */
export function callListenRoom(callId: string | null) {
  const { media } = session;
  if (!media || !callId || !isCurrent(callId)) return null;
  return { tracks: media.listenTracks, publishSound: media.publishSound };
}
