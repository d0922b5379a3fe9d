import { PDFDocument, rgb, StandardFonts } from '@cantoo/pdf-lib';

/** A PDF of so many wide pages, each with its number. */
export async function makeSlides(pages: number): Promise<Buffer> {
  const deck = await PDFDocument.create();
  const font = await deck.embedFont(StandardFonts.HelveticaBold);
  for (let page = 1; page <= pages; page++) {
    const slide = deck.addPage([960, 540]);
    slide.drawRectangle({ width: 960, height: 90, color: rgb(0.36, 0.2, 0.5) });
    slide.drawText(`Heat pumps: part ${page}`, { x: 60, y: 280, size: 64, font });
  }
  return Buffer.from(await deck.save());
}
