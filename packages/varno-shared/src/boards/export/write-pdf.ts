/** Pages of a board as a PDF. Import it on demand: it brings the writer of PDFs along. */
import { degrees, drawImage, PDFDocument, type PDFPage, PDFRawStream, type PDFRef } from '@cantoo/pdf-lib';

/** A4, lying: in points. */
const PAGE = { width: 842, height: 595 };

/** Each PNG on a page of its own, in the middle and as large as fits. */
export async function boardPdf(title: string, pictures: readonly Uint8Array[]): Promise<Uint8Array> {
  const document = await PDFDocument.create();
  if (title) document.setTitle(title);
  for (const png of pictures) {
    const page = document.addPage([PAGE.width, PAGE.height]);
    const { width, height } = sizeOf(png);
    const scale = Math.min(PAGE.width / width, PAGE.height / height);
    const place = {
      x: (PAGE.width - width * scale) / 2,
      y: (PAGE.height - height * scale) / 2,
      width: width * scale,
      height: height * scale,
    };
    const image = asItIs(document, png);
    if (image) putImage(page, image, place);
    // All pictures unpacked at once could take all the memory.
    else page.drawImage(await document.embedPng(png), place);
  }
  return document.save();
}

const viewOf = ({ buffer, byteOffset, byteLength }: Uint8Array) =>
  new DataView(buffer, byteOffset, byteLength);

/** The first part of a PNG says it. */
function sizeOf(png: Uint8Array): { width: number; height: number } {
  const view = viewOf(png);
  return { width: view.getUint32(16), height: view.getUint32(20) };
}

const RGB = 2;

/**
 * PDFs know the rows of a PNG without transparency as they are packed. Unpacking and packing them anew would take ten times
 * as long as drawing them.
 */
function asItIs(document: PDFDocument, png: Uint8Array): PDFRef | undefined {
  const [bits, colour, , , isInterlaced] = png.subarray(24, 29);
  if (bits !== 8 || colour !== RGB || isInterlaced) return undefined;
  const { width, height } = sizeOf(png);
  const dictionary = document.context.obj({
    Type: 'XObject',
    Subtype: 'Image',
    Width: width,
    Height: height,
    ColorSpace: 'DeviceRGB',
    BitsPerComponent: 8,
    Filter: 'FlateDecode',
    DecodeParms: { Predictor: 15, Colors: 3, BitsPerComponent: 8, Columns: width },
  });
  return document.context.register(PDFRawStream.of(dictionary, packedRows(png)));
}

/** The contents of its `IDAT` parts, one after the other. */
function packedRows(png: Uint8Array): Uint8Array {
  const view = viewOf(png);
  const parts: Uint8Array[] = [];
  for (let at = 8; at + 8 <= png.length; ) {
    const length = view.getUint32(at);
    const isData = view.getUint32(at + 4) === 0x49444154;
    if (isData) parts.push(png.subarray(at + 8, at + 8 + length));
    at += length + 12;
  }
  const rows = new Uint8Array(parts.reduce((sum, part) => sum + part.length, 0));
  let filled = 0;
  for (const part of parts) {
    rows.set(part, filled);
    filled += part.length;
  }
  return rows;
}

function putImage(
  page: PDFPage,
  image: PDFRef,
  place: { x: number; y: number; width: number; height: number },
): void {
  const name = page.node.newXObject('Board', image);
  const straight = { rotate: degrees(0), xSkew: degrees(0), ySkew: degrees(0) };
  page.pushOperators(...drawImage(name, { ...place, ...straight }));
}
