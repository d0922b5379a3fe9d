/** PDFs as pages to draw. Import it on demand: it brings the renderer along. */
import {
  GlobalWorkerOptions,
  getDocument,
  type PDFDocumentLoadingTask,
  type PDFDocumentProxy,
  PDFWorker,
} from 'pdfjs-dist';
// oxlint-disable-next-line import/default -- the address under which the build serves it
import workerUrl from 'pdfjs-dist/build/pdf.worker.min.mjs?url';
import type { PageSource } from '../../pages/page-source.ts';

GlobalWorkerOptions.workerSrc = workerUrl;

/** What the renderer fetches as it needs it. The build puts it beside the pages. */
const data = (folder: string) => new URL(`/pdf-data/${folder}/`, location.href).href;

/** It stays for the next document: it takes longer to start than most documents take to open. */
let worker: PDFWorker | undefined;

/** For whoever will probably open one soon. */
export function preparePdfs(): void {
  worker ??= new PDFWorker();
}

/** The document is its `promise`; `destroy` closes it. The bytes go to the renderer: keep a copy to use them again. */
export function openPdf(bytes: ArrayBuffer): PDFDocumentLoadingTask {
  worker ??= new PDFWorker();
  return getDocument({
    worker,
    data: new Uint8Array(bytes),
    enableXfa: false,
    useSystemFonts: true,
    wasmUrl: data('wasm'),
    standardFontDataUrl: data('standard_fonts'),
    cMapUrl: data('cmaps'),
    iccUrl: data('iccs'),
  });
}

export async function pdfSources(document: PDFDocumentProxy): Promise<PageSource[]> {
  const indexes = Array.from({ length: document.numPages }, (_, index) => index);
  const read = await Promise.allSettled(indexes.map((index) => readPage(document, index)));
  const pages = read.map((page) => (page.status === 'fulfilled' ? page.value : undefined));
  const like = pages.find((page) => page !== undefined);
  if (!like) throw new Error('None of its pages can be read.');
  return pages.map((page) => page ?? brokenPage(like));
}

/** Takes the place of one that cannot be read, so that the others are seen. */
const brokenPage = ({ w, h }: PageSource): PageSource => ({
  w,
  h,
  viewport: { rotation: 0, convertToPdfPoint: (x, y) => [x, h - y] },
  draw: () => ({ promise: Promise.reject(new Error('It cannot be read.')), cancel: () => {} }),
});

async function readPage(document: PDFDocumentProxy, index: number): Promise<PageSource> {
  const page = await document.getPage(index + 1);
  const viewport = page.getViewport({ scale: 1 });
  return {
    w: viewport.width,
    h: viewport.height,
    viewport,
    draw: (canvas, scale) => page.render({ canvas, viewport: page.getViewport({ scale }) }),
  };
}

/** Pages to show one at a time. `usePage` and `SlideView` (in `slides/`) wait for those that were not read yet. */
export type PdfPages = {
  count: number;
  /** From 0. The first one is there from the start. */
  at: (index: number) => PageSource | undefined;
  read: (index: number) => Promise<PageSource>;
  /** Closes the document. */
  destroy: () => void;
};

/** Fails when the bytes are no PDF that can be shown. They go to the renderer, as with `openPdf`. */
export async function openPdfPages(bytes: ArrayBuffer): Promise<PdfPages> {
  const task = openPdf(bytes);
  const destroy = () => void task.destroy();
  try {
    const document = await task.promise;
    const known = new Map<number, PageSource>();
    const read = async (index: number) => {
      const page = known.get(index) ?? (await readPage(document, index));
      known.set(index, page);
      return page;
    };
    // Nobody waits for hundreds of pages to see one.
    await read(0).catch(async (error: unknown) => {
      if (document.numPages === 1) throw error;
      known.set(0, brokenPage(await read(1)));
    });
    return { count: document.numPages, at: (index) => known.get(index), read, destroy };
  } catch (error) {
    destroy();
    throw error;
  }
}
