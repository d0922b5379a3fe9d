/** How a composer sends what is large: `useUploads({ arriving: inPieces, links: asTempLink })`. */
import type { TempLink } from '#shared/records/files.ts';
import { finishFile, finishLink } from '../../queries.ts';
import { localPreview } from '../../uploads/local-preview.ts';
import { sendInPieces } from '../../uploads/send-in-pieces.ts';
import type { Road } from '../../uploads/upload-store.ts';

/**
 * The preview and the sending run side by side and report through the same `tell`. Nothing waits
 * for the preview, so it may come at any time, and without one no picture is told.
 */
export function inPieces(file: File): Road {
  const send = sendInPieces(file, 'file-arrivals', async (id) => ({ dto: await finishFile(id) }));
  return (tell, signal) => {
    void localPreview(file, 'message').then((preview) => preview && tell({ preview }));
    return send(tell, signal);
  };
}

export function asTempLink(file: File, minutes: () => number): Road {
  return sendInPieces(file, 'temp-links', async function finish(id): Promise<{ link: TempLink }> {
    // Read before the wait, to compare with afterwards: if 60 was asked and the choice is 1440
    // when the link comes, `finish` runs again for the same `id` with 1440.
    const asked = minutes();
    const link = await finishLink(id, asked);
    // The person may have chosen others meanwhile.
    return asked === minutes() ? { link } : finish(id);
  });
}
