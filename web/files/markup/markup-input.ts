/*
 * Turns a PDF or a picture into one shape: pages that can be drawn, a way to save marks on them,
 * and a way to let go of the file. The dialog works with that shape alone, and must call `close`
 * when it is done.
 */
import { UserError } from '#web/foundation/ui/errors.ts';
import { translate } from '#web/foundation/words.ts';
import { lockedPdf } from '../failure-text.ts';
import type { PageSource } from '../pages/page-stack.ts';
import type { PageMark } from '../public/pages/marks.ts';
import { openPdf, pdfSources } from '../public/pages/pdf.ts';
import type { PageMap } from '../public/pages/write-marks.ts';

/** What is drawn on. `name`: with the ending that its kind has. */
export type MarkupInput = { kind: 'pdf' | 'picture'; blob: Blob; name: string };

export type OpenedInput = {
  sources: readonly PageSource[];
  /** Makes the marked-up copy. */
  save: (marks: readonly PageMark[]) => Promise<File>;
  close: () => void;
};

/**
 * A failure of the early import is dropped here, because `save` awaits the import itself and
 * passes its failure on.
 */
export function openMarkupInput(input: MarkupInput): Promise<OpenedInput> {
  // It is large, and not needed before somebody has drawn.
  writer().catch(() => {});
  return input.kind === 'pdf' ? openPdfInput(input) : openPictureInput(input);
}

const writer = () => import('../public/pages/write-marks.ts');

async function openPdfInput({ blob, name }: MarkupInput): Promise<OpenedInput> {
  const bytes = await blob.arrayBuffer();
  // The reader gets a copy, so the bytes kept for `save` stay whole whatever happens to the
  // others.
  const task = openPdf(bytes.slice());
  async function open() {
    const document = await task.promise;
    // Before somebody has drawn on what could not be saved.
    const { info } = await document.getMetadata();
    if ('EncryptFilterName' in info && info.EncryptFilterName) throw lockedPdf();
    return pdfSources(document);
  }
  // The caller gets no `close` when opening fails, so the task is ended here.
  const sources = await open().catch((error: unknown) => {
    void task.destroy();
    throw error;
  });
  const maps = sources.flatMap(({ viewport }): PageMap[] => (viewport ? [viewport] : []));
  return {
    sources,
    save: async (marks) => (await writer()).writePdfMarks(bytes, maps, marks, name),
    close: () => void task.destroy(),
  };
}

async function openPictureInput({ blob, name }: MarkupInput): Promise<OpenedInput> {
  const picture = await createImageBitmap(blob).catch(() => {
    throw new UserError(translate('This picture could not be opened.'));
  });
  const { width: w, height: h } = picture;
  // The drawing is done when this returns, so the promise is already settled and there is nothing
  // to cancel.
  const draw: PageSource['draw'] = (canvas) => {
    canvas.getContext('2d')?.drawImage(picture, 0, 0, canvas.width, canvas.height);
    return { promise: Promise.resolve(), cancel: () => {} };
  };
  return {
    sources: [{ w, h, draw }],
    save: async (marks) => (await writer()).writePictureMarks(picture, w, h, marks, name, blob.type),
    // After this the bitmap can be neither drawn nor saved.
    close: () => picture.close(),
  };
}
