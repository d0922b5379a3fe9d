/** Puts what is behind somebody out of focus. */
import { BackgroundProcessor, supportsBackgroundProcessors } from '@livekit/track-processors';
import { Track } from 'livekit-client';
import { sleep } from '#web/foundation/sleep.ts';

const RADIUS = 10;
/** Without graphics hardware a frame takes longer than half a second, and nobody could be seen talking. */
const SLOWEST_FRAME_MS = 80;
const TRIED_FRAMES = 4;
const TRIED_WITHIN_MS = 8000;

export type Blurred = { track: MediaStreamTrack; stop: () => Promise<void> };

/** Nothing where the device is too slow for it. */
export async function blurBackground(camera: MediaStreamTrack): Promise<Blurred | null> {
  if (!supportsBackgroundProcessors()) return null;
  const times: number[] = [];
  const tried = Promise.withResolvers<void>();
  const processor = BackgroundProcessor({
    mode: 'background-blur',
    blurRadius: RADIUS,
    assetPaths: { tasksVisionFileSet: '/blur-data', modelAssetPath: '/blur-data/selfie.tflite' },
    onFrameProcessed: ({ processingTimeMs }) => {
      if (times.length < TRIED_FRAMES) times.push(processingTimeMs);
      else tried.resolve();
    },
  });
  const element = document.createElement('video');
  element.muted = true;
  element.srcObject = new MediaStream([camera]);
  const stop = async () => {
    element.srcObject = null;
    await processor.destroy();
  };
  try {
    await element.play();
    await processor.init({ kind: Track.Kind.Video, track: camera, element });
    const { processedTrack: track } = processor;
    if (!track) throw new Error('There is no track.');
    await Promise.race([tried.promise, sleep(TRIED_WITHIN_MS)]);
    // The first one also sets everything up.
    const isFast = times.length >= TRIED_FRAMES && Math.min(...times.slice(1)) <= SLOWEST_FRAME_MS;
    if (isFast) return { track, stop };
  } catch {
    // As good as too slow.
  }
  await stop().catch(() => {});
  return null;
}
