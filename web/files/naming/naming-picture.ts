/** Pictures of files that the server cannot look into itself, for Halvo Qimo. */
import type { FileInfo } from '#shared/records/files.ts';
import { AI_FILE_KINDS, AI_JPEG_KINDS, AI_PICTURE_BUDGET, fileKind } from '#shared/vocabulary/files.ts';
import { fileUrl } from '../public/file-addresses.ts';
import { redrawPicture } from '../uploads/redraw-picture.ts';

const AI_READ_MAX_BYTES = 40 * 1024 * 1024;
/** Base64 takes four characters for three bytes. */
const NAMING_JPEG_MAX_BYTES = Math.floor((AI_PICTURE_BUDGET * 3) / 4) - 16;
const SIDE = 960;
const MOST_PDF_SCALE = 4;
const QUALITIES = [0.8, 0.65, 0.5];

export const isReadByServer = (file: FileInfo): boolean => AI_JPEG_KINDS.includes(fileKind(file));
export const isDrawnHere = (file: FileInfo): boolean =>
  AI_FILE_KINDS.includes(fileKind(file)) && file.size <= AI_READ_MAX_BYTES;
/** Whether Halvo Qimo can look at it at all. */
export const canNameFile = (file: FileInfo): boolean => isReadByServer(file) || isDrawnHere(file);

/** A small JPEG: of a PDF its first page. Nothing where that cannot be made. */
export async function namingPicture(file: FileInfo, signal: AbortSignal): Promise<Blob | undefined> {
  if (!isDrawnHere(file)) return undefined;
  try {
    // As it is shown, where it is: browsers cannot read every kind, such as TIFF.
    const answer = await fetch(fileUrl(file, file.viewable), { credentials: 'same-origin', signal });
    if (!answer.ok) return undefined;
    const picture =
      fileKind(file) === 'pdf' ? await firstPage(await answer.arrayBuffer()) : await answer.blob();
    for (const quality of QUALITIES) {
      // Most fit at once.
      const jpeg = picture && (await redrawPicture(picture, { most: SIDE, quality }));
      if (signal.aborted) return undefined;
      if (jpeg && jpeg.size <= NAMING_JPEG_MAX_BYTES) return jpeg;
    }
  } catch {
    // Damaged, or gone meanwhile.
  }
  return undefined;
}

async function firstPage(bytes: ArrayBuffer): Promise<Blob | undefined> {
  const { openPdf } = await import('../public/pages/pdf.ts');
  const opening = openPdf(bytes);
  try {
    const page = await (await opening.promise).getPage(1);
    const { width, height } = page.getViewport({ scale: 1 });
    const viewport = page.getViewport({ scale: Math.min(MOST_PDF_SCALE, SIDE / Math.max(width, height)) });
    const canvas = document.createElement('canvas');
    canvas.width = Math.max(1, Math.round(viewport.width));
    canvas.height = Math.max(1, Math.round(viewport.height));
    await page.render({ canvas, viewport }).promise;
    return await new Promise((resolve) => canvas.toBlob((blob) => resolve(blob ?? undefined)));
  } finally {
    void opening.destroy();
  }
}
