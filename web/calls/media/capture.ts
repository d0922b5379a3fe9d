/** The person's own camera, microphone and screen. */
import type { Capture } from './video-quality.ts';

export type CameraFailure = 'denied' | 'busy' | 'none' | 'failed';

export class CameraError extends Error {
  override name = 'CameraError';
  readonly reason: CameraFailure;

  constructor(reason: CameraFailure) {
    super(`camera ${reason}`);
    this.reason = reason;
  }
}

/**
 * Turns the names of browser errors into the few reasons that callers tell apart. Anything else,
 * such as a thrown string, becomes 'failed'.
 */
export function failureOf(error: unknown): CameraFailure {
  switch (error instanceof Error || error instanceof DOMException ? error.name : '') {
    case 'NotAllowedError':
    case 'SecurityError':
      return 'denied';
    case 'NotReadableError':
    case 'AbortError':
      return 'busy';
    case 'NotFoundError':
    // Comes when an exact device id matches no device that is there.
    case 'OverconstrainedError':
      return 'none';
    default:
      return 'failed';
  }
}

/**
 * Gives the first track, which is enough because each caller asks for either sound or picture, not
 * both.
 */
async function trackOf(constraints: MediaStreamConstraints): Promise<MediaStreamTrack> {
  // Browsers give them to safe addresses only.
  const stream = await navigator.mediaDevices?.getUserMedia(constraints);
  const [track] = stream?.getTracks() ?? [];
  // Also reached where the browser offers no mediaDevices at all. The name is the browser's own
  // for a missing device, so failureOf() makes 'none' of it.
  if (!track) throw new DOMException('There is nothing to capture.', 'NotFoundError');
  return track;
}

type Device = { deviceId?: string | undefined; isExact?: boolean };

/**
 * A plain id is only a preference, and the browser may give another device. With isExact, the id
 * 'a' becomes { exact: 'a' }, and the request fails when that device cannot be had. Without an id
 * nothing is added to the constraints.
 */
const chosen = ({ deviceId, isExact }: Device) =>
  deviceId && { deviceId: isExact ? { exact: deviceId } : deviceId };

export const captureMicrophone = (device: Device): Promise<MediaStreamTrack> =>
  trackOf({
    audio: { echoCancellation: true, noiseSuppression: true, autoGainControl: true, ...chosen(device) },
  });

/** `facingMode`: of phones, which have a camera on each side. */
export const captureCamera = (
  device: Device,
  { width, height, frameRate }: Capture,
  facingMode?: 'user' | 'environment',
): Promise<MediaStreamTrack> =>
  trackOf({
    video: {
      width: { ideal: width },
      height: { ideal: height },
      frameRate: { ideal: frameRate },
      ...(facingMode && { facingMode }),
      ...chosen(device),
    },
  });

export const captureAnyCamera = (): Promise<MediaStreamTrack> => trackOf({ video: true });

/**
 * Browsers open their picker only on a person's action, and the promise rejects when the picker is
 * dismissed. The wider type lets options through that the DOM types may not know.
 */
export async function captureScreen(): Promise<MediaStreamTrack> {
  const options: DisplayMediaStreamOptions & Record<string, unknown> = {
    video: { width: 1920, height: 1080, frameRate: 15 },
    audio: false,
    selfBrowserSurface: 'exclude',
    surfaceSwitching: 'include',
  };
  const [track] = (await navigator.mediaDevices.getDisplayMedia(options)).getVideoTracks();
  if (!track) throw new DOMException('No screen was chosen.', 'NotFoundError');
  // Tells the encoder to keep text and lines sharp rather than motion smooth.
  track.contentHint = 'detail';
  return track;
}

/**
 * Until the person has allowed capturing, browsers leave the labels empty.
 */
export async function listDevices() {
  const devices = await navigator.mediaDevices.enumerateDevices();
  const ofKind = (wanted: MediaDeviceKind) =>
    devices.filter(({ kind }) => kind === wanted).map(({ deviceId: id, label }) => ({ id, label }));
  return { cameras: ofKind('videoinput'), mics: ofKind('audioinput') };
}
