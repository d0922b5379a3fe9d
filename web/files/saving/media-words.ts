/*
 * Words and MIME types for pictures and videos. Whatever is not playable as a video counts as a
 * picture here, and an empty list is called pictures.
 */
import type { FileInfo } from '#shared/records/files.ts';
import type { FileKind } from '#shared/vocabulary/files.ts';
import { translate } from '#web/foundation/words.ts';

/** What the files are called together: "videos", "3 pictures". */
export function mediaWords(files: readonly FileInfo[], n?: number): string {
  // The wording follows `files`, the number follows `n`: the two may differ, as when a phone
  // reports how many it saved.
  const videos = files.filter(({ playable }) => playable === 'video').length;
  // Without the first condition an empty list would count as all videos, because 0 equals 0.
  if (videos > 0 && videos === files.length) {
    if (n === undefined) return translate('videos');
    return n === 1 ? translate('1 video') : translate('{n} videos', { n });
  }
  if (videos > 0) {
    if (n === undefined) return translate('pictures and videos');
    return n === 1 ? translate('1 picture or video') : translate('{n} pictures and videos', { n });
  }
  if (n === undefined) return translate('pictures');
  return n === 1 ? translate('1 picture') : translate('{n} pictures', { n });
}

export const MEDIA_MIME_TYPES: Partial<Record<FileKind, string>> = {
  png: 'image/png',
  jpeg: 'image/jpeg',
  gif: 'image/gif',
  webp: 'image/webp',
  heic: 'image/heic',
  tiff: 'image/tiff',
  mp4: 'video/mp4',
  mov: 'video/quicktime',
  mkv: 'video/x-matroska',
  webm: 'video/webm',
  avi: 'video/x-msvideo',
  wmv: 'video/x-ms-wmv',
  flv: 'video/x-flv',
  mpeg: 'video/mpeg',
};
