import type { Sending, Size } from '../../public/media-room.ts';

/** Small pictures need more bits for each of their points. */
const LEAST_BITRATE = 100_000;

/** How a picture goes to one other page: in the size in which that page shows it, and not at all when it does not. */
export function encodingFor(
  { bitrate, frameRate, largestSide }: Sending,
  shown: Size | null,
  captured: Partial<Size>,
): Pick<RTCRtpEncodingParameters, 'active' | 'maxBitrate' | 'maxFramerate' | 'scaleResolutionDownBy'> {
  const side = Math.max(captured.width ?? 0, captured.height ?? 0) || largestSide;
  const wanted = Math.min(largestSide, shown ? Math.max(shown.width, shown.height) : largestSide);
  const scale = Math.max(1, side / Math.max(wanted, 16));
  const share = Math.min(1, side / scale / largestSide) ** 1.5;
  return {
    active: shown !== null,
    maxFramerate: frameRate,
    maxBitrate: Math.round(Math.min(bitrate, Math.max(LEAST_BITRATE, bitrate * share))),
    scaleResolutionDownBy: scale,
  };
}
