/** The connection of the current call, and what the person switches on and off in it. */
import type { Call } from '#shared/records/calls.ts';
import type { VideoQuality } from '#shared/vocabulary/calls.ts';
import { type Word, wordKey } from '#shared/words.ts';
import { callStore } from '#web/foundation/call-state.ts';
import type { CallMedia, CallMediaOptions } from '../media/call-media.ts';
import type { CameraFailure } from '../media/capture.ts';
import { chosenQuality, chosenSharp, isMutedIn, keepChoice, keepMuted, readChoice } from './choices.ts';
import { phoneCalls, setSpeaker, tellPhone } from './phone.ts';
import { stopScreen } from './presenting.ts';
import { change, isPhone, isStillIn, session } from './session.ts';

/**
 * Keyed by the reason a failure carries: `setCamera` reads it from the error itself, `pickDevice`
 * gets it through `failureOf`.
 */
const CAMERA_NOTICES: Record<CameraFailure, Word> = {
  denied: wordKey('Allow the camera in your browser to turn it on.'),
  busy: wordKey('Another app is using the camera. Close it and try again.'),
  none: wordKey('No camera was found.'),
  failed: wordKey('The camera could not be started.'),
};
/** The person is in the call all the same, and hears the others. */
const MIC_NOTICES: Record<CameraFailure, Word> = {
  denied: wordKey(
    "The browser did not allow the microphone. Allow it for this site in the browser's settings and try again.",
  ),
  busy: wordKey('Another app is using the microphone. Close it and try again.'),
  none: wordKey('No microphone was found.'),
  failed: wordKey('The microphone could not be started.'),
};

/** What presenters draw: `marks.ts` takes it from here, and hears to whose page the way has opened. */
export const drawings = {
  // Both do nothing until they are replaced. `openMedia` looks them up on this object at each
  // message, so a replacement counts for a connection that is already open, too.
  take: (_from: string, _bytes: Uint8Array): void => {},
  reached: (_identity: string): void => {},
};

const WARM = wordKey('Your phone is warm, so your video is sent smaller for now to let it cool down.');
const TOO_HOT = wordKey(
  'Your phone is too hot, so video is paused. The call carries on, and video comes back when the phone cools down.',
);

type Open = Pick<CallMediaOptions, 'onLost'>;

/** Fails when the room cannot be joined. */
export async function openMedia({ id: callId, live }: Call, onLost: Open['onLost']): Promise<CallMedia> {
  if (!live) throw new Error('This call has no room.');
  const { connectCall } = await import('../media/call-media.ts');
  const phone = isPhone();
  const [quality, sharp] = [chosenQuality(), chosenSharp(phone)];
  change({ quality, sharp });
  // The phone carries the sound only when it can and the room gave a token for it. `setMic` goes
  // by this for the rest of the call.
  session.isNative = phoneCalls()?.nativeAudio === true && live.audioToken !== undefined;
  const media: CallMedia = await connectCall({
    ...live,
    nativeAudio: session.isNative,
    phone,
    quality,
    sharp,
    camera: readChoice('camera'),
    mic: readChoice('mic'),
    onChange: () => refreshPeople(),
    // A connection that has been replaced or closed can still report. Without this comparison its
    // end would be taken for that of the current one.
    onLost: (why) => {
      if (session.media === media) onLost(why);
    },
    onAudioBlocked: (audioBlocked) => {
      // Asked by the call and not by the connection, so this does not depend on `session.media`
      // being set.
      if (isStillIn(callId)) change({ audioBlocked });
    },
    onScreenShareEnded: () => {
      if (session.media === media) void stopScreen();
    },
    onData: (from, bytes) => drawings.take(from, bytes),
    onReach: (identity) => drawings.reached(identity),
  });
  // Not stored here: whoever calls this has to put it in `session.media`, which the callbacks
  // above compare with.
  return media;
}

/**
 * Copies the connection's view of everybody into the state. Without a connection, the state stays
 * as it is.
 */
export function refreshPeople(): void {
  const people = session.media?.people();
  if (!people) return;
  const self = people.find(({ isLocal }) => isLocal);
  // While the camera is being switched, the connection may still report the old position, which
  // would flip the button back. Until then what `setCamera` has put there stands.
  change({ people, ...(self && !isSwitchingCamera && { cameraOn: self.cameraOn }) });
}

/** As the person had it in this call, also when they were muted before a reload. */
export async function turnMicAsBefore(callId: string): Promise<void> {
  // Only the state is set: the microphone is not even asked for, and the kept choice stays as it
  // was.
  if (isMutedIn(callId)) change({ micOn: false });
  else await setMic(true);
}

/**
 * Shows and keeps the wish first, then carries it out. With native audio the page's own microphone
 * is left alone: the connection is only told the position, and the phone does the switching.
 */
export async function setMic(on: boolean): Promise<void> {
  const { call } = callStore.get();
  const { media } = session;
  change({ micOn: on });
  if (call) keepMuted(call.id, !on);
  if (session.isNative) {
    media?.markMic(on);
    tellPhone((phone) => phone.setMic?.(on));
    return;
  }
  tellPhone((phone) => phone.micState?.(on));
  try {
    await media?.setMic(on);
  } catch (error) {
    // The person may have left or changed calls while the browser was asking. A failure from back
    // then must not mute the current call.
    if (!call || !isStillIn(call.id) || session.media !== media) return;
    const { failureOf } = await import('../media/capture.ts');
    // Not by their own wish: the next time they may be heard.
    change({ micOn: false, notice: MIC_NOTICES[failureOf(error)] });
  }
  refreshPeople();
}

let isSwitchingCamera = false;

/** The phone is too hot. The camera comes back by itself, unless the person turns it off. */
export async function pauseCamera(): Promise<void> {
  // Set here and not by way of `setCamera(false)`, which would clear it and so count as the
  // person's own wish.
  session.heat.hasPausedCamera = true;
  session.wantsCamera = false;
  change({ cameraOn: false, notice: TOO_HOT });
  await session.media?.setCamera(false).catch(() => {});
}

export const warnOfWarmth = (): void => change({ notice: WARM });

export async function setCamera(on: boolean): Promise<void> {
  const { media } = session;
  // At this step turning on only notes the pause, so the wish is not lost, and the camera stays
  // off.
  if (on && session.heat.step === 3) {
    await pauseCamera();
    return;
  }
  if (!on) session.heat.hasPausedCamera = false;
  session.wantsCamera = on;
  change({ cameraOn: on });
  // Whoever is seen holds the phone before them.
  if (on && phoneCalls() && !callStore.get().speakerOn) setSpeaker(true, true);
  // Without a connection, the wish stays in `session.wantsCamera` and in the state.
  if (!media) return;
  isSwitchingCamera = true;
  try {
    await media.setCamera(on, { deviceId: readChoice('camera') });
    // Blur comes after the camera is on, and only if the connection is still the same one after
    // the wait.
    if (on && !isPhone() && readChoice('blur') === 'on' && session.media === media) await setBlur(true);
  } catch (error) {
    if (session.media !== media) return;
    session.wantsCamera = false;
    const { reason = 'failed' } = error as { reason?: CameraFailure };
    change({ cameraOn: false, notice: CAMERA_NOTICES[reason] });
  } finally {
    // Lowered before the refresh, so that this one takes over the camera's real position. Both
    // also run after the early return above.
    isSwitchingCamera = false;
    refreshPeople();
  }
}

export const clearNotice = (): void => change({ notice: null });

export async function setSharp(on: boolean): Promise<void> {
  // Only turning on is refused; turning off works at any heat.
  if (on && isPhone() && session.heat.step >= 2) {
    warnOfWarmth();
    return;
  }
  change({ sharp: on });
  if (!isPhone()) keepChoice('sharp', on ? '1' : null);
  await session.media?.setSharp(on);
  refreshPeople();
}

export async function setQuality(quality: VideoQuality): Promise<void> {
  keepChoice('quality', quality);
  // A chosen quality ends sharpness, in the kept choices as well as in the state.
  keepChoice('sharp', null);
  change({ quality, sharp: false });
  await session.media?.setQuality(quality);
  refreshPeople();
}

export async function setBlur(on: boolean): Promise<void> {
  const { media } = session;
  if (!media) return;
  // A failure counts as not met. Turning on then gives `blur` false, `blurAvailable` false and a
  // kept 'off'. Turning off never touches `blurAvailable`.
  const isMet = await media.setBlur(on).catch(() => false);
  const blur = isMet && on;
  if (session.media === media) change({ blur, ...(on && { blurAvailable: isMet }) });
  keepChoice('blur', blur ? 'on' : 'off');
}

export async function listDevices(): Promise<void> {
  const devices = await session.media?.devices().catch(() => null);
  if (devices) change({ devices });
}

export async function pickDevice(kind: 'videoinput' | 'audioinput', id: string): Promise<void> {
  const isCamera = kind === 'videoinput';
  // Kept before the switch, so it also holds for the next connection when there is none now or the
  // switch fails.
  keepChoice(isCamera ? 'camera' : 'mic', id);
  try {
    await session.media?.switchDevice(kind, id);
  } catch (error) {
    const { failureOf } = await import('../media/capture.ts');
    change({ notice: (isCamera ? CAMERA_NOTICES : MIC_NOTICES)[failureOf(error)] });
  }
  refreshPeople();
}

/**
 * Stands in when there is no connection, so callers can always call what they got back.
 */
const nothing = () => {};

/** Show somebody in an element. Return what takes that away again. */
export const attachVideo = (identity: string, element: HTMLVideoElement): (() => void) =>
  session.media?.attachVideo(identity, element) ?? nothing;
export const attachScreen = (identity: string, element: HTMLVideoElement): (() => void) =>
  session.media?.attachScreen(identity, element) ?? nothing;

export async function flipCamera(): Promise<void> {
  await session.media?.flipCamera().catch(() => {});
  refreshPeople();
}

export async function startAudio(): Promise<void> {
  const { media } = session;
  await media?.startAudio();
  // Asked anew after the attempt, since the browser may still hold the sound back.
  if (media && session.media === media) change({ audioBlocked: !media.canPlayAudio() });
}
