/** Puts the pages of a scan into a PDF, one after the other: all at once they would take all the memory. */
import { closeSync, openSync, readSync, writeFileSync } from 'node:fs';
import { PDFDocument } from '@cantoo/pdf-lib';
import { pagesIn, scannedPage } from '#server/core/files/draw-pictures.ts';
import { answerTask } from '#server/core/files/own-process.ts';

export type ScanTask = { path: string; to: string };

/** Small print can be read, and hundreds of pages are no film. */
const SIDE = 2400;
const MOST_PAGES = 500;
const A4 = { width: 595, height: 842 };

await answerTask(async ({ path, to }: ScanTask) => {
  const pdf = await PDFDocument.create();
  const stretches = readStretches(path);
  const count = Math.min(MOST_PAGES, await pagesIn(path));
  for (let page = 0; page < count; page += 1) {
    const picture = await scannedPage(path, page, SIDE).catch(() => undefined);
    if (!picture) {
      // The others are seen all the same.
      pdf.addPage([A4.width, A4.height]).drawText('?', { x: A4.width / 2, y: A4.height / 2 });
      continue;
    }
    const image = await pdf.embedJpg(picture);
    const height = (A4.width * image.height * (stretches[page] ?? 1)) / image.width;
    pdf.addPage([A4.width, height]).drawImage(image, { x: 0, y: 0, width: A4.width, height });
  }
  writeFileSync(to, await pdf.save());
});

/** How much higher than wide the dots of each page are: those of a fax are often twice as high. */
function readStretches(path: string): number[] {
  const file = openSync(path, 'r');
  const at = (place: number, length: number) => {
    const bytes = Buffer.alloc(length);
    readSync(file, bytes, 0, length, place);
    return bytes;
  };
  try {
    const isLittle = at(0, 2).toString('latin1') === 'II';
    const short = (bytes: Buffer, place = 0) =>
      isLittle ? bytes.readUInt16LE(place) : bytes.readUInt16BE(place);
    const long = (bytes: Buffer, place = 0) =>
      isLittle ? bytes.readUInt32LE(place) : bytes.readUInt32BE(place);
    const stretches: number[] = [];
    for (let place = long(at(4, 4)); place > 0 && stretches.length < MOST_PAGES; ) {
      const count = short(at(place, 2));
      const fields = at(place + 2, 12 * count + 4);
      const dots = (wanted: number) => {
        const field = Array.from({ length: count }, (_, n) => 12 * n).find(
          (n) => short(fields, n) === wanted,
        );
        if (field === undefined) return 1;
        const value = at(long(fields, field + 8), 8);
        return long(value) / long(value, 4);
      };
      const [ACROSS, DOWN] = [282, 283];
      const stretch = dots(ACROSS) / dots(DOWN);
      stretches.push(stretch > 0.2 && stretch < 5 ? stretch : 1);
      place = long(fields, 12 * count);
    }
    return stretches;
  } finally {
    closeSync(file);
  }
}
