/** Papers of the CRM: one page with a heading and lines. */
import { PDFDocument, StandardFonts } from '@cantoo/pdf-lib';

/** The built-in fonts have no others. */
const plain = (text: string) => text.normalize('NFC').replace(/[^\x20-\x7e\xa1-\xff£€]/g, '?');

export async function paper(heading: string, lines: readonly string[]): Promise<Uint8Array> {
  const pdf = await PDFDocument.create();
  const page = pdf.addPage([595, 842]);
  const [bold, regular] = await Promise.all([
    pdf.embedFont(StandardFonts.HelveticaBold),
    pdf.embedFont(StandardFonts.Helvetica),
  ]);
  page.drawText(plain(heading), { x: 56, y: 760, size: 22, font: bold });
  lines.forEach((line, place) => {
    page.drawText(plain(line), { x: 56, y: 716 - place * 22, size: 12, font: regular });
  });
  return pdf.save();
}
