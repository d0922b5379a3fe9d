/** Paints pages of a board as pictures, and gathers them in a PDF. */
import { atMost } from '#shared/at-most.ts';
import { type PageDrawing, pagePicture } from '#shared/boards/export/page-picture.ts';
import type { BoardItem } from '#shared/records/boards.ts';
import type { Exported, ToExport } from './export-board.ts';
import { loadFontFor } from './fonts.ts';

/** A page takes forty megabytes until it is packed, and a board may have a thousand. */
const inTurn = atMost(2);

let items: BoardItem[] = [];
const pictures: Promise<Blob>[] = [];

async function pngOf(page: PageDrawing): Promise<Blob> {
  await loadFontFor(page);
  const { width, height, paint } = pagePicture(page);
  const canvas = new OffscreenCanvas(width, height);
  // Without transparency it goes into a PDF as it is.
  const paper = canvas.getContext('2d', { alpha: false });
  if (!paper) throw new Error('There is no paper to draw on.');
  paint(paper);
  return canvas.convertToBlob({ type: 'image/png' });
}

async function pdfOf(title: string): Promise<Blob> {
  const pages = await Promise.all(pictures.map(async (picture) => (await picture).arrayBuffer()));
  const { boardPdf } = await import('#shared/boards/export/write-pdf.ts');
  const pdf = await boardPdf(
    title,
    pages.map((page) => new Uint8Array(page)),
  );
  return new Blob([pdf as Uint8Array<ArrayBuffer>], { type: 'application/pdf' });
}

const answer = (result: Promise<Blob>): void => {
  const send = (exported: Exported) => postMessage(exported);
  result.then(
    (blob) => send({ blob }),
    (error: unknown) => {
      console.warn('A board could not be drawn.', error);
      send({ blob: null });
    },
  );
};

addEventListener('message', ({ data }: MessageEvent<ToExport>) => {
  if ('items' in data) items.push(...data.items);
  else if ('page' in data) {
    const page = { ...data.page, items };
    items = [];
    const picture = inTurn(() => pngOf(page));
    if (data.isAlone) answer(picture);
    else {
      // What fails is told once, with the PDF.
      picture.catch(() => {});
      pictures.push(picture);
    }
  } else answer(pdfOf(data.title));
});
