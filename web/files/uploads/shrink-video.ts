/** Phones make a video smaller before it is sent. */
import { MAX_VIDEO_BYTES } from '#shared/vocabulary/files.ts';
import { type Word, wordKey } from '#shared/words.ts';
import type { PhoneProgress } from '#web/foundation/host/phone-host.ts';
import { nativeHost } from '#web/foundation/host.ts';
import { translate } from '#web/foundation/words.ts';
import { CancelledError } from '../public/video-for-phone.ts';
import type { Prepare } from './attachment.ts';

/** In milliseconds. */
export type TrimRange = { startMs: number; endMs: number };

/**
 * Only keys are kept here, and they are translated when a text is made. A stage without a word
 * does not compile.
 */
const STAGES: Record<PhoneProgress['stage'], Word> = {
  download: wordKey('Downloading from iCloud'),
  copy: wordKey('Copying'),
  send: wordKey('Reading the video'),
  shrink: wordKey('Making it 720p'),
};

export function shrinkProgressText({ item, items, stage, fraction }: PhoneProgress): string {
  const place = items > 1 ? translate('{item} of {items}: ', { item, items }) : '';
  // A fraction outside 0 to 1 is cut to it: 0.256 gives 26, and 1.2 gives 100.
  const percent = Math.round(100 * Math.min(1, Math.max(0, fraction)));
  return place + translate('{what}… {percent}%', { what: translate(STAGES[stage]), percent });
}

const wholeMegabytes = (bytes: number) => translate('{n} MB', { n: Math.round(bytes / 1024 / 1024) });

export const stillTooBigText = (size: number): string =>
  translate('Still {size} at 720p, over the {limit} limit. Trim it in Photos, or send it in shorter parts.', {
    size: wholeMegabytes(size),
    limit: wholeMegabytes(MAX_VIDEO_BYTES),
  });

/** With a range, only that part of the video is kept. */
export const shrinkVideo = (range?: TrimRange): Prepare => ({
  doing: range ? translate('Trimming…') : translate('Making it 720p…'),
  work: async (video, tell, signal) => {
    const onProgress = (progress: PhoneProgress) => tell(shrinkProgressText(progress));
    // Without a range nothing is spread in, and the phone gets no start or end.
    const how = { ...range, maxBytes: MAX_VIDEO_BYTES, signal, onProgress };
    try {
      const smaller = await nativeHost?.shrinkVideo?.(video, how);
      // A size without a file means that the result is still too large. Trying again would end the
      // same, so that is not offered.
      if (smaller) return smaller.file ?? { error: stillTooBigText(smaller.size), canRetry: false };
    } catch (error) {
      // This comes before the general case, so that a cancel gets these words whatever message it
      // carries.
      if (error instanceof CancelledError) return { error: translate('Not added.'), canRetry: true };
      if (error instanceof Error && error.message) return { error: error.message, canRetry: true };
    }
    // Reached where the host cannot shrink videos, where it gave nothing back, and where its error
    // had no message.
    return { error: translate('That video could not be made smaller. Try again.'), canRetry: true };
  },
});
