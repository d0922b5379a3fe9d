/**
 * The person's calls as the whole page reads them. Only the calls feature changes them (`web/calls/store`), and its code comes
 * when a call does.
 */

import type { Call } from '#shared/records/calls.ts';
import type { VideoQuality } from '#shared/vocabulary/calls.ts';
import { HOUR_MS } from '#shared/vocabulary/durations.ts';
import type { Word } from '#shared/words.ts';
import { keepOnDevice, readFromDevice } from './device/device-storage.ts';
import { keptRecord } from './device/kept-json.ts';
import type { PhoneSound } from './host/phone-calls.ts';
import { createStore, useStore } from './store.ts';

export type CallState = {
  /** `incoming`: a call rings for the person. */
  phase: 'idle' | 'incoming' | 'connecting' | 'live';
  call: Call | null;
  /** Who is in the media room, oneself first. */
  people: readonly CallPerson[];
  micOn: boolean;
  cameraOn: boolean;
  /** On phones: not at the ear. */
  speakerOn: boolean;
  /** Where the phone plays the sound, as it tells it. */
  output: PhoneSound | null;
  /** The call shows over a locked phone. */
  lockScreen: boolean;
  /** The browser plays no sound before the person has touched the page. */
  audioBlocked: boolean;
  /** A call on hold. */
  parked: ParkedCall | null;
  /** The line to it broke, and it may go on without the person. */
  lost: LostCall | null;
  /** A second one that rings meanwhile. */
  waiting: Call | null;
  /** What went wrong with the last call, until it was shown. */
  error: Word | null;
  /** `lost`, `left` and so on, or what the server said. */
  endedReason: string | null;
  /** Something to tell once. */
  notice: Word | null;
  screenOn: boolean;
  /** The camera sends fewer and clearer pictures. */
  sharp: boolean;
  quality: VideoQuality;
  blur: boolean;
  /** False once it did not work here. */
  blurAvailable: boolean;
  devices: { cameras: readonly MediaDevice[]; mics: readonly MediaDevice[] } | null;
  sound: SoundProblem | null;
};

/** Somebody in the media room. */
export type CallPerson = {
  /** A membership. */
  identity: string;
  name: string;
  isLocal: boolean;
  micOn: boolean;
  speaking: boolean;
  held: boolean;
  cameraOn: boolean;
  /** Of the camera's picture; another one for each new track, null when there is none to show. */
  videoSid: string | null;
  screenSid: string | null;
};

export type MediaDevice = { id: string; label: string };

/** `reconnecting`: a repair is underway; `still`: it did not help. */
export type SoundProblem = { sent: boolean; heard: boolean; stage: 'reconnecting' | 'still' };

/** Kept on the device, so that a reload does not lose the call. */
export type ParkedCall = {
  callId: string;
  orgId: string;
  deviceKey: string | null;
  title: string;
  /** The camera was on. */
  video: boolean;
  /** When it was put on hold, in milliseconds. */
  at: number;
  /** On phones: the loudspeaker was on. */
  speaker?: boolean;
};

export type LostCall = Pick<ParkedCall, 'callId' | 'title' | 'video'>;

export const PARKED_CALL = 'varno.call.parked';
const PARKED_FOR_MS = 4 * HOUR_MS;
const CLOCKS_APART_MS = 60_000;
const UUID = /^[\da-f]{8}(?:-[\da-f]{4}){3}-[\da-f]{12}$/i;
const DEVICE_KEY = /^[\w-]{43}$/;

/** What is too old, or was not written by this app, is forgotten. */
export function parkedOnDevice(now = Date.now()): ParkedCall | null {
  const text = readFromDevice(PARKED_CALL);
  if (text === null) return null;
  const parked = parkedIn(text);
  if (parked && parked.at > now - PARKED_FOR_MS && parked.at <= now + CLOCKS_APART_MS) return parked;
  keepOnDevice(PARKED_CALL, null);
  return null;
}

function parkedIn(text: string): ParkedCall | null {
  const { callId, orgId, deviceKey, title, video, at, speaker } = keptRecord(text) as ParkedCall;
  const isWhole =
    UUID.test(callId) &&
    UUID.test(orgId) &&
    (deviceKey === null || DEVICE_KEY.test(deviceKey)) &&
    typeof title === 'string' &&
    typeof video === 'boolean' &&
    typeof at === 'number';
  const parked = { callId, orgId, deviceKey, title, video, at };
  return isWhole ? { ...parked, ...(typeof speaker === 'boolean' && { speaker }) } : null;
}

export const NO_CALL: CallState = {
  phase: 'idle',
  call: null,
  people: [],
  micOn: true,
  cameraOn: false,
  speakerOn: false,
  output: null,
  lockScreen: false,
  audioBlocked: false,
  parked: null,
  lost: null,
  waiting: null,
  error: null,
  endedReason: null,
  notice: null,
  screenOn: false,
  sharp: false,
  quality: 'standard',
  blur: false,
  blurAvailable: true,
  devices: null,
  sound: null,
};

export const callStore = createStore<CallState>({ ...NO_CALL, parked: parkedOnDevice() });
export const useCallStore = (): CallState => useStore(callStore);

/** While the person works on other screens during a call. */
export const callMinimized = createStore(false);
export const useCallMinimized = (): boolean => useStore(callMinimized);

callStore.subscribe(() => {
  if (callStore.get().phase === 'idle') callMinimized.set(false);
});
window.addEventListener('varno:call-open', () => callMinimized.set(false));
