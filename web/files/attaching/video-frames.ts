/** What a sheet shows of a video that is still on the phone. */

const PROBE_MS = 5000;
const SEEK_MS = 4000;
const FRAME_HEIGHT = 72;
const TRIM_FRAME_COUNT = 8;

/** Resolves with the event, or with nothing after that time or a failure. */
function happens(video: HTMLVideoElement, event: string, most: number): Promise<Event | undefined> {
  return new Promise((resolve) => {
    const timer = setTimeout(() => resolve(undefined), most);
    const end = (happened?: Event) => {
      clearTimeout(timer);
      resolve(happened);
    };
    video.addEventListener(event, end, { once: true });
    video.addEventListener('error', () => end(), { once: true });
  });
}

function openVideo(address: string, preload: 'metadata' | 'auto'): HTMLVideoElement {
  const video = document.createElement('video');
  Object.assign(video, { muted: true, playsInline: true, preload, src: address });
  return video;
}

function letGo(video: HTMLVideoElement): void {
  video.removeAttribute('src');
  video.load();
}

/** In ms; nothing when it cannot be read. */
export async function videoDuration(address: string): Promise<number | undefined> {
  const video = openVideo(address, 'metadata');
  await happens(video, 'loadedmetadata', PROBE_MS);
  const { duration } = video;
  letGo(video);
  return Number.isFinite(duration) && duration > 0 ? Math.round(duration * 1000) : undefined;
}

/** Pictures from all along the video, told one by one. The first that does not come ends them. */
export async function showFrames(
  address: string,
  duration: number,
  signal: AbortSignal,
  tell: (frame: string) => void,
): Promise<void> {
  const video = openVideo(address, 'auto');
  const canvas = document.createElement('canvas');
  const isThere = await happens(video, 'loadeddata', PROBE_MS);
  const shape = video.videoWidth > 0 ? video.videoWidth / video.videoHeight : 16 / 9;
  canvas.height = FRAME_HEIGHT;
  canvas.width = Math.max(1, Math.round(FRAME_HEIGHT * shape));
  const count = isThere ? TRIM_FRAME_COUNT : 0;
  for (let frame = 0; frame < count; frame += 1) {
    const seeked = happens(video, 'seeked', SEEK_MS);
    video.currentTime = ((frame + 0.5) / TRIM_FRAME_COUNT) * (duration / 1000);
    if (!(await seeked) || signal.aborted) break;
    canvas.getContext('2d')?.drawImage(video, 0, 0, canvas.width, canvas.height);
    tell(canvas.toDataURL('image/jpeg', 0.6));
  }
  letGo(video);
}
