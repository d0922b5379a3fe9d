/** Small pictures of files that have not reached the server yet, as `data:` addresses. */

import { atMost } from '#shared/at-most.ts';
import { dataAddress } from '#web/foundation/data-address.ts';
import { fitWithin, redrawPicture } from './redraw-picture.ts';

const VIDEO_NAME = /\.(mov|mp4|m4v|3gp|3g2|mkv|webm|avi|wmv|asf|flv|mpg|mpeg|ts|m2ts|mts)$/i;

export const isVideoFile = ({ type, name }: File): boolean =>
  type.startsWith('video/') || VIDEO_NAME.test(name);

const PICTURE_TYPE = /^image\/(png|jpeg|gif|webp|heic|heif|avif|bmp)$/i;
const MOST_BYTES = 40 * 1024 * 1024;

export const isThumbnailPicture = ({ type, size }: File): boolean =>
  PICTURE_TYPE.test(type) && size > 0 && size <= MOST_BYTES;

const picturesInTurn = atMost(2);
/** Reading one takes tens of megabytes. */
const videosInTurn = atMost(1);

/** The longest side in pixels. */
const SIZES = { tray: { picture: 96, video: 192 }, message: { picture: 480, video: 480 } };

/** Nothing for files that are neither pictures nor videos, or that this browser cannot show. */
export async function localPreview(file: File, place: keyof typeof SIZES): Promise<string | undefined> {
  const { picture, video } = SIZES[place];
  if (isThumbnailPicture(file)) return picturesInTurn(() => pictureThumbnail(file, picture));
  if (isVideoFile(file)) return videosInTurn(() => videoStill(file, video));
  return undefined;
}

export async function pictureThumbnail(file: File, most: number): Promise<string | undefined> {
  const picture = await redrawPicture(file, { most, quality: 0.75 });
  return picture && dataAddress(picture).catch(() => undefined);
}

const PATIENCE = 4000;

/** A picture from the beginning of a video. */
export async function videoStill(file: File, most: number): Promise<string | undefined> {
  const video = document.createElement('video');
  const address = URL.createObjectURL(file);
  const timeUp = AbortSignal.timeout(PATIENCE);
  const next = (event: string) =>
    new Promise((resolve, reject) => {
      video.addEventListener(event, resolve, { once: true });
      video.addEventListener('error', reject, { once: true });
      timeUp.addEventListener('abort', reject, { once: true });
    });
  // The very first picture is often black. With a moment in its address, the film is decoded once instead of twice.
  Object.assign(video, { muted: true, playsInline: true, preload: 'auto', src: `${address}#t=0.1` });
  // Otherwise the browser goes on reading ahead, as if somebody wanted to see all of it.
  video.addEventListener('loadedmetadata', () => Object.assign(video, { preload: 'metadata' }));
  try {
    await next('loadeddata');
    // Not all browsers look at the address.
    if (video.currentTime === 0 && video.duration > 0.1) video.currentTime = 0.1;
    if (video.seeking) await next('seeked');
    return drawn(video, most);
  } catch {
    return undefined;
  } finally {
    video.removeAttribute('src');
    video.load();
    URL.revokeObjectURL(address);
  }
}

function drawn(video: HTMLVideoElement, most: number): string | undefined {
  if (!video.videoWidth) return undefined;
  const canvas = document.createElement('canvas');
  const size = Object.assign(canvas, fitWithin(video.videoWidth, video.videoHeight, most));
  canvas.getContext('2d')?.drawImage(video, 0, 0, size.width, size.height);
  return canvas.toDataURL('image/jpeg', 0.7);
}
