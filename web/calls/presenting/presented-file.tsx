/*
 * Loads one presented file of a call and draws the current page with its marks, the laser and the
 * presenter's ink on top. The bytes are fetched, told apart as PDF or picture by how they begin,
 * opened, and kept as a content state that decides what is rendered. The number of pages goes back
 * to the parent through a callback as soon as it is known. Whoever opens a document or bitmap here
 * must also release it, on leaving or before another load takes its place.
 */
import { memo, useEffect, useRef, useState } from 'react';
import type { SlideMark } from '#shared/rules/marks.ts';
import type { PdfPages } from '#web/files/public/pages/pdf.ts';
import { type SlideInkPlace, useSlideInk } from '#web/files/public/slides/slide-ink.ts';
import { PictureSlide, SlideView, usePage } from '#web/files/public/slides/slide-view.tsx';
import { classes } from '#web/foundation/look/classes.ts';
import { useStore, useStorePart } from '#web/foundation/store.ts';
import { Button } from '#web/foundation/ui/button.tsx';
import { Loading } from '#web/foundation/ui/loading.tsx';
import { Notice } from '#web/foundation/ui/notice.tsx';
import { waitOrAbort } from '#web/foundation/wait-or-abort.ts';
import { translate } from '#web/foundation/words.ts';
import { fetchPresented } from '../queries.ts';
import { callLaser, callMarks, mark } from '../store/marks.ts';
import type { Ink } from './ink-bar.tsx';
import style from './presented-file.module.css';

const ASK_AGAIN_MS = 2000;
/**
 * One shared array, so a page without marks gives the same reference at each read instead of a new
 * one that looks like a change.
 */
const NO_MARKS: readonly SlideMark[] = [];

const callInk: SlideInkPlace = {
  tell: (message, news) => mark(message, news !== 'fast'),
  marksOn: (slide) => callMarks.get().pages[slide] ?? NO_MARKS,
  longestStroke: 1200,
  digits: 1,
};

type PresentedFileProps = {
  callId: string;
  fileId: string;
  /** From 0. Beyond the last one it is the last. */
  page: number;
  /** What the presenter draws with; null while they do not. */
  ink: Ink | null;
  /** How many times larger it shows because the stage is zoomed. */
  closeness: number;
  onPages: (fileId: string, pages: number) => void;
};

export const PresentedFile = memo(function PresentedFile(props: PresentedFileProps) {
  const { callId, fileId, page, ink, closeness, onPages } = props;
  const [tries, setTries] = useState(0);
  const content = usePresented(callId, fileId, tries);
  const doc = content.kind === 'pdf' ? content.doc : null;
  // Stays undefined while loading or failed, so the effect below reports nothing until there is a
  // real count.
  const count = content.kind === 'picture' ? 1 : doc?.count;
  useEffect(() => {
    if (count !== undefined) onPages(fileId, count);
  }, [fileId, count, onPages]);

  // With 5 pages, a `page` of 7 becomes 4. While the count is unknown, 1 stands in and the result
  // is 0; the outer `max` also keeps a count of 0 from giving -1.
  const slide = Math.max(0, Math.min(page, (count ?? 1) - 1));
  const sheet = usePage(doc, slide);
  const frame = useRef<HTMLDivElement>(null);
  const size =
    content.kind === 'picture' ? { w: content.bitmap.width, h: content.bitmap.height } : (sheet ?? null);
  const { inHand, handlers } = useSlideInk(callInk, { ink, slide, page: size, frame: () => frame.current });
  // The mark being drawn can already be in the store under the same id. Its kept copy is filtered
  // out below, or the stroke would show twice.
  const drawn = useStorePart(inHand, ({ mark }) => mark?.id);
  const kept = useStorePart(callMarks, ({ pages }) => pages[slide] ?? NO_MARKS);
  const laser = useStore(callLaser);
  const shown = {
    frame,
    inHand: ink ? inHand : undefined,
    marks: drawn === undefined ? kept : kept.filter(({ id }) => id !== drawn),
    laser: laser?.slide === slide ? laser : null,
  };
  switch (content.kind) {
    case 'loading':
      return (
        <div className={style.waiting}>
          <Loading label={translate('Getting the file ready…')} />
        </div>
      );
    case 'failed':
      return (
        <div className={style.waiting}>
          <Notice kind="error">{translate('The file could not be opened.')}</Notice>
          <Button variant="secondary" size="sm" onClick={() => setTries(tries + 1)}>
            {translate('Try again')}
          </Button>
        </div>
      );
    case 'pdf':
    case 'picture':
    default:
      return (
        <div className={classes(style.surface, ink && style.drawing)} {...handlers}>
          {content.kind === 'pdf' ? (
            <SlideView
              {...shown}
              doc={content.doc}
              index={slide}
              closeness={closeness}
              label={translate('Page {n} of {of}', { n: slide + 1, of: content.doc.count })}
            />
          ) : (
            <PictureSlide {...shown} bitmap={content.bitmap} label={translate('Presenting')} />
          )}
        </div>
      );
  }
});

type Content =
  { kind: 'loading' | 'failed' } | { kind: 'pdf'; doc: PdfPages } | { kind: 'picture'; bitmap: ImageBitmap };

const LOADING: Content = { kind: 'loading' };

/** Loads it once, and lets go of it when it is not shown any more. `tries`: another number tries again. */
function usePresented(callId: string, fileId: string, tries: number): Content {
  const [content, setContent] = useState<Content>(LOADING);
  useEffect(() => {
    const leaving = new AbortController();
    const { signal } = leaving;
    // Does nothing until something has been opened, so the cleanup can call it at any moment.
    let release = () => {};
    const load = async () => {
      const bytes = await fetchBytes(callId, fileId, signal);
      const opened = await openBytes(bytes);
      release = () => (opened.kind === 'pdf' ? opened.doc.destroy() : opened.bitmap.close());
      // When the cleanup ran during opening, it only called the empty `release`. What was opened
      // afterwards has to be let go here, as nobody else holds it.
      if (signal.aborted) release();
      else setContent(opened);
    };
    // On a change of file or a new try, the old content has just been released by the cleanup and
    // must not stay on show.
    setContent(LOADING);
    load().catch(() => {
      // Leaving aborts the request and lands here too; that is no failure to show, and the state
      // may already belong to the next load.
      if (!signal.aborted) setContent({ kind: 'failed' });
    });
    return () => {
      leaving.abort();
      release();
    };
    // oxlint-disable-next-line react/exhaustive-effect-dependencies -- each press on "Try again" counts
  }, [callId, fileId, tries]);
  return content;
}

async function fetchBytes(callId: string, fileId: string, signal: AbortSignal): Promise<ArrayBuffer> {
  // Status 409 means asking again after `ASK_AGAIN_MS`, with no limit on the rounds. The loop ends
  // with a 200, another status, or an error from the request or the wait.
  for (;;) {
    const { status, bytes } = await fetchPresented(callId, fileId, signal);
    if (status === 200) return bytes;
    if (status !== 409) throw new Error('The file is not there.');
    await waitOrAbort(ASK_AGAIN_MS, signal);
  }
}

const PDF_BEGINS = [37, 80, 68, 70];

export function isPdfBytes(bytes: ArrayBuffer): boolean {
  // A view longer than its buffer throws, hence the `min`. With 2 bytes, `first[2]` is undefined
  // and the answer is false.
  const first = new Uint8Array(bytes, 0, Math.min(PDF_BEGINS.length, bytes.byteLength));
  return PDF_BEGINS.every((byte, at) => byte === first[at]);
}

async function openBytes(bytes: ArrayBuffer): Promise<Exclude<Content, { kind: 'loading' | 'failed' }>> {
  // Whatever is not a PDF is tried as a picture. If the browser cannot decode it, the rejection
  // ends in the failed state.
  if (!isPdfBytes(bytes)) return { kind: 'picture', bitmap: await createImageBitmap(new Blob([bytes])) };
  const { openPdfPages } = await import('#web/files/public/pages/pdf.ts');
  return { kind: 'pdf', doc: await openPdfPages(bytes) };
}
