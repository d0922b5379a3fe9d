/** The person's camera: in the quality that they chose, less while their phone is warm, and repaired when it stands still. */
import type { VideoQuality } from '#shared/vocabulary/calls.ts';
import type { MediaRoom, Sending } from '../public/media-room.ts';
import type { Blurred } from './blur.ts';
import { CameraError, captureAnyCamera, captureCamera, failureOf } from './capture.ts';
import { createStallTracker } from './stall-tracker.ts';
import {
  codecFor,
  derate,
  type HeatStep,
  sharpProfile,
  type VideoProfile,
  videoProfile,
} from './video-quality.ts';

/** A device that was just taken away is not there again at once. */
const REVIVE_AFTER_MS = 800;

export type Camera = ReturnType<typeof createCamera>;

type CameraOptions = {
  phone: boolean;
  quality: VideoQuality;
  sharp: boolean;
  deviceId: string | undefined;
  onChange: () => void;
  /** The browser has taken it away or given it back. */
  onCameBack: () => void;
};

export function createCamera(
  room: Pick<MediaRoom, 'publish' | 'replace' | 'unpublish' | 'adjust'>,
  { phone, onChange, onCameBack, ...chosen }: CameraOptions,
) {
  const tracker = createStallTracker();
  let { sharp, deviceId } = chosen;
  let base = videoProfile(phone, chosen.quality);
  // Kept while the camera is off or sharp, so that a later capture starts with it. profile() cuts
  // it to 2, so a step of 3 asks for no less than a step of 2.
  let heat: HeatStep = 0;
  let facing: 'user' | 'environment' = 'user';
  // What the camera itself gives, also while the room is sent the blurred picture made from it.
  // Non-null means on, even for the moment in restart() when it is already stopped.
  let track: MediaStreamTrack | null = null;
  /** The person's last wish: devices take their time, and may come too late. */
  let isWanted = false;
  let wantsBlur = false;
  let blurred: Blurred | null = null;
  let isClosed = false;

  /** A phone's calls go on with less at its two warmest steps; what happens then besides is not the camera's. */
  const profile = (): VideoProfile =>
    sharp ? sharpProfile(phone) : derate(base, Math.min(heat, 2) as HeatStep);

  function sending(): Sending {
    const { capture, encoding, layers } = profile();
    return {
      ...encoding,
      largestSide: Math.max(capture.width, capture.height),
      layers,
      codec: codecFor(RTCRtpSender.getCapabilities('video')?.codecs),
      keeps: sharp ? 'resolution' : 'balance',
    };
  }

  // A busy or failing device is followed by a try with whatever camera there is. An exact wish
  // gets no such substitute, and a refusal or a missing camera ends it at once.
  async function capture(isExact = false): Promise<MediaStreamTrack> {
    try {
      return await captureCamera({ deviceId, isExact }, profile().capture, phone ? facing : undefined);
    } catch (error) {
      const reason = failureOf(error);
      if (isExact || reason === 'denied' || reason === 'none') throw new CameraError(reason);
    }
    try {
      return await captureAnyCamera();
    } catch (error) {
      throw new CameraError(failureOf(error));
    }
  }

  /** Takes the place of what the camera gave before, if it did. */
  async function take(captured: MediaStreamTrack): Promise<void> {
    // Opening a device can outlast the wish for it. A track that arrives after turnOff() or
    // close() is stopped here, or the camera would stay on with nobody holding it.
    if (isClosed || !isWanted) {
      captured.stop();
      return;
    }
    const before = track;
    track = captured;
    captured.contentHint = sharp ? 'detail' : '';
    captured.addEventListener('ended', () => {
      // Stopping a track ourselves fires no such event, so this means that the device went away.
      // The comparison ignores tracks that have since been replaced.
      if (track === captured && isVisible()) setTimeout(onCameBack, REVIVE_AFTER_MS);
    });
    captured.addEventListener('mute', () => {
      // The count comes last in the condition, so that mutes of an old track or on a hidden page
      // are not counted.
      if (track === captured && isVisible() && tracker.count()) setTimeout(onCameBack, REVIVE_AFTER_MS);
    });
    await stopBlur();
    // With an earlier track the publication stays and only its media and encoding change.
    // restart() relies on this: it stops the track but leaves it set.
    if (before) {
      before.stop();
      await room.replace('camera', captured);
      await room.adjust('camera', sending());
    } else await publish(captured);
    if (wantsBlur) await startBlur();
    onChange();
  }

  async function publish(captured: MediaStreamTrack): Promise<void> {
    try {
      await room.publish('camera', captured, sending());
    } catch {
      await turnOff();
      throw new CameraError('failed');
    }
    // Turned off meanwhile.
    if (track === null) await room.unpublish('camera');
  }

  async function startBlur(): Promise<void> {
    // Loading the module and building the effect both take time, so the source is remembered and
    // compared afterwards. A blur made from a camera that has since changed, or that is no longer
    // wished for, is stopped unused.
    const source = track;
    if (!source || blurred) return;
    const { blurBackground } = await import('./blur.ts');
    const made = await blurBackground(source);
    if (track !== source || !wantsBlur || !made) {
      await made?.stop();
      // Without a blur to be had the wish is dropped, so take() does not try again with each new
      // track.
      if (!made) wantsBlur = false;
      return;
    }
    blurred = made;
    await room.replace('camera', made.track);
    onChange();
  }

  async function stopBlur(): Promise<void> {
    const made = blurred;
    // Cleared before the wait, so that a second call meanwhile finds nothing left to stop.
    blurred = null;
    await made?.stop().catch(() => {});
  }

  async function turnOff(): Promise<void> {
    // Comes first, so that a capture still underway is thrown away by take() when it arrives.
    isWanted = false;
    track?.stop();
    track = null;
    await stopBlur();
    await room.unpublish('camera');
    onChange();
  }

  /** The same camera anew, with what is asked of it now. */
  async function restart(): Promise<void> {
    if (!track || isClosed) return;
    try {
      // Many devices give their camera to one track at a time.
      track.stop();
      await take(await capture());
    } catch {
      // A failed restart does not throw: the camera is simply off, and onChange tells of it.
      await turnOff();
    }
  }

  const isWell = () => track?.readyState === 'live' && !track.muted && track.enabled;

  return {
    tracker,
    isOn: () => track !== null,
    isWell,
    turnOn: async (id?: string) => {
      if (id) deviceId = id;
      isWanted = true;
      if (!track) await take(await capture());
    },
    turnOff,
    restart,
    revive: async () => {
      if (track && !isWell()) await restart();
    },
    setSharp: async (on: boolean) => {
      sharp = on;
      await restart();
    },
    setQuality: async (quality: VideoQuality) => {
      // While sharp is set, profile() ignores the base quality, so the choice would have no
      // effect.
      sharp = false;
      base = videoProfile(phone, quality);
      await restart();
    },
    setHeatStep: async (step: HeatStep) => {
      heat = step;
      // The running track is asked for less without being opened anew. Only when the device
      // refuses does restart() follow.
      if (!track || sharp) return;
      try {
        const { width, height, frameRate } = profile().capture;
        await track.applyConstraints({ width, height, frameRate });
        await room.adjust('camera', sending());
      } catch {
        await restart();
      }
    },
    setBlur: async (on: boolean): Promise<boolean> => {
      wantsBlur = on;
      if (on) {
        await startBlur();
        return blurred !== null;
      }
      // Read before stopBlur(), which clears it. Only then does the room need the plain track
      // back.
      const wasBlurred = blurred !== null;
      await stopBlur();
      if (track && wasBlurred) await room.replace('camera', track);
      onChange();
      return true;
    },
    switchTo: async (id: string) => {
      const before = deviceId;
      deviceId = id;
      if (!track) return;
      try {
        // The old camera runs on until the new one is open. If that fails, the former id returns
        // and the picture goes on.
        await take(await capture(true));
      } catch (error) {
        deviceId = before;
        throw error;
      }
    },
    flip: async () => {
      facing = facing === 'user' ? 'environment' : 'user';
      // A remembered id would compete with the facing mode, so the side alone decides from here
      // on.
      deviceId = undefined;
      isWanted = true;
      if (track) await restart();
      else await take(await capture());
    },
    close: () => {
      // Makes take() stop whatever a device still delivers later.
      isClosed = true;
      void stopBlur();
      track?.stop();
      track = null;
    },
  };
}

const isVisible = () => document.visibilityState === 'visible';
