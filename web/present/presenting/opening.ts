/** How a presentation begins: its slides, and the one of before that goes on. */
import type { FileInfo } from '#shared/records/files.ts';
import type { Presentation } from '#shared/records/presentations.ts';
import { convertedKinds } from '#shared/vocabulary/files.ts';
import type { PresentationState } from '#shared/vocabulary/presentation-model.ts';
import type { PdfPages } from '#web/files/public/pages/pdf.ts';
import { ApiError, wasRefused } from '#web/foundation/api.ts';
import { fetchWhole } from '#web/foundation/fetch-whole.ts';
import { nativeHost } from '#web/foundation/host.ts';
import { UserError } from '#web/foundation/ui/errors.ts';
import { waitOrAbort } from '#web/foundation/wait-or-abort.ts';
import { translate } from '#web/foundation/words.ts';
import { prepareSlides, readPresentation, slidesUrl, startPresentation } from '../queries.ts';
import { remember, rememberedFor } from '../remembered.ts';

export type PresentedFile = Pick<FileInfo, 'id' | 'name' | 'kind'>;

const PREPARING_EVERY_MS = 2000;

type Slides = {
  doc: PdfPages;
  bytes: ArrayBuffer;
  /** What the speaker wrote for each slide. */
  notes: readonly string[];
};

/** `onWait`: the server still makes them ready. */
export async function openSlides(
  file: PresentedFile,
  signal: AbortSignal,
  onWait: () => void,
): Promise<Slides> {
  const notes = await prepare(file, signal, onWait);
  const bytes = await fetchSlides(file.id, signal);
  const { openPdfPages } = await import('#web/files/public/pages/pdf.ts');
  // The renderer keeps what it gets.
  return { notes, bytes, doc: await openPdfPages(bytes.slice(0)) };
}

/** The server makes a PDF of what is none. Answers what the speaker wrote. */
async function prepare(
  { id, kind }: PresentedFile,
  signal: AbortSignal,
  onWait: () => void,
): Promise<readonly string[]> {
  if (!convertedKinds.includes(kind)) return [];
  for (let lost = 0; !signal.aborted; ) {
    try {
      const { status, notes = [] } = await prepareSlides(id);
      if (status === 'ready') return notes;
      lost = 0;
    } catch (error) {
      lost += 1;
      // A long wait does not end with one answer that got lost.
      if (wasRefused(error) || lost > MOST_LOST) throw error;
    }
    onWait();
    await waitOrAbort(PREPARING_EVERY_MS, signal);
  }
  return [];
}
const MOST_LOST = 2;

async function fetchSlides(fileId: string, signal: AbortSignal): Promise<ArrayBuffer> {
  const address = slidesUrl(fileId);
  const url = (await nativeHost?.localUrl(address)) ?? address;
  const answer = await fetchWhole(url, { signal, credentials: 'same-origin' }).catch(() => null);
  if (answer?.status === 200) return answer.bytes;
  throw new UserError(translate('The file could not be fetched.'));
}

type Begun = {
  presentation?: Presentation;
  link?: string | null;
  isResumed?: boolean;
  shareFailure?: string;
};

/** Also when nobody waits for it any more: it is remembered, and not begun a second time. */
export async function resumeOrStart(fileId: string, pages: number): Promise<Begun> {
  const before = rememberedFor(fileId);
  if (before) {
    // People follow it under its code: one lost answer is no reason to begin another.
    const resume = () => readPresentation(before.id);
    const presentation = await resume()
      .catch((error: unknown) => (wasRefused(error) ? null : resume()))
      .catch(() => null);
    if (presentation) return { presentation, link: before.link, isResumed: true };
  }
  try {
    const presentation = await startPresentation(fileId, pages);
    const { id, link = null } = presentation;
    remember(fileId, { id, link });
    return { presentation, link };
  } catch (error) {
    const shareFailure =
      error instanceof ApiError ? error.message : translate('Live sharing could not be started.');
    return { shareFailure };
  }
}

/** Each time the presenter begins with the whole slide, and allows downloads anew. */
export const whereItWas = (
  { slide, black, marks, openMic }: PresentationState,
  pages: number,
): PresentationState => ({
  slide: Math.min(slide, pages - 1),
  black,
  marks,
  ...(openMic && { openMic }),
});
