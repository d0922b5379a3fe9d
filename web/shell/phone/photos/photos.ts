/** Photos and videos of the phone's library, and videos that the phone makes smaller. One such work runs at a time. */
import { atMost } from '#shared/at-most.ts';
import {
  CancelledError,
  sendVideoInPieces,
  videoExtension,
  videoStallMs,
  videoStallWatchdog,
} from '#web/files/public/video-for-phone.ts';
import type { NativeHost, PhoneProgress, ShrinkVideo } from '#web/foundation/host/phone-host.ts';
import { UserError } from '#web/foundation/ui/errors.ts';
import { translate } from '#web/foundation/words.ts';
import { endOf, isIphone, type NativeFile, quietly, VarnoPhotos, VarnoVideo } from '../native-plugins.ts';
import { readNativeFile } from './read-native-file.ts';

const MOST_RECENT = 24;

/** A plugin is an object that answers to every name: it must never be what a promise brings. */
const work = isIphone ? VarnoPhotos : VarnoVideo;

/**
 * Loading and shrinking share this queue, because neither the cancel call nor the progress events
 * say here which work they belong to.
 */
const inTurn = atMost(1);

export const cancelVideo = (): void => void quietly(work.cancel());

/** Ends with what the phone answers, or gives up once it has said nothing for too long. */
async function watched<Result>(
  onProgress: (progress: PhoneProgress) => void,
  doing: () => Promise<Result>,
): Promise<Result> {
  // Each progress event touches the watchdog, so a long job may go on as long as it keeps
  // reporting.
  const { touch, done, stalled } = videoStallWatchdog(videoStallMs, cancelVideo);
  const end = endOf(
    work.addListener('progress', (progress) => {
      touch();
      onProgress(progress);
    }),
  );
  try {
    // Whichever ends first decides. A late answer of the plugin is then ignored.
    return await Promise.race([doing(), stalled]);
  } catch (error) {
    const { code, message } = (error ?? {}) as { code?: unknown; message?: string };
    // The plugin's own code for a cancelled job becomes the error that callers know. Other errors
    // with a message pass unchanged, and those without one get words for the person.
    if (code === 'cancelled') throw new CancelledError();
    throw message ? error : new UserError(translate('That video could not be opened. Try again.'));
  } finally {
    done();
    end();
  }
}

/**
 * Path and name may be missing from an answer, and without them there is nothing to read.
 */
const isWhole = (file: Partial<NativeFile> & { size: number }): file is NativeFile =>
  file.path !== undefined && file.name !== undefined;

export const recentPhotos: NativeHost['recentPhotos'] = (ask) =>
  VarnoPhotos.recent({ ask, limit: MOST_RECENT });

export const loadPhotos: NativeHost['loadPhotos'] = (ids, { maxVideoBytes, onProgress }) =>
  inTurn(async () => {
    const { files } = await watched(onProgress, () => VarnoPhotos.load({ ids, maxVideoBytes }));
    const fitting = files.filter(({ tooLarge }) => !tooLarge).filter(isWhole);
    // One file that cannot be read fails the whole load. Those that are too large do not: they are
    // reported by name and size.
    return {
      files: await Promise.all(fitting.map(readNativeFile)),
      tooLarge: files.filter(({ tooLarge }) => tooLarge).map(({ name, size }) => ({ name, size })),
    };
  });

export const shrinkVideo = (video: File, how: ShrinkVideo): Promise<{ file?: File; size: number }> =>
  inTurn(async () => {
    const { signal } = how;
    // The person may have cancelled while this waited its turn, and a signal that is already
    // aborted does not fire the event again.
    if (signal.aborted) throw new CancelledError();
    signal.addEventListener('abort', cancelVideo);
    try {
      const smaller = await shrink(video, how);
      // The abort may also come just as the phone finishes, and the result is then dropped.
      if (signal.aborted) throw new CancelledError();
      const { size } = smaller;
      // A size without a file tells the caller that there is no smaller video to use.
      return smaller.tooLarge || !isWhole(smaller) ? { size } : { file: await readNativeFile(smaller), size };
    } catch (error) {
      throw signal.aborted ? new CancelledError() : error;
    } finally {
      // Left in place, a later abort of this signal would cancel whatever work has its turn by
      // then.
      signal.removeEventListener('abort', cancelVideo);
    }
  });

async function shrink(video: File, { maxBytes, startMs, endMs, signal, onProgress }: ShrinkVideo) {
  // The same id and extension go with every piece and with the final request, which ties them
  // together. The watchdog of `watched` starts only after the pieces are sent.
  const job = { id: crypto.randomUUID(), ext: videoExtension(video.name, video.type) };
  await sendVideoInPieces(
    video,
    async (data, first) => {
      await work.receive({ ...job, data, first });
    },
    {
      signal,
      onProgress: (fraction) => onProgress({ item: 1, items: 1, stage: 'send', fraction }),
    },
  );
  // Only with both ends is a part asked for, in whole milliseconds: 1200.4 becomes 1200. Otherwise
  // this is `false`, and spreading it adds nothing.
  const part = startMs !== undefined &&
    endMs !== undefined && { startMs: Math.round(startMs), endMs: Math.round(endMs) };
  return watched(onProgress, () => work.shrink({ ...job, name: video.name, maxBytes, ...part }));
}
