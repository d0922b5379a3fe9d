/** How large the smaller copy of a video becomes: 720p, with its sound. */
import { MAX_VIDEO_BYTES } from '#shared/vocabulary/files.ts';
import type { TrimRange } from '../uploads/shrink-video.ts';

const VIDEO_BITS_PER_SECOND = 4_130_000;
/** No estimate is exact. */
const VIDEO_FIT_SHARE = 0.95;
const LEAST_MS = 1000;

export const estimateVideoBytes = (ms: number): number =>
  Math.max(0, Math.ceil(((ms / 1000) * VIDEO_BITS_PER_SECOND) / 8));

export const fitsVideoLimit = (ms: number, limit = MAX_VIDEO_BYTES): boolean =>
  estimateVideoBytes(ms) <= limit * VIDEO_FIT_SHARE;

export function longestFittingMs(limit = MAX_VIDEO_BYTES): number {
  let ms = Math.floor(((limit * VIDEO_FIT_SHARE * 8) / VIDEO_BITS_PER_SECOND) * 1000);
  while (ms > 0 && !fitsVideoLimit(ms, limit)) ms -= 1;
  return ms;
}

/** Keeps the part that is sent within the video, and at least a second long. The other end makes way. */
export function clampTrimRange(
  { startMs, endMs }: TrimRange,
  duration: number,
  moved: 'start' | 'end',
  least = LEAST_MS,
): TrimRange {
  const gap = Math.max(0, Math.min(least, duration));
  const within = (ms: number) => Math.min(duration, Math.max(0, ms));
  if (moved === 'start') {
    const start = Math.min(within(startMs), duration - gap);
    return { startMs: start, endMs: Math.max(within(endMs), start + gap) };
  }
  const end = Math.max(within(endMs), gap);
  return { startMs: Math.min(within(startMs), end - gap), endMs: end };
}
